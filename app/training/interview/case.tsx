import { TrainingCaseScreen } from '../../../src/browserScreens';
import { BrowserOnly } from '../../../src/routeViews';

export default function TrainingInterviewCaseRoute() {
  return <BrowserOnly Screen={TrainingCaseScreen} />;
}
