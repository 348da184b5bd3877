import { TrainingReviewingScreen } from '../../../src/browserScreens';
import { BrowserOnly } from '../../../src/routeViews';

export default function TrainingReviewingRoute() {
  return <BrowserOnly Screen={TrainingReviewingScreen} />;
}
