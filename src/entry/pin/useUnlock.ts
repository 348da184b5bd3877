/*
 * Drives the unlocking of one account. When the screen opens, a check finds out whether there is a
 * store, restores the failures and the lockout, and may prompt for an unlock aid. A PIN, typed or
 * read by an aid, then goes through one attempt, which leads to the home route, to an offer of
 * aids or, during a deletion, to the count of unsent items. The deletion hook shares the busy
 * state and the message of this one.
 */
import { useFocusEffect, useRouter } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { wipeInterviewer } from '../../accounts/accounts';
import { unlockInterviewer } from '../../accounts/signIn';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import type { AccountRecord } from '../../model/account';
import { showAlert } from '../../platform/dialogs';
import { homeRoute } from '../../shell/navigation';
import { hasProfileDeleteGrant } from '../../store/db/grants';
import { hasInterviewerStore, isUnlocked, resetMissingStore } from '../../store/db/interviewerDb';
import { pinUnlockState } from '../../store/db/storeKeys';
import {
  biometricEnabled,
  enableBiometric,
  enableScreenLock,
  readBiometricPin,
  readScreenLockPin,
  screenLockEnabled,
  storedPinLength,
} from '../../store/db/unlockAids';
import { genericFailure } from './genericFailure';
import { PIN_BOXES } from './pinInput';
import { pendingUnlockOffer, type UnlockOptions } from './UnlockOffer';
import { wrongPinText } from './unlockRules';
import { useLockout } from './useLockout';
import { useProfileDeletion } from './useProfileDeletion';

/** What the screen was opened for. */
export interface UnlockRequest {
  refresh: boolean;
  enableBiometric: boolean;
  enableScreenLock: boolean;
  deleteProfile: boolean;
}

export type UnlockState = ReturnType<typeof useUnlock>;

