import { Redirect } from 'expo-router';
import { EngineCheck } from '../src/screens';
import { canTryDorisDemo } from '../src/shell/navigation';

export default function EngineCheckRoute() {
  return canTryDorisDemo() ? <EngineCheck /> : <Redirect href="/" />;
}
