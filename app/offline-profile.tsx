/*
 * Hands the offline profile to EnginesOnly, which decides about showing it.
 */
import { EnginesOnly } from '../src/boot/routeViews';
import { OfflineProfileScreen } from '../src/boot/screens';

export default function OfflineProfileRoute() {
  return <EnginesOnly Screen={OfflineProfileScreen} />;
}
