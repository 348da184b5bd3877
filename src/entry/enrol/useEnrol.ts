/*
 * Keeps the state and the actions of a screen that enrols this phone by a scanned QR code, by a
 * password, or by a sign-in code that is first exchanged for a password. Password and code meet in
 * enrolAndSignIn, a sign-in QR goes through redeemQr, and all three end in afterSignIn, which
 * opens the unlock page or first asks for a project. An enrolment QR signs nobody in and leads
 * home. The open store is locked before any of them enrols, and a device limit is kept as an offer
 * that can repeat the same attempt.
 */
import { useRouter } from 'expo-router';
import { useRef, useState } from 'react';
import { defaultManualServer, manualServerAddress, parseScannedQr, type ScannedQr } from '../../accounts/accountServer';
import {
  type EnrolledAccount,
  enrolDevice,
  passwordEnrolAndSignIn,
  redeemSignInQr,
  setDeviceHomeProject,
} from '../../accounts/enrolment';
import { redeemSignInCode } from '../../accounts/signIn';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import { errorText } from '../../kit/errorText';
import { useAction } from '../../kit/useAction';
import { useBackWithin } from '../../kit/useBackWithin';
import { t } from '../../language/i18n';
import { ApiError } from '../../model/errors';
import { APP_VERSION } from '../../platform/appVersion';
import { ErrorCode } from '../../server/errorCodes';
import { isAccountGate } from '../../sync/upload/uploadErrors';
import { openUnlock } from '../openUnlock';
import { type AccountPhone, deviceLimitPhones } from '../sign-in/deviceLimit';
import { deviceName } from '../sign-in/deviceName';
import { useIdentifier } from '../sign-in/IdentifierFields';
import { formatSignInCode, looksLikeSignInCode, signInCodeErrorText } from '../sign-in/signInCodes';
import { enrolmentErrorText, passwordErrorText, signInQrErrorText } from './enrolErrors';

type EnrolMode = 'menu' | 'scan' | 'manual' | 'code';
/**
 * There is one error at a time; its place tells which part of the screen shows it, and errorAt
 * gives an empty text for the others.
 */
type ErrorPlace = 'code' | 'login' | 'redeem' | 'accepted' | 'demo';

interface Credentials {
  server: string;
  identifier: string;
  password: string;
}

/** The account is signed in on too many phones: one of them can give its place to this one. */
interface DeviceLimitOffer {
  phones: AccountPhone[];
  /**
   * Runs the refused attempt once more, with the input it had then and the chosen phone to
   * replace.
   */
  retry: (replaceDeviceId: string) => void;
  cancel: () => void;
}

export type Enrolment = ReturnType<typeof useEnrol>;

