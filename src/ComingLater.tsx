import { useRouter } from 'expo-router';
import { goHome } from './app-state/goHome';
import { Screen } from './kit/ui';
import { t } from './language/i18n';
import { StateView } from './shell/stateViews';

/** The page of a path whose screen does not exist yet. */
export function ComingLater() {
  const router = useRouter();
  return (
    <Screen>
      <StateView title={t('screenComingLater')} actionLabel={t('home')} onAction={() => goHome(router)} />
    </Screen>
  );
}
