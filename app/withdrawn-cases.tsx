/*
 * Hands the withdrawn cases screen to BrowserOnly, which decides about showing it.
 */
import { WithdrawnCasesScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function WithdrawnCasesRoute() {
  return <BrowserOnly Screen={WithdrawnCasesScreen} />;
}
