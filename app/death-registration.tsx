import { DeathRegistrationScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function DeathRegistrationRoute() {
  return <BrowserOnly Screen={DeathRegistrationScreen} />;
}
