import { EnginesOnly } from '../src/routeViews';
import { EngineCheck } from '../src/screens';

export default function EngineCheckRoute() {
  return <EnginesOnly Screen={EngineCheck} />;
}
