import { EnginesOnly } from '../src/routeViews';
import { OfflineProfileScreen } from '../src/screens';

export default function OfflineProfileRoute() {
  return <EnginesOnly Screen={OfflineProfileScreen} />;
}
