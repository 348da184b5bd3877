import { Redirect } from 'expo-router';
import { canRunEngines } from '../src/routeViews';
import { OfflineProfileScreen } from '../src/screens';

export default function OfflineProfileRoute() {
  return canRunEngines() ? <OfflineProfileScreen /> : <Redirect href="/" />;
}
