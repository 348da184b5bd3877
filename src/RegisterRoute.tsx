import { useLocalSearchParams } from 'expo-router';
import { ComingLater } from './ComingLater';
import { Register } from './cases/Register';
import { routeParam } from './shell/navigation';

const SUPERVISOR_EDIT = 'supervisor';

/** Supervisors correct a registered death on a screen of their own. */
export function RegisterRoute() {
  const isSupervisor = routeParam(useLocalSearchParams(), 'by') === SUPERVISOR_EDIT;
  return isSupervisor ? <ComingLater /> : <Register />;
}
