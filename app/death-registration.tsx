/*
 * Hands the death registration screen to BrowserOnly, which decides about showing it.
 */
import { DeathRegistrationScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function DeathRegistrationRoute() {
  return <BrowserOnly Screen={DeathRegistrationScreen} />;
}
