/*
 * Hands BrowserOnly the same TrainingReviewScreen that the case route beside it uses.
 */
import { TrainingReviewScreen } from '../../../src/boot/browserScreens';
import { BrowserOnly } from '../../../src/boot/routeViews';

export default function TrainingReviewingRoute() {
  return <BrowserOnly Screen={TrainingReviewScreen} />;
}