export function useEnrol() {
  const { lockNow, reload, switchSlot } = useAppState();
  const router = useRouter();
  const { busy, isRunning, run, report } = useAction();
  const identifier = useIdentifier();
  const [mode, setMode] = useState<EnrolMode>('menu');
  const [server, setServer] = useState(defaultManualServer);
  const [password, setPassword] = useState('');
  const [code, setCode] = useState('');
  const [termsAccepted, setTermsAccepted] = useState(false);
  const [fromPassword, setFromPassword] = useState(false);
  const [scanned, setScanned] = useState<ScannedQr | null>(null);
  // A ref, because review compares and updates it on each reading without needing a render.
  const lastSeen = useRef('');
  const [redeemed, setRedeemed] = useState<Credentials | null>(null);
  const [choice, setChoice] = useState<EnrolledAccount | null>(null);
  const [offer, setOffer] = useState<DeviceLimitOffer | null>(null);
  const [error, setError] = useState<{ at: ErrorPlace; text: string } | null>(null);

  const fail = (at: ErrorPlace, text: string) => report(text, () => setError({ at, text }));
  // The old error is cleared inside the function given to run, so it goes only when the action
  // really starts.
  const act = (action: () => Promise<unknown>) =>
    void run(() => {
      setError(null);
      return action();
    });

  // Server and identifier stay, so they need not be typed again after a change of mode.
  function open(next: EnrolMode): void {
    setMode(next);
    setError(null);
    setPassword('');
    setCode('');
    setTermsAccepted(false);
    setFromPassword(false);
    setRedeemed(null);
  }

  function afterSignIn(result: EnrolledAccount): void {
    // Two projects or more need a choice; with one or none there is nothing to ask, and the unlock
    // page opens at once.
    if (result.projects.length > 1) setChoice(result);
    else openUnlock(router, result.account.user_id);
  }

  // A lock that fails and a device limit come back as outcomes; any other failure is thrown, and
  // the caller finds the words and the place for it.
  async function enrolAndSignIn(
    credentials: Credentials,
    replaceDeviceId: string | undefined,
    repeat: Omit<DeviceLimitOffer, 'phones'>,
  ): Promise<'not_locked' | 'signed_in' | 'limit'> {
    if (!(await lockNow())) return 'not_locked';
    try {
      const { server: origin, identifier: name, password: secret } = credentials;
      const result = await passwordEnrolAndSignIn(origin, name, secret, deviceName(), APP_VERSION, replaceDeviceId);
      setOffer(null);
      await reload();
      afterSignIn(result);
      return 'signed_in';
    } catch (failure) {
      const phones = deviceLimitPhones(failure);
      // A repeat that fails for another reason takes the phone list away too, so that its error is
      // not left beside an outdated offer.
      setOffer(phones ? { phones, ...repeat } : null);
      if (phones) return 'limit';
      throw failure;
    }
  }

  const submitPassword = (replaceDeviceId?: string) =>
    act(async () => {
      const name = identifier.typed();
      if (!name) return fail('login', t('errMobile'));
      const credentials = { server: manualServerAddress(server), identifier: name, password };
      const repeat = { retry: submitPassword, cancel: () => setPassword('') };
      try {
        const outcome = await enrolAndSignIn(credentials, replaceDeviceId, repeat);
        // Leaves before the password is emptied below: the attempt may yet be repeated, and cancel
        // empties it if the user keeps the phones.
        if (outcome === 'limit') return;
        if (outcome === 'not_locked') fail('login', t('errGeneric'));
      } catch (failure) {
        const refused = failure instanceof ApiError && failure.code === ErrorCode.INVALID_CREDENTIALS;
        // A sign-in code typed as the password is carried over to its own field. This uses
        // setMode, since open would empty the code and reset fromPassword.
        if (refused && looksLikeSignInCode(password)) {
          setCode(formatSignInCode(password));
          setFromPassword(true);
          setMode('code');
        } else fail('login', passwordErrorText(failure));
      }
      setPassword('');
    });

  // This only fetches the password, so no store is locked yet; continueWithCode does that when it
  // enrols.
  const submitCode = () =>
    act(async () => {
      const name = identifier.typed();
      if (!name) return fail('redeem', t('errMobile'));
      const address = manualServerAddress(server);
      try {
        const given = await redeemSignInCode(address, name, code);
        // Must come before setRedeemed: open sets redeemed to null, and in the other order the new
        // password would be lost.
        open('code');
        setRedeemed({ server: address, identifier: name, password: given });
      } catch (failure) {
        fail('redeem', signInCodeErrorText(failure, passwordErrorText));
      }
    });

  // The redeemed password goes only after a sign-in. After a limit, a failed lock or an error it
  // stays on the screen, to be noted or tried again, which is why cancel does nothing here.
  const continueWithCode = (replaceDeviceId?: string) =>
    act(async () => {
      if (!redeemed) return;
      try {
        const outcome = await enrolAndSignIn(redeemed, replaceDeviceId, { retry: continueWithCode, cancel: () => {} });
        if (outcome === 'signed_in') setRedeemed(null);
        if (outcome === 'not_locked') fail('accepted', t('errGeneric'));
      } catch (failure) {
        fail('accepted', passwordErrorText(failure));
      }
    });

  function review(text: string): void {
    if (isRunning()) return;
    // The camera reports a code again and again: what was said about it stays until another one comes.
    const isNew = text !== lastSeen.current;
    // Remembered before the parsing, so a code that cannot be read counts as seen too. Reading A,
    // A, B clears an earlier error at the first A and at B, but not at the second A.
    lastSeen.current = text;
    try {
      setScanned(parseScannedQr(text));
      if (isNew) setError(null);
    } catch (failure) {
      fail('code', enrolmentErrorText(failure));
    }
  }

  async function redeemQr(
    { server: origin, token }: ScannedQr & { kind: 'sign_in' },
    replaceDeviceId: string | undefined,
  ): Promise<void> {
    const result = await redeemSignInQr(origin, token, deviceName(), APP_VERSION, replaceDeviceId);
    setScanned(null);
    setOffer(null);
    await reload();
    afterSignIn(result);
  }

  // Takes the code as an argument, because a failure empties scanned while the retry in the offer
  // still needs it.
  const submitQr = (qr: ScannedQr, replaceDeviceId?: string) =>
    act(async () => {
      if (!(await lockNow())) {
        setScanned(null);
        return fail('code', t('errGeneric'));
      }
      try {
        // The await matters: without it a rejected promise would leave the try block, and the
        // catch below would never see the device limit.
        if (qr.kind === 'sign_in') return await redeemQr(qr, replaceDeviceId);
        await enrolDevice(qr.server, qr.code, deviceName(), APP_VERSION);
        await reload();
        goHome(router);
      } catch (failure) {
        setScanned(null);
        const phones = qr.kind === 'sign_in' ? deviceLimitPhones(failure) : undefined;
        setOffer(phones ? { phones, retry: (id) => submitQr(qr, id), cancel: () => {} } : null);
        if (phones) return;
        const text = qr.kind === 'sign_in' ? signInQrErrorText(failure, replaceDeviceId) : errorText(failure);
        fail('code', text);
      }
    });

  const keepPhones = () => {
    offer?.cancel();
    setOffer(null);
  };
  const dropScanned = () => setScanned(null);

  /** What the view on the screen offers as its way back. A password that is shown only once is left with its button. */
  function backWithin(): (() => void) | undefined {
    // The order counts. While something runs, or a redeemed password is in sight, going back is
    // caught and does nothing; with an offer on top it first closes the phone list, and the
    // password shows again.
    if (busy || (redeemed && !offer)) return () => {};
    if (offer) return keepPhones;
    // The account is signed in by now, so there is no step within the screen to return to.
    if (choice) return undefined;
    if (scanned) return dropScanned;
    return mode === 'menu' ? undefined : () => open('menu');
  }
  useBackWithin(backWithin());

  return {
    mode,
    open,
    busy,
    identifier,
    server,
    setServer,
    password,
    setPassword,
    code,
    setCode,
    termsAccepted,
    setTermsAccepted,
    fromPassword,
    ready: server.trim() !== '' && identifier.ready,
    /** The message for a place on the screen. */
    errorAt: (at: ErrorPlace) => (error?.at === at ? error.text : ''),
    clearError: () => setError(null),
    // Wrapped, so that a press event handed over by a button is not taken for the id of a phone to
    // replace.
    submitPassword: () => submitPassword(),
    submitCode,
    redeemedPassword: redeemed?.password,
    continueWithCode: () => continueWithCode(),
    scanned,
    dropScanned,
    review,
    submitQr: () => scanned && submitQr(scanned),
    projects: choice?.projects,
    // The choice stays after a failure, so another project can be tried. A refusal that the
    // following pages deal with counts as success here, and the unlock page opens.
    pickProject: (projectId: string) =>
      act(async () => {
        if (!choice) return;
        try {
          const { user_id } = choice.account;
          await setDeviceHomeProject(user_id, projectId).catch((failure) => {
            // What the server wants first, such as accepted terms, is asked for on the pages that follow.
            if (!isAccountGate(failure)) throw failure;
          });
          await reload();
          openUnlock(router, user_id);
        } catch (failure) {
          fail('code', errorText(failure));
        }
      }),
    limitedPhones: offer?.phones,
    replacePhone: (deviceId: string) => offer?.retry(deviceId),
    keepPhones,
    openDemo: () => act(() => switchSlot('demo').catch((failure) => fail('demo', errorText(failure)))),
    openStandalone: () => router.push('/standalone-setup'),
  };
}
