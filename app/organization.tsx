/*
 * Hands the organization screen to BrowserOnly, which decides about showing it.
 */
import { OrganizationScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function OrganizationRoute() {
  return <BrowserOnly Screen={OrganizationScreen} />;
}
