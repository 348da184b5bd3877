/*
 * Drives the sign-in screen: it keeps the state of its views and turns what the user presses into
 * calls to the accounts code. A submitted password passes through act, submit and proveAndGoOn,
 * which picks the call and the next screen by step. A failure goes to explain, which opens a
 * choice of phones, offers to enrol again or reports a text. Both offers keep what the next
 * attempt needs, so replacePhone and reEnrol can repeat it. The code and forgot views use the same
 * typed name and the same message line.
 */
import { useRouter } from 'expo-router';
import { useRef, useState } from 'react';
import { isDemoServer } from '../../accounts/accountServer';
import { forgetDevice, loadActiveSlot, loadDevice } from '../../accounts/accounts';
import { passwordEnrolAndSignIn } from '../../accounts/enrolment';
import { redeemSignInCode, requestPasswordReset, signIn } from '../../accounts/signIn';
import { recoverSignOut, verifyPasswordForDelete, WrongAccountError } from '../../accounts/signOut';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import { useAccount } from '../../app-state/useAccount';
import { errorText } from '../../kit/errorText';
import { useAction } from '../../kit/useAction';
import { useBackWithin } from '../../kit/useBackWithin';
import { t } from '../../language/i18n';
import type { Slot } from '../../model/account';
import { ApiError } from '../../model/errors';
import { APP_VERSION } from '../../platform/appVersion';
import { ErrorCode } from '../../server/errorCodes';
import { enrolmentErrorText } from '../enrol/enrolErrors';
import { type AccountPhone, deviceLimitPhones } from './deviceLimit';
import { deviceName } from './deviceName';
import { useIdentifier } from './IdentifierFields';
import { signInCodeErrorText } from './signInCodes';

/** Steps that ask for the password of one account: a forgotten PIN, with and without a way to reset it, and its end. */
export type ProvenStep = 'resetPin' | 'recover' | 'deleteProfile';

/**
 * With neither field set this is an ordinary sign-in. In proveAndGoOn a step takes effect only
 * together with a userId.
 */
interface SignInRequest {
  /** The account that signs in again. */
  userId: string | undefined;
  step: ProvenStep | undefined;
}

/** The phone's enrolment is gone; with the user's consent it enrols again. */
interface ReEnrolment {
  server: string;
  /**
   * The password of the failed attempt, so that enrolling again does not depend on what the field
   * holds by then.
   */
  password: string;
}

const isCode = (error: unknown, code: string) => error instanceof ApiError && error.code === code;
/**
 * An ApiError with the same message does not count; only a plain Error means here that the phone
 * itself has no enrolment.
 */
const isNotEnrolled = (error: unknown) =>
  error instanceof Error && !(error instanceof ApiError) && error.message === 'not_enrolled';

export type SignInState = ReturnType<typeof useSignIn>;

