/** Changes the profile with which this phone interviews and codes without a server. */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { Text } from 'react-native';
import { useAppState } from '../app-state/appState';
import { RedirectHome } from '../app-state/goHome';
import { useAccount } from '../app-state/useAccount';
import { errorText } from '../kit/errorText';
import { Screen, useUiStyles } from '../kit/phone/ui';
import { useAction } from '../kit/useAction';
import { t } from '../language/i18n';
import { isOrvoPhone } from '../server/variant';
import { routeParam } from '../shell/navigation';
import { isUnlocked } from '../store/db/interviewerDb';
import { OfflineProfileForm } from './OfflineProfileForm';
import { getOfflineProfile, type OfflineProfile, profileProblemKey, saveOfflineProfile } from './offlineProfile';
import { useStoredProfile } from './useStoredProfile';

export function profileError(failure: unknown): string {
  const key = profileProblemKey(failure);
  return key ? t(key) : errorText(failure);
}

/** The profile is the phone's, so the PIN of any account on it will do. */
export function OfflineProfileScreen() {
  const { accounts } = useAppState();
  const opened = useAccount(routeParam(useLocalSearchParams(), 'userId'));
  // The phone's own settings name no account. With several, the profiles at home are the choice.
  const account = opened ?? (accounts.length === 1 ? accounts[0] : undefined);
  if (!isOrvoPhone()) return <RedirectHome />;
  if (accounts.some(({ user_id }) => isUnlocked(user_id))) return <Profile />;
  if (!account) return <RedirectHome />;
  return <Redirect href={{ pathname: '/unlock', params: { userId: account.user_id } }} />;
}

function Profile() {
  const styles = useUiStyles();
  const { profile, setProfile, error, setError, scroll } = useStoredProfile();
  const { busy, run } = useAction();

  async function save(entered: OfflineProfile): Promise<void> {
    setError('');
    try {
      await saveOfflineProfile(entered);
      setProfile(await getOfflineProfile());
    } catch (failure) {
      setError(profileError(failure));
    }
  }

  return (
    <Screen title={t('offlineProfileTitle')} scrollRef={scroll}>
      <Text style={styles.muted}>{t('offlineProfileHint')}</Text>
      <OfflineProfileForm
        initialProfile={profile}
        submitLabel={t('offlineProfileSave')}
        loading={busy}
        error={error}
        savedAt={profile?.updated_at}
        onSubmit={(entered) => void run(() => save(entered))}
      />
    </Screen>
  );
}
