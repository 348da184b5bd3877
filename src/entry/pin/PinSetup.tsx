/** Chooses the PIN of an account's store: the first one, which creates the store, or a new one for a forgotten PIN. */
import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { useAccount } from '../../app-state/useAccount';
import { Field, Fields } from '../../kit/phone/Field';
import { Button, FieldLabel } from '../../kit/phone/phoneControls';
import { ErrorNotice, Notice } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { homeRoute, routeParam } from '../../shell/navigation';
import { clearPinResetGrant } from '../../store/db/grants';
import { createInterviewerDb, resetInterviewerPin } from '../../store/db/interviewerDb';
import { pinProblem } from '../../store/db/storeKeys';
import { recordPinLength } from '../../store/db/unlockAids';
import { genericFailure } from './genericFailure';
import { PinBoxes } from './PinBoxes';
import { pendingUnlockOffer, UnlockOffer, type UnlockOptions } from './UnlockOffer';

/**
 * Resolves the account from the route before any form is shown. A missing account leads to the
 * start only once the app state is ready; until then nothing is rendered. The key gives another
 * account a fresh form, so no typed digits carry over.
 */
export function PinSetup() {
  const { ready } = useAppState();
  const params = useLocalSearchParams();
  const account = useAccount(routeParam(params, 'userId'));
  if (!account) return ready ? <Redirect href="/" /> : null;
  return (
    <NewPin
      key={account.user_id}
      account={account}
      reset={routeParam(params, 'reset') === '1'}
      refresh={routeParam(params, 'refresh') === '1'}
    />
  );
}

interface NewPinProps {
  account: AccountRecord;
  /** The store exists, and the user proved the account's password. */
  reset: boolean;
  /**
   * Handed on to the home route once the PIN is saved.
   */
  refresh: boolean;
}

/**
 * Takes the PIN twice, saves it, then shows the unlock offer or goes home. The offer replaces the
 * form inside this component because it needs the PIN just typed, which is held in this state.
 */
function NewPin({ account, reset, refresh }: NewPinProps) {
  const { user_id: userId, standalone } = account;
  const { unlocked } = useAppState();
  const router = useRouter();
  const styles = useUiStyles();
  const { busy, run, report, message, setMessage } = useAction();
  const [pin, setPin] = useState('');
  const [confirmation, setConfirmation] = useState('');
  /** The time in which the password allows a new PIN is over, or the app was ended in it. */
  const [late, setLate] = useState(false);
  const [offer, setOffer] = useState<UnlockOptions | null>(null);
  // Both signals are counters and not flags, so a second mismatch or a second filling is again a
  // change that the effects in PinBoxes notice.
  const [focusCount, setFocusCount] = useState(0);
  const [shakeCount, setShakeCount] = useState(0);
  const title = t(reset ? 'pinResetTitle' : 'pinSetupTitle');

  // Only a reset registers a cleanup. Leaving the screen, or a change of the account, then clears
  // the grant, so it doesn't stay behind after an abandoned reset.
  useEffect(() => (reset ? () => clearPinResetGrant(userId) : undefined), [reset, userId]);

  // Replaces the route, so "Back" doesn't return to the PIN form. When refresh is false, the
  // spread adds no parameter.
  const toHome = () =>
    router.replace({ pathname: homeRoute(account), params: { userId, ...(refresh && { refresh: '1' }) } });

  // A reset works on the store that exists, while the other path creates it. Failing to record the
  // length is ignored, because the store has been created by then and an error would make the save
  // look failed.
  async function savePin(): Promise<void> {
    if (reset) return resetInterviewerPin(userId, pin);
    await createInterviewerDb(userId, pin);
    await recordPinLength(userId, pin.length).catch(() => {});
  }

  async function submit(): Promise<void> {
    const problem = pinProblem(pin, confirmation);
    setMessage(problem ? t(problem) : '');
    // The digits are hidden by default, so the user can't tell which entry was wrong, and both are
    // emptied. Raising the counter shakes the first row and puts the focus in its first box. Other
    // problems leave the digits in place.
    if (problem === 'pinMismatch') {
      setPin('');
      setConfirmation('');
      setShakeCount(shakeCount + 1);
    }
    if (problem) return;
    try {
      await savePin();
      // Comes after the save, so a failed save never gets this far.
      unlocked();
      // An error while looking for an offer counts as no offer, since the PIN is already saved and
      // the user can go on.
      const options = await pendingUnlockOffer(userId).catch(() => null);
      if (options) setOffer(options);
      else toHome();
    } catch (error) {
      // This one message gets its own text and the button to sign in again. Any other error is
      // logged by genericFailure, and late goes back to false, which hides the button.
      const isLate = error instanceof Error && error.message === 'pin_reset_not_allowed';
      setLate(isLate);
      report(isLate ? t('pinResetSignInAgain') : genericFailure(error));
    }
  }

  if (offer) {
    return (
      <Screen title={title}>
        <UnlockOffer userId={userId} pin={pin} options={offer} onDone={toHome} />
      </Screen>
    );
  }
  // Wraps a setter so that typing removes the old message. The submit step uses the bare setters
  // instead, otherwise emptying the boxes after a mismatch would wipe the message it has just set.
  const edit = (set: (value: string) => void) => (value: string) => {
    set(value);
    setMessage('');
  };
  const hint = reset ? 'pinResetHint' : standalone ? 'pinSetupHintStandalone' : 'pinSetupHint';
  return (
    <Screen title={title}>
      <Text style={styles.headline}>{account.name}</Text>
      <Fields>
        <Field>
          <FieldLabel label={t('pin')} />
          <PinBoxes
            label={t('pin')}
            value={pin}
            onChange={edit(setPin)}
            shakeSignal={shakeCount}
            onFilled={() => setFocusCount(focusCount + 1)}
          />
        </Field>
        <Field>
          <FieldLabel label={t('pinConfirm')} />
          <PinBoxes
            label={t('pinConfirm')}
            value={confirmation}
            onChange={edit(setConfirmation)}
            autoFocus={false}
            focusSignal={focusCount}
          />
        </Field>
      </Fields>
      <Notice>{t(hint)}</Notice>
      <ErrorNotice text={message} />
      {late && (
        <Button
          kind="secondary"
          label={t('signInAgainAction')}
          onPress={() => router.replace({ pathname: '/sign-in', params: { userId, resetPin: '1' } })}
        />
      )}
      <Button
        label={t('pinSave')}
        disabled={busy || pin === '' || confirmation === ''}
        loading={busy}
        onPress={() => void run(submit)}
      />
    </Screen>
  );
}
