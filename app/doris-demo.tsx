/*
 * Hands the DORIS demo to EnginesOnly, which decides about showing it.
 */
import { EnginesOnly } from '../src/boot/routeViews';
import { DorisDemo } from '../src/boot/screens';

export default function DorisDemoRoute() {
  return <EnginesOnly Screen={DorisDemo} />;
}
