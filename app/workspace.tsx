/*
 * Shows the workspace, unless the link still carries the old training parameter: then it redirects
 * to a training case.
 */
import { useLocalSearchParams } from 'expo-router';
import { WorkspaceScreen } from '../src/boot/browserScreens';
import { RedirectWithParams } from '../src/boot/routeViews';
import {
  hasLegacyTrainingParam,
  TRAINING_CODING_CASE_ROUTE,
  TRAINING_REVIEWING_CASE_ROUTE,
} from '../src/server/training';
import { routeParam } from '../src/shell/navigation';

export default function WorkspaceRoute() {
  const params = useLocalSearchParams();
  if (hasLegacyTrainingParam(params.training)) {
    // A mode that is missing or is anything but "reviewing" leads to the coding case.
    const pathname =
      routeParam(params, 'mode') === 'reviewing' ? TRAINING_REVIEWING_CASE_ROUTE : TRAINING_CODING_CASE_ROUTE;
    return <RedirectWithParams pathname={pathname} />;
  }
  return <WorkspaceScreen />;
}