/** `onErased`: the account is gone, and the screen is about to lead on. */
export function useUnlock(account: AccountRecord, request: UnlockRequest, onErased: () => void) {
  const { user_id: userId } = account;
  const { reload, unlocked, lockNow } = useAppState();
  const router = useRouter();
  const entry = useAction();
  const { busy, run, report, message, setMessage } = entry;
  const [pin, setPin] = useState('');
  const [shakeCount, setShakeCount] = useState(0);
  const [longPin, setLongPin] = useState(false);
  const [aids, setAids] = useState({ biometric: false, screenLock: false });
  const [failures, setFailures] = useState(0);
  /** A forgotten PIN can be replaced by a new one; undefined until that is known. */
  const [canReset, setCanReset] = useState<boolean>();
  const [checked, setChecked] = useState(false);
  const [storeMissing, setStoreMissing] = useState(false);
  // Keeps the entered PIN beside the options; while this is set, `whenSeen` does not lead home.
  const [offer, setOffer] = useState<{ pin: string; options: UnlockOptions } | null>(null);
  const lockout = useLockout(() => setMessage(''));
  const prompted = useRef(false);

  const enabling = request.enableBiometric || request.enableScreenLock;
  // Route parameters are text, so the flag travels as '1' or is left out.
  const refresh = request.refresh ? { refresh: '1' } : {};
  const fail = (error: unknown) => report(genericFailure(error));

  const toHome = () => router.replace({ pathname: homeRoute(account), params: { userId, ...refresh } });
  const toPinSetup = (params: object) => router.replace({ pathname: '/pin-setup', params: { userId, ...params } });

  // `check` does not send a profile without a store to the PIN setup while it is being deleted;
  // this callback does so once the deletion is given up.
  const profileDeletion = useProfileDeletion(userId, request.deleteProfile, entry, () => toPinSetup(refresh));
  const { deletion, deleting, countUnsent } = profileDeletion;
  // A deletion lifts the duty to sign in. The effect below depends on this value, so `check` runs
  // when it turns false.
  const mustSignIn = account.signed_out === true && !deleting;

  // A lockout takes the place of the wrong-PIN text. With no failures and no lockout nothing is
  // reported, so `check` can pass on the stored state as it is.
  function showRefusal(count: number, lockedMs = 0): void {
    setFailures(count);
    if (lockedMs > 0) lockout.start(lockedMs);
    else if (count > 0) report(wrongPinText(count));
  }

  async function tryUnlock(typed: string): Promise<void> {
    setMessage('');
    // An open store takes any PIN.
    if (enabling && isUnlocked(userId) && (!(await lockNow()) || isUnlocked(userId))) {
      // Turning on an aid hands over the typed PIN, which must first be proved against a closed
      // store. If locking fails or the store is still open, the PIN is not tried.
      report(t('errGeneric'));
      return;
    }
    const result = await unlockInterviewer(userId, typed);
    if (result.ok) {
      if (deleting) {
        // Here the PIN serves only as proof of ownership: the user goes on to the count of unsent
        // items, not to the home route.
        setPin('');
        await countUnsent();
      } else await enter(typed);
      return;
    }
    setPin('');
    // A missing store says nothing about the PIN, so there is no shake and no failure is counted.
    if (result.storeMissing) {
      setStoreMissing(true);
      return;
    }
    // A count, not a flag, so that two wrong PINs in a row each change the value.
    setShakeCount((count) => count + 1);
    if (result.wipe) {
      showAlert('', t('sessionRevoked'));
      await reload();
      goHome(router);
      return;
    }
    showRefusal(result.failures, result.lockedMs);
  }

  async function enter(typed: string): Promise<void> {
    const failure = enabling ? await turnOnAids(typed) : undefined;
    // Called even when an aid could not be turned on, because the store is open by now. The
    // failure is thrown only afterwards, for `attempt` to report, and the user stays on this
    // screen.
    unlocked();
    if (failure) throw failure;
    // A failed lookup counts as no offer, so that it cannot keep the user from the home route.
    const options = enabling ? null : await pendingUnlockOffer(userId).catch(() => null);
    if (options) setOffer({ pin: typed, options });
    else toHome();
  }

  /** Gives the failure: the store is open all the same. */
  async function turnOnAids(typed: string): Promise<unknown> {
    try {
      if (request.enableBiometric && !(await biometricEnabled(userId))) {
        await enableBiometric(userId, typed, t('biometricPrompt'));
      }
      if (request.enableScreenLock && !(await screenLockEnabled(userId))) {
        await enableScreenLock(userId, typed, t('screenLockPrompt'));
      }
      return undefined;
    } catch (error) {
      return error;
    }
  }

  // Typed PINs and those read by an aid both pass here, so they share the busy state and the error
  // text.
  const attempt = (typed: string) => run(() => tryUnlock(typed).catch(fail));

  /** A prompt that the user turned away leaves everything as it was. */
  async function tryAid(aid: 'biometric' | 'screenLock'): Promise<void> {
    const read = aid === 'biometric' ? readBiometricPin : readScreenLockPin;
    try {
      const kept = await read(userId, t(aid === 'biometric' ? 'biometricPrompt' : 'screenLockPrompt'));
      // Without a kept PIN the aid is marked as off; a read that throws leaves `aids` alone.
      if (kept) await attempt(kept);
      else setAids((now) => ({ ...now, [aid]: false }));
    } catch {}
  }

  // `isCurrent` is asked again after the waits, because the effect may have been cleaned up
  // meanwhile, and an outdated run must neither navigate nor set state.
  async function check(isCurrent: () => boolean): Promise<void> {
    const hasStore = await hasInterviewerStore(userId);
    if (!isCurrent()) return;
    if (!hasStore && !deleting) {
      toPinSetup(refresh);
      return;
    }
    setChecked(true);
    if (!hasStore) {
      setCanReset(false);
      return;
    }
    const state = await pinUnlockState(userId);
    const [biometric, screenLock] = await Promise.all([biometricEnabled(userId), screenLockEnabled(userId)]);
    const length = await storedPinLength(userId);
    if (!isCurrent()) return;
    setCanReset(state.canReset);
    showRefusal(state.failures, state.lockedMs);
    setAids({ biometric, screenLock });
    // This only switches the long field on: a short stored PIN does not undo the user's choice.
    if (length !== null && length > PIN_BOXES) setLongPin(true);
    if (enabling || deleting || state.lockedMs > 0 || prompted.current) return;
    // Set before the prompt opens, so that another run of `check` does not prompt again.
    // Biometrics go first when both aids are on.
    prompted.current = true;
    if (biometric) await tryAid('biometric');
    else if (screenLock) await tryAid('screenLock');
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: when the screen opens, or is asked for something else
  useEffect(() => {
    // An open store leaves nothing to check, unless an aid is to be turned on or the profile
    // deleted.
    if (mustSignIn || (isUnlocked(userId) && !enabling && !deleting)) return;
    let current = true;
    check(() => current).catch((error) => {
      if (!current) return;
      setChecked(true);
      // An answer that is already known stays; otherwise a failed check would leave this
      // undefined.
      setCanReset((known) => known ?? false);
      fail(error);
    });
    return () => {
      current = false;
    };
  }, [userId, enabling, mustSignIn]);

  // The user can come back from the sign-in screen with the password proved, or from a screen of the open account.
  const whenSeen = useStableCallback(() => {
    // A grant from the sign-in screen replaces the PIN as proof, so the count follows at once.
    if (deletion === 'auth' && hasProfileDeleteGrant(userId)) countUnsent().catch(fail);
    else if (isUnlocked(userId) && !deleting && !enabling && !mustSignIn && !busy && !offer) toHome();
  });
  useFocusEffect(whenSeen);

  return {
    /** False until it is known that there is a PIN to ask for. */
    checked,
    busy,
    pin,
    setPin,
    message,
    shakeCount,
    longPin,
    useLongPin: () => setLongPin(true),
    aids,
    tryAid: (aid: 'biometric' | 'screenLock') => void tryAid(aid),
    failures,
    canReset,
    lockout,
    mustSignIn,
    unlock: () => void attempt(pin),
    offer,
    toHome,
    toProfiles: () => goHome(router),

    storeMissing,
    resetStore: () =>
      void run(async () => {
        try {
          await resetMissingStore(userId);
          toPinSetup({});
        } catch (error) {
          fail(error);
        }
      }),

    ...profileDeletion,

    /** Deletes the account with everything in it; resolves when that is done or has failed. */
    erase: () =>
      run(async () => {
        try {
          // If the wipe fails, the steps below are skipped: the screen stays and shows the error.
          await wipeInterviewer(userId);
          onErased();
          await reload();
          router.replace('/standalone-setup');
        } catch (error) {
          fail(error);
        }
      }),
  };
}
