import { Redirect } from 'expo-router';
import { DorisDemo } from '../src/screens';
import { canTryDorisDemo } from '../src/shell/navigation';

export default function DorisDemoRoute() {
  return canTryDorisDemo() ? <DorisDemo /> : <Redirect href="/" />;
}
