import { TrainingScreen } from '../../src/browserScreens';
import { BrowserOnly } from '../../src/routeViews';

export default function TrainingRoute() {
  return <BrowserOnly Screen={TrainingScreen} />;
}
