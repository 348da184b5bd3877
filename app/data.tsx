/*
 * Hands the data screen to BrowserOnly, which decides about showing it.
 */
import { DataScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function DataRoute() {
  return <BrowserOnly Screen={DataScreen} />;
}
