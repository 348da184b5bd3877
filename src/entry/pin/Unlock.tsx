/** Opens an account's store with its PIN, and leads out of a forgotten PIN, a lost store or the profile itself. */
import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { useAccount } from '../../app-state/useAccount';
import { Button, TextLink } from '../../kit/phone/phoneControls';
import { ErrorNotice, Notice } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { showAlert } from '../../platform/dialogs';
import { routeParam } from '../../shell/navigation';
import { FREE_PIN_ATTEMPTS } from '../../store/db/storeKeys';
import { ConfirmDeletion } from './ConfirmDeletion';
import { EraseDialog } from './EraseDialog';
import { PinEntry } from './PinEntry';
import { PIN_BOXES } from './pinInput';
import { biometricText, UnlockOffer, useBiometricKind } from './UnlockOffer';
import { type UnlockRequest, type UnlockState, useUnlock } from './useUnlock';

/**
 * Finds the account named in the route and turns the route's flags into a request for
 * UnlockAccount. A flag counts as set only when its value is '1'.
 */
export function Unlock() {
  const { ready } = useAppState();
  const params = useLocalSearchParams();
  // Remembers that the account was erased from this screen. It has to live here, above
  // UnlockAccount, because that component unmounts once the account is gone.
  const [erased, setErased] = useState(false);
  const isOn = (name: string) => routeParam(params, name) === '1';
  const account = useAccount(routeParam(params, 'userId'));
  // Without an account the way leads to the start, except while the app state isn't ready or after
  // an erasure, when nothing is rendered.
  if (!account) return erased || !ready ? null : <Redirect href="/" />;
  const request = {
    refresh: isOn('refresh'),
    enableBiometric: isOn('enableBiometric'),
    enableScreenLock: isOn('enableScreenLock'),
    deleteProfile: isOn('delete'),
  };
  // The key ties the unlock state to one account, so another user id starts with a new PIN entry
  // and new checks.
  return <UnlockAccount key={account.user_id} account={account} request={request} onErased={() => setErased(true)} />;
}

interface UnlockAccountProps {
  account: AccountRecord;
  request: UnlockRequest;
  onErased: () => void;
}

/**
 * Picks the one view that fits the unlock state, and the order of the checks matters. Having to
 * sign in comes before everything else, and a pending offer comes before a missing store or a
 * deletion. Entering the PIN is what remains when none of them applies.
 */
function UnlockAccount({ account, request, onErased }: UnlockAccountProps) {
  const { user_id: userId } = account;
  const state = useUnlock(account, request, onErased);
  const { offer, deletion } = state;
  if (state.mustSignIn) return <Redirect href={{ pathname: '/sign-in', params: { userId } }} />;
  // Until the checks are done only the title shows, so the PIN form doesn't flash up for an
  // account whose store turns out to be missing.
  if (!state.checked) return <Screen title={t('unlockTitle')} />;
  if (offer) {
    return (
      <Screen title={t('unlockTitle')}>
        <UnlockOffer userId={userId} pin={offer.pin} options={offer.options} onDone={state.toHome} />
      </Screen>
    );
  }
  if (state.storeMissing) return <MissingStore account={account} state={state} />;
  // Here deletion holds the count of unsent items, with null for an unknown count. Testing for
  // truth would lose both 0 and null, which must reach the confirmation too. The value 'auth'
  // falls through to the PIN form.
  if (deletion === null || typeof deletion === 'number') {
    return <ConfirmDeletion account={account} unsent={deletion} state={state} />;
  }
  return <EnterPin account={account} state={state} />;
}

interface ViewProps {
  account: AccountRecord;
  state: UnlockState;
}

/**
 * Serves two purposes with one form: opening the store, and proving who is there before a
 * deletion. The value 'auth' marks the second, and changes the texts and the links below.
 */
