/*
 * Hands the form screen of the interview training to BrowserOnly, which decides about showing it.
 */
import { TrainingInterviewFormScreen } from '../../../src/boot/browserScreens';
import { BrowserOnly } from '../../../src/boot/routeViews';

export default function TrainingInterviewFormRoute() {
  return <BrowserOnly Screen={TrainingInterviewFormScreen} />;
}
