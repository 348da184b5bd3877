import { TrainingFormScreen } from '../../../src/browserScreens';
import { BrowserOnly } from '../../../src/routeViews';

export default function TrainingInterviewFormRoute() {
  return <BrowserOnly Screen={TrainingFormScreen} />;
}
