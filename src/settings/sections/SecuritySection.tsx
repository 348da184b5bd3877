/*
 * Builds the switches for quicker ways to unlock, from the lists of accounts that have them on and
 * a check of what the phone supports. Turning one off happens here and reloads the list it came
 * from. Turning one on locks the app and hands over to the unlock screen with a route parameter.
 * Both go through one action, so the switches are disabled while a change runs.
 */
import { biometricText, useBiometricKind } from '../../entry/pin/UnlockOffer';
import { ErrorNotice, ListRow } from '../../kit/phone/phoneLists';
import { t } from '../../language/i18n';
import { useInFront } from '../../lib/useInFront';
import { useLoad } from '../../lib/useLoad';
import type { AccountRecord } from '../../model/account';
import { deviceLockLevel } from '../../platform/biometrics';
import {
  biometricEnabled,
  screenLockAvailable,
  screenLockEnabled,
  turnOffBiometric,
  turnOffScreenLock,
} from '../../store/db/unlockAids';
import { RowSwitch, RowsCard } from '../rows';
import { genericFailure, type SectionProps, useSectionAction } from '../useSettings';

/** The accounts for which a quicker way to unlock is on. */
function useTurnedOn(accounts: readonly AccountRecord[], isOn: (userId: string) => Promise<boolean>) {
  const load = async () => {
    // `Promise.all` keeps the order of the accounts, so `answers[at]` belongs to the account at
    // that index: true, false, true keeps the first and third ids. One failing check fails the
    // whole load.
    const answers = await Promise.all(accounts.map(({ user_id }) => isOn(user_id)));
    return accounts.filter((_, at) => answers[at]).map(({ user_id }) => user_id);
  };
  return useLoad([], load, { version: accounts });
}

export function SecuritySection({ settings }: SectionProps) {
  const { app, lock, goHome, router } = settings;
  const action = useSectionAction(settings);
  const { accounts } = app;
  const kind = useBiometricKind();
  const biometric = useTurnedOn(accounts, biometricEnabled);
  const screenLock = useTurnedOn(accounts, screenLockEnabled);
  // The user may come back from setting up a fingerprint or a screen lock.
  const { data: phone } = useLoad(
    [],
    async () => ({ biometric: (await deviceLockLevel()) === 'strong', screenLock: await screenLockAvailable() }),
    { paused: !useInFront() },
  );

  /** The copy is one of the PIN, so the unlock screen has to ask for that first. */
  const askForPin = (param: string) => async (userId: string) => {
    // The lock has to succeed before the navigation: if it rejects, the user stays here and gets
    // the generic failure text.
    await lock();
    goHome();
    router.push({ pathname: '/unlock', params: { userId, [param]: '1' } });
  };
  const requestBiometric = askForPin('enableBiometric');
  const requestScreenLock = askForPin('enableScreenLock');

  // `shown` hides an aid altogether, while `available` only decides whether it can be turned on.
  // Biometrics therefore need a strong lock level to appear at all, whereas a screen lock that the
  // phone no longer offers keeps its row where it is on.
  const aids = [
    {
      shown: phone?.biometric,
      available: true,
      label: biometricText('biometricEnable', kind),
      turnedOn: biometric.error ? [] : biometric.data,
      turnOn: requestBiometric,
      turnOff: (userId: string) => turnOffBiometric(userId).then(biometric.reload),
    },
    {
      shown: true,
      available: phone?.screenLock,
      label: t('screenLockEnable'),
      turnedOn: screenLock.data,
      turnOn: requestScreenLock,
      turnOff: (userId: string) => turnOffScreenLock(userId).then(screenLock.reload),
    },
  ];

  // Rows are grouped by aid, then by account. With both aids available and two accounts, the
  // second signed out with just its screen lock on, this gives three rows: one for biometrics and
  // two for the screen lock.
  const rows = aids.flatMap(({ shown, available, label, turnedOn, turnOn, turnOff }) =>
    accounts.flatMap(({ user_id, name, signed_out }) => {
      // While the list is still loading, the switch counts as off.
      const isOn = turnedOn?.includes(user_id) ?? false;
      // A signed-out account keeps its row only to turn it off.
      if (!shown || !(isOn || (available && !signed_out))) return [];
      // The name is needed only to tell several accounts apart; with one account the label is
      // enough.
      const owner = accounts.length > 1 ? name : undefined;
      const change = (on: boolean) =>
        void action.attempt(() => (on ? turnOn(user_id) : turnOff(user_id)), genericFailure);
      // The key joins label and id, because the same account can have a row under each aid.
      return (
        <ListRow
          key={`${label} ${user_id}`}
          label={label}
          secondary={owner}
          trailing={
            <RowSwitch
              label={owner ? `${label}: ${owner}` : label}
              value={isOn}
              disabled={action.busy}
              onChange={change}
            />
          }
        />
      );
    }),
  );

  return (
    <>
      {rows.length > 0 && <RowsCard label={t('settingsSecurity')}>{rows}</RowsCard>}
      <ErrorNotice text={action.message || (biometric.error && genericFailure())} />
    </>
  );
}
