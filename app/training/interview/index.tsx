import { TrainingInterviewScreen } from '../../../src/browserScreens';
import { BrowserOnly } from '../../../src/routeViews';

export default function TrainingInterviewRoute() {
  return <BrowserOnly Screen={TrainingInterviewScreen} />;
}
