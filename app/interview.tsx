/*
 * Hands the interview screen to BrowserOnly, which decides about showing it.
 */
import { InterviewScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function InterviewRoute() {
  return <BrowserOnly Screen={InterviewScreen} />;
}
