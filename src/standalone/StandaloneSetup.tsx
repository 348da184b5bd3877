/** The way into working without a server: the interviewer's profile, and an account that lives on this phone. */
import { Redirect, useRouter } from 'expo-router';
import { useState } from 'react';
import { Text } from 'react-native';
import { useAppState } from '../app-state/appState';
import { RedirectHome } from '../app-state/goHome';
import { Notice } from '../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../kit/phone/ui';
import { useAction } from '../kit/useAction';
import { t } from '../language/i18n';
import { isOrvoPhone } from '../server/variant';
import { setUpStandaloneAccount } from './account';
import { OfflineProfileForm } from './OfflineProfileForm';
import {
  type OfflineProfile,
  profileProblemKey,
  type RequiredProfileField,
  standaloneProfileMissing,
  standaloneProfileMissingText,
} from './offlineProfile';
import { useStoredProfile } from './useStoredProfile';

/**
 * Turns whatever `create` caught into one text for the form. `missing` is used only for an
 * incomplete profile, where the text names the fields.
 */
function failureText(failure: unknown, missing: readonly RequiredProfileField[]): string {
  const code = failure instanceof Error ? failure.message : '';
  if (code === 'standalone_profile_incomplete') return standaloneProfileMissingText(missing);
  if (code === 'standalone_server_session_active') return t('standaloneLogoutRequired');
  // Errors from saving the profile have their own texts, such as `offlineProfileNeedAge` for an
  // invalid age. Whatever has no text of its own, like `standalone_orvo_only` or a thrown value
  // that is no Error, gets the general one.
  return t(profileProblemKey(failure) ?? 'standaloneSetupFailed');
}

/**
 * The account is looked up before the variant check because `useAppState` is a hook and has to run
 * on every render.
 */
export function StandaloneSetup() {
  const account = useAppState().accounts.find(({ standalone }) => standalone);
  if (!isOrvoPhone()) return <RedirectHome />;
  // From here a new account gets its PIN. One that has a PIN asks for it, and only then lets its profile be changed.
  return account ? <Redirect href={{ pathname: '/unlock', params: { userId: account.user_id } }} /> : <Setup />;
}

function Setup() {
  const { reload } = useAppState();
  const router = useRouter();
  const styles = useUiStyles();
  const { profile, error, setError, scroll } = useStoredProfile();
  const [missing, setMissing] = useState<readonly RequiredProfileField[]>([]);
  const { busy, run } = useAction();

  // Success needs no navigation here: once `reload` brings the new account into the app state,
  // `StandaloneSetup` finds it and redirects to the PIN screen.
  async function create(entered: OfflineProfile): Promise<void> {
    setError('');
    // The list is kept in a local variable because `missing` in this closure still holds the value
    // from the last render, which would put the wrong fields into the error text. An empty list
    // also clears the marks of an earlier attempt.
    const lacking = standaloneProfileMissing(entered);
    setMissing(lacking);
    try {
      // Called even when fields are lacking, since it makes the same check itself and throws
      // before it writes. Its check for a server session comes first, so that message wins if both
      // apply.
      await setUpStandaloneAccount(entered);
      await reload();
    } catch (failure) {
      setError(failureText(failure, lacking));
    }
  }

  return (
    <Screen title={t('standaloneSetupTitle')} scrollRef={scroll}>
      <Text style={styles.text}>{t('standaloneSetupHint')}</Text>
      <Notice>{t('standaloneWarning')}</Notice>
      <OfflineProfileForm
        allRequired
        initialProfile={profile}
        submitLabel={t('standaloneCreate')}
        loading={busy}
        error={error}
        missing={missing}
        onSubmit={(entered) => void run(() => create(entered))}
        cancelLabel={t('cancel')}
        onCancel={() => (router.canGoBack() ? router.back() : router.replace('/'))}
      />
    </Screen>
  );
}
