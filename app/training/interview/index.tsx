/*
 * Hands the interview training screen to BrowserOnly, which decides about showing it.
 */
import { TrainingInterviewScreen } from '../../../src/boot/browserScreens';
import { BrowserOnly } from '../../../src/boot/routeViews';

export default function TrainingInterviewRoute() {
  return <BrowserOnly Screen={TrainingInterviewScreen} />;
}