function EnterPin({ account, state }: ViewProps) {
  const styles = useUiStyles();
  const kind = useBiometricKind();
  const { busy, lockout, aids, pin } = state;
  const proving = state.deletion === 'auth';
  // A lockout blocks the unlock button and both aids alike, so the quicker ways can't be used to
  // get around the waiting time. The lockout notice also takes the place of the error text.
  const closed = busy || lockout.locked;
  return (
    <Screen title={t(proving ? 'profileDeleteTitle' : 'unlockTitle')}>
      <Text style={styles.headline} testID="unlock-name">
        {account.name}
      </Text>
      <Text style={styles.muted}>{t(proving ? 'profileDeleteAuth' : 'unlockSubtitle')}</Text>
      <PinEntry state={state} />
      {lockout.locked ? (
        <Notice tone="warning" testID="pin-locked">
          {t('pinLocked', { minutes: lockout.minutesLeft })}
        </Notice>
      ) : (
        <ErrorNotice text={state.message} />
      )}
      <View style={sheet.actions} testID="unlock-actions">
        <Button
          label={t('unlock')}
          disabled={closed || pin.length < PIN_BOXES}
          loading={busy}
          onPress={state.unlock}
          testID="unlock-submit"
        />
        {aids.biometric && (
          <Button
            kind="secondary"
            label={biometricText('biometricEnable', kind)}
            disabled={closed}
            onPress={() => state.tryAid('biometric')}
          />
        )}
        {aids.screenLock && (
          <Button
            kind="secondary"
            label={t('screenLockEnable')}
            disabled={closed}
            onPress={() => state.tryAid('screenLock')}
          />
        )}
        <WaysOut account={account} state={state} />
      </View>
    </Screen>
  );
}

/** For whoever cannot or does not want to enter this PIN. */
function WaysOut({ account, state }: ViewProps) {
  const { user_id: userId, standalone } = account;
  // canReset has three states. While undefined, the link for a forgotten PIN is disabled; true
  // leads to 'resetPin'; false changes the label and leads to 'recover'.
  const { busy, canReset, failures } = state;
  const router = useRouter();
  const [erasing, setErasing] = useState(false);
  const proving = state.deletion === 'auth';
  // The purpose becomes the name of the route parameter: 'resetPin' gives { userId, resetPin: '1'
  // }. The route is pushed and not replaced, so "Back" returns to this screen.
  const provePassword = (purpose: 'deleteProfile' | 'resetPin' | 'recover') =>
    router.push({ pathname: '/sign-in', params: { userId, [purpose]: '1' } });
  // A standalone account gets no link to a password. Its way out is erasing, offered once the
  // failures reach FREE_PIN_ATTEMPTS, and the dialog closes only after the erasing has resolved.
  // While a deletion is being proved, cancel takes the place of the links for switching,
  // recovering and deleting.
  return (
    <>
      {proving && !standalone && (
        <TextLink
          label={t('profileDeleteWithPassword')}
          disabled={busy}
          onPress={() => provePassword('deleteProfile')}
        />
      )}
      {standalone && failures >= FREE_PIN_ATTEMPTS && (
        <TextLink label={t('pinForgotStandalone')} disabled={busy} onPress={() => setErasing(true)} />
      )}
      {erasing && (
        <EraseDialog
          busy={busy}
          onErase={() => void state.erase().then(() => setErasing(false))}
          onCancel={() => setErasing(false)}
        />
      )}
      {proving ? (
        <TextLink label={t('cancel')} disabled={busy} onPress={state.closeDeletion} />
      ) : (
        <>
          <TextLink label={t('switchInterviewer')} onPress={state.toProfiles} testID="switch-profile-link" />
          {!standalone && (
            <TextLink
              label={t(canReset === false ? 'pinForgotSignOut' : 'pinForgot')}
              disabled={busy || canReset === undefined}
              onPress={() => provePassword(canReset ? 'resetPin' : 'recover')}
              testID="unlock-recover"
            />
          )}
          <TextLink
            label={t('profileDelete')}
            size="sm"
            tone="destructive"
            disabled={busy}
            onPress={state.startDeletion}
            testID="profile-delete"
          />
        </>
      )}
    </>
  );
}

/**
 * Shown when the account is known but its store isn't there. No PIN is asked for, and the only
 * action offered is the reset.
 */
function MissingStore({ account, state }: ViewProps) {
  const styles = useUiStyles();
  const { standalone } = account;
  // The button only opens this question; resetStore runs from the destructive choice alone.
  // Standalone accounts get their own wording.
  const ask = () =>
    showAlert(t('storeMissingTitle'), t(standalone ? 'storeMissingConfirmStandalone' : 'storeMissingConfirm'), [
      { text: t('cancel'), style: 'cancel' },
      { text: t('storeMissingReset'), style: 'destructive', onPress: state.resetStore },
    ]);
  return (
    <Screen title={t('unlockTitle')}>
      <Text style={styles.headline}>{account.name}</Text>
      <Notice tone="error" testID="store-missing">
        {t(standalone ? 'storeMissingStandalone' : 'storeMissing')}
      </Notice>
      <ErrorNotice text={state.message} />
      <Button kind="danger" label={t('storeMissingReset')} loading={state.busy} onPress={ask} />
    </Screen>
  );
}

const sheet = StyleSheet.create({ actions: { gap: spacing.xs } });
