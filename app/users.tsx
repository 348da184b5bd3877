/*
 * Hands the users screen to BrowserOnly, which decides about showing it.
 */
import { UsersScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function UsersRoute() {
  return <BrowserOnly Screen={UsersScreen} />;
}
