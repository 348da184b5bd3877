import { useLocalSearchParams } from 'expo-router';
import { Register } from '../cases/registration/Register';
import { routeParam } from '../shell/navigation';
import { ComingLater } from './ComingLater';

const SUPERVISOR_EDIT = 'supervisor';

/** Supervisors correct a registered death on a screen of their own. */
export function RegisterRoute() {
  const isSupervisor = routeParam(useLocalSearchParams(), 'by') === SUPERVISOR_EDIT;
  return isSupervisor ? <ComingLater /> : <Register />;
}
