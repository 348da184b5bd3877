/** Changes the profile with which this phone interviews and codes without a server. */
import { Text } from 'react-native';
import { RedirectHome } from '../app-state/goHome';
import { errorText } from '../kit/errorText';
import { Screen, useUiStyles } from '../kit/phone/ui';
import { useAction } from '../kit/useAction';
import { t } from '../language/i18n';
import { isOrvoPhone } from '../server/variant';
import { OfflineProfileForm } from './OfflineProfileForm';
import { getOfflineProfile, type OfflineProfile, profileProblemKey, saveOfflineProfile } from './offlineProfile';
import { useStoredProfile } from './useStoredProfile';

export function profileError(failure: unknown): string {
  const key = profileProblemKey(failure);
  return key ? t(key) : errorText(failure);
}

export function OfflineProfileScreen() {
  return isOrvoPhone() ? <Profile /> : <RedirectHome />;
}

function Profile() {
  const styles = useUiStyles();
  const { profile, setProfile, error, setError } = useStoredProfile();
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
    <Screen title={t('offlineProfileTitle')}>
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
