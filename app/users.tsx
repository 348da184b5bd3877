import { UsersScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function UsersRoute() {
  return <BrowserOnly Screen={UsersScreen} />;
}
