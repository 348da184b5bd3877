import { useLocalSearchParams } from 'expo-router';
import { CaseDetailScreen } from '../src/browserScreens';
import { RedirectWithParams } from '../src/routeViews';
import { hasLegacyTrainingParam } from '../src/server/training';

export default function CaseRoute() {
  const params = useLocalSearchParams();
  if (hasLegacyTrainingParam(params.training)) return <RedirectWithParams pathname="/training/interview/case" />;
  return <CaseDetailScreen />;
}
