/*
 * Hands the mentoring screen to BrowserOnly, which decides about showing it.
 */
import { MentoringScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function MentoringRoute() {
  return <BrowserOnly Screen={MentoringScreen} />;
}
