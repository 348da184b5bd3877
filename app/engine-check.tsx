import { Redirect } from 'expo-router';
import { canRunEngines } from '../src/routeViews';
import { EngineCheck } from '../src/screens';

export default function EngineCheckRoute() {
  return canRunEngines() ? <EngineCheck /> : <Redirect href="/" />;
}
