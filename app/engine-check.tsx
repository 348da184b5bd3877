/*
 * Hands the engine check to EnginesOnly, which decides about showing it.
 */
import { EnginesOnly } from '../src/boot/routeViews';
import { EngineCheck } from '../src/boot/screens';

export default function EngineCheckRoute() {
  return <EnginesOnly Screen={EngineCheck} />;
}
