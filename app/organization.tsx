import { OrganizationScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function OrganizationRoute() {
  return <BrowserOnly Screen={OrganizationScreen} />;
}
