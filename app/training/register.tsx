import { TrainingRegisterScreen } from '../../src/boot/browserScreens';
import { BrowserOnly } from '../../src/boot/routeViews';

export default function TrainingRegisterRoute() {
  return <BrowserOnly Screen={TrainingRegisterScreen} />;
}
