/*
 * Hands the case screen of the interview training to BrowserOnly, which decides about showing it.
 */
import { TrainingInterviewCaseScreen } from '../../../src/boot/browserScreens';
import { BrowserOnly } from '../../../src/boot/routeViews';

export default function TrainingInterviewCaseRoute() {
  return <BrowserOnly Screen={TrainingInterviewCaseScreen} />;
}