export function useSignIn({ userId, step }: SignInRequest) {
  const { device, lockNow, reload } = useAppState();
  const router = useRouter();
  const account = useAccount(userId);
  const inDemo = isDemoServer(device?.server);
  const identifier = useIdentifier(inDemo);
  const { busy, run, report, message, setMessage } = useAction();
  const [view, setView] = useState<'form' | 'code' | 'forgot'>('form');
  const [password, setPassword] = useState('');
  // Null while no phone has to be chosen. The list comes from deviceLimitPhones when it recognises
  // a failure.
  const [phones, setPhones] = useState<AccountPhone[] | null>(null);
  const [reEnrolment, setReEnrolment] = useState<ReEnrolment | null>(null);
  /** With which the phone was enrolled until this screen forgot it. */
  const formerServer = useRef<string>(undefined);
  const [code, setCode] = useState('');
  const [termsAccepted, setTermsAccepted] = useState(false);
  const [redeemedPassword, setRedeemedPassword] = useState('');
  const [serverMessage, setServerMessage] = useState('');

  // Returns to an unlock screen already in the stack instead of putting a second one on top;
  // params tell it what to do for that user.
  const toUnlock = (user: string, params: object) =>
    router.dismissTo({ pathname: '/unlock', params: { userId: user, ...params } });

  /** Runs an action for the typed user, once that is complete. */
  const act = (action: (name: string) => Promise<void>) =>
    void run(async () => {
      const name = identifier.typed();
      setMessage(name ? '' : t('errMobile'));
      // Catches what an action does not handle itself, such as a failing loadActiveSlot, which
      // submit calls outside its try.
      if (name) await action(name).catch((failure) => report(errorText(failure)));
    });

  // Throws on failure and leaves the explanation to submit. State is reloaded before each change
  // of screen that follows a changed account.
  async function proveAndGoOn(name: string, secret: string, slot: Slot, replaceDeviceId?: string): Promise<void> {
    if (userId && step === 'recover') {
      await recoverSignOut(userId, name, secret);
      await reload();
      goHome(router);
    } else if (userId && step === 'deleteProfile') {
      await verifyPasswordForDelete(userId, name, secret);
      toUnlock(userId, { delete: '1' });
    } else {
      const forPinReset = userId !== undefined && step === 'resetPin';
      const { user_id: signedIn } = await signIn(name, secret, slot, { forPinReset, replaceDeviceId });
      setPhones(null);
      await reload();
      // The password may have signed in another account than the one whose PIN was forgotten. Only
      // a match leads to the new PIN; otherwise the account that did sign in goes to unlock.
      if (forPinReset && signedIn === userId) {
        router.replace({ pathname: '/pin-setup', params: { userId, reset: '1', refresh: '1' } });
      } else toUnlock(signedIn, { refresh: '1' });
    }
  }

  /** The server took this phone off its list. Gives the server with which it could enrol again. */
  async function forgetRevokedDevice(slot: Slot): Promise<string | undefined> {
    // Read before forgetDevice, because afterwards the slot can no longer be asked for its server.
    const server = (await loadDevice(slot))?.server ?? account?.server;
    // The active slot is forgotten at once, any other only if lockNow succeeds.
    if (slot === 'active' || (await lockNow())) {
      await forgetDevice(slot);
      await reload();
    }
    // Without a server explain offers no new enrolment and reports the failure instead.
    if (slot !== 'active') return undefined;
    formerServer.current = server;
    return server;
  }

  async function explain(failure: unknown, secret: string, slot: Slot): Promise<void> {
    // The other two steps only prove a password, so they get neither the choice of phones nor the
    // offer to enrol again.
    const signsIn = step !== 'recover' && step !== 'deleteProfile';
    const limit = signsIn ? deviceLimitPhones(failure) : undefined;
    // Also closes a list left from an earlier attempt when this failure is of another kind.
    setPhones(limit ?? null);
    if (limit) return;
    let server: string | undefined;
    // Runs for every step: with deleteProfile the phone is forgotten too, but the user then sees a
    // text and no offer.
    if (isCode(failure, ErrorCode.DEVICE_REVOKED)) server = await forgetRevokedDevice(slot);
    else if (isNotEnrolled(failure) && slot === 'active') server = account?.server ?? formerServer.current;
    if (signsIn && server) setReEnrolment({ server, password: secret });
    else report(failure instanceof WrongAccountError ? t('signInWrongAccount') : errorText(failure));
  }

  const submit = (replaceDeviceId?: string, secret = password) =>
    act(async (name) => {
      // Loaded once, so that the attempt and the explanation of its failure concern the same slot.
      const slot = await loadActiveSlot();
      try {
        await proveAndGoOn(name, secret, slot, replaceDeviceId);
      } catch (failure) {
        await explain(failure, secret, slot);
      }
    });

  const reEnrol = (replaceDeviceId?: string) =>
    act(async (name) => {
      // If locking does not succeed, nothing is sent and the offer stays open.
      if (!reEnrolment || !(await lockNow())) return;
      const { server, password: secret } = reEnrolment;
      try {
        const result = await passwordEnrolAndSignIn(server, name, secret, deviceName(), APP_VERSION, replaceDeviceId);
        setPhones(null);
        setReEnrolment(null);
        await reload();
        toUnlock(result.account.user_id, { refresh: '1' });
      } catch (failure) {
        const limit = deviceLimitPhones(failure);
        // The offer stays set here, so replacePhone sends the chosen phone through reEnrol and not
        // through submit.
        if (limit) return report(enrolmentErrorText(failure), () => setPhones(limit));
        setPhones(null);
        setReEnrolment(null);
        report(enrolmentErrorText(failure));
      }
    });

  // Asks the stored device first, then the account, and last the server remembered when this
  // screen forgot the phone.
  const enrolledServer = async () => (await loadDevice())?.server ?? account?.server ?? formerServer.current ?? '';

  // Clears what belongs to a single view. The password field and the typed name stay.
  function show(next: typeof view): void {
    setView(next);
    setMessage('');
    setCode('');
    setTermsAccepted(false);
    setRedeemedPassword('');
    setServerMessage('');
  }

  const closeReEnrolment = () => setReEnrolment(null);
  // The list can lie over the offer to enrol again; closing only the list would bring that offer
  // back.
  const closePhones = () => {
    setPhones(null);
    closeReEnrolment();
  };

  /** What the view on the screen offers as its way back. A password that is shown only once is left with its button. */
  function backWithin(): (() => void) | undefined {
    // An empty function, unlike undefined, is still a way back, one that does nothing. The phones
    // come before the offer below, since both can be set at once.
    if (busy || (redeemedPassword && !phones && !reEnrolment)) return () => {};
    if (phones) return closePhones;
    if (reEnrolment) return closeReEnrolment;
    return view === 'form' ? undefined : () => show('form');
  }
  useBackWithin(backWithin());

  return {
    device,
    account,
    inDemo,
    identifier,
    busy,
    view,
    show,
    password,
    setPassword,
    message,
    clearMessage: () => setMessage(''),
    // Wrapped so that a press event passed by a button is not taken for a replaceDeviceId.
    submit: () => submit(),

    phones,
    replacePhone: (deviceId: string) => (reEnrolment ? reEnrol(deviceId) : submit(deviceId)),
    closePhones,
    asksToReEnrol: reEnrolment !== null,
    reEnrol: () => reEnrol(),
    closeReEnrolment,

    code,
    setCode,
    termsAccepted,
    setTermsAccepted,
    submitCode: () =>
      act(async (name) => {
        try {
          const given = await redeemSignInCode(await enrolledServer(), name, code);
          setCode('');
          setTermsAccepted(false);
          setRedeemedPassword(given);
        } catch (failure) {
          report(signInCodeErrorText(failure, enrolmentErrorText));
        }
      }),
    redeemedPassword,
    continueWithCode() {
      setPassword(redeemedPassword);
      // Passed along directly, because the password set on the line before is not visible to
      // submit until the next render.
      submit(undefined, redeemedPassword);
    },
    // Empties the password field as well, since continueWithCode may have filled it with the
    // redeemed password.
    dropRedeemed() {
      setPassword('');
      show('form');
    },

    serverMessage,
    submitForgot: () =>
      act(async (name) => {
        // An earlier answer must not stay beside the error of a new attempt.
        setServerMessage('');
        try {
          setServerMessage(await requestPasswordReset(await enrolledServer(), name));
        } catch (failure) {
          report(enrolmentErrorText(failure));
        }
      }),
  };
}
