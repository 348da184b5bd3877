/*
 * Hands the offline coding screen to EnginesOnly, which decides about showing it.
 */
import { EnginesOnly } from '../src/boot/routeViews';
import { OfflineCoding } from '../src/boot/screens';

export default function OfflineCodingRoute() {
  return <EnginesOnly Screen={OfflineCoding} />;
}
