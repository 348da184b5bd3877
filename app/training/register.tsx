import { TrainingRegisterScreen } from '../../src/browserScreens';
import { BrowserOnly } from '../../src/routeViews';

export default function TrainingRegisterRoute() {
  return <BrowserOnly Screen={TrainingRegisterScreen} />;
}
