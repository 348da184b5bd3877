import { EnginesOnly } from '../src/routeViews';
import { DorisDemo } from '../src/screens';

export default function DorisDemoRoute() {
  return <EnginesOnly Screen={DorisDemo} />;
}
