import { WithdrawnCasesScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function WithdrawnCasesRoute() {
  return <BrowserOnly Screen={WithdrawnCasesScreen} />;
}
