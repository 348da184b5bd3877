import { Redirect } from 'expo-router';
import { OfflineCoding } from '../src/screens';
import { canTryDorisDemo } from '../src/shell/navigation';

export default function OfflineCodingRoute() {
  return canTryDorisDemo() ? <OfflineCoding /> : <Redirect href="/" />;
}
