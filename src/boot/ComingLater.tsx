import { useRouter } from 'expo-router';
import { goHome } from '../app-state/goHome';
import { StateView } from '../kit/phone/stateViews';
import { Screen } from '../kit/phone/ui';
import { t } from '../language/i18n';

/** The page of a path whose screen does not exist yet. */
export function ComingLater() {
  const router = useRouter();
  // Mostly a home screen has led here; the first screen of all would show a list of profiles instead.
  const leave = () => (router.canGoBack() ? router.back() : goHome(router));
  return (
    <Screen title={t('appName')}>
      <StateView title={t('screenComingLater')} actionLabel={t('home')} onAction={leave} />
    </Screen>
  );
}
