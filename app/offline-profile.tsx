import { Redirect } from 'expo-router';
import { OfflineProfileScreen } from '../src/screens';
import { canTryDorisDemo } from '../src/shell/navigation';

export default function OfflineProfileRoute() {
  return canTryDorisDemo() ? <OfflineProfileScreen /> : <Redirect href="/" />;
}
