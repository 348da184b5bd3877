import { TrainingReviewScreen } from '../../src/browserScreens';
import { BrowserOnly } from '../../src/routeViews';

export default function TrainingReviewRoute() {
  return <BrowserOnly Screen={TrainingReviewScreen} />;
}
