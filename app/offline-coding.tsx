import { Redirect } from 'expo-router';
import { canRunEngines } from '../src/routeViews';
import { OfflineCoding } from '../src/screens';

export default function OfflineCodingRoute() {
  return canRunEngines() ? <OfflineCoding /> : <Redirect href="/" />;
}
