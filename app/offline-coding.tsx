import { EnginesOnly } from '../src/routeViews';
import { OfflineCoding } from '../src/screens';

export default function OfflineCodingRoute() {
  return <EnginesOnly Screen={OfflineCoding} />;
}
