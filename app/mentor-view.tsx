/*
 * Hands the mentor view to BrowserOnly, which decides about showing it.
 */
import { MentorViewScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function MentorViewRoute() {
  return <BrowserOnly Screen={MentorViewScreen} />;
}
