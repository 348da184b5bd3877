import { DataScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function DataRoute() {
  return <BrowserOnly Screen={DataScreen} />;
}
