/*
 * Hands BrowserOnly the same TrainingReviewScreen that the index route beside it uses.
 */
import { TrainingReviewScreen } from '../../../src/boot/browserScreens';
import { BrowserOnly } from '../../../src/boot/routeViews';

export default function TrainingReviewingCaseRoute() {
  return <BrowserOnly Screen={TrainingReviewScreen} />;
}
