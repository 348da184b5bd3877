import { useLocalSearchParams } from 'expo-router';
import { Register } from '../cases/registration/Register';
import { routeParam, SUPERVISOR_EDIT } from '../shell/navigation';
import { SupervisorDeathEdit } from '../supervision/corrections/SupervisorDeathEdit';

/** Supervisors correct a registered death on a screen of their own. */
export function RegisterRoute() {
  const isSupervisor = routeParam(useLocalSearchParams(), 'by') === SUPERVISOR_EDIT;
  return isSupervisor ? <SupervisorDeathEdit /> : <Register />;
}
