/*
 * Sends a link that still carries the old training parameter to the training interview case, and
 * shows the case detail screen for other links.
 */
import { useLocalSearchParams } from 'expo-router';
import { CaseDetailScreen } from '../src/boot/browserScreens';
import { RedirectWithParams } from '../src/boot/routeViews';
import { hasLegacyTrainingParam } from '../src/server/training';

export default function BrowserCase() {
  const params = useLocalSearchParams();
  if (hasLegacyTrainingParam(params.training)) return <RedirectWithParams pathname="/training/interview/case" />;
  return <CaseDetailScreen />;
}
