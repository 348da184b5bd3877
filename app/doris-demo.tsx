import { Redirect } from 'expo-router';
import { canRunEngines } from '../src/routeViews';
import { DorisDemo } from '../src/screens';

export default function DorisDemoRoute() {
  return canRunEngines() ? <DorisDemo /> : <Redirect href="/" />;
}
