import { TrainingReviewingCaseScreen } from '../../../src/browserScreens';
import { BrowserOnly } from '../../../src/routeViews';

export default function TrainingReviewingCaseRoute() {
  return <BrowserOnly Screen={TrainingReviewingCaseScreen} />;
}
