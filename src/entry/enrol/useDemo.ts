/*
 * Keeps the state and the actions of a screen where a demo account is made or an existing one
 * signs in. A submit checks the input, has the open store locked, signs up if that is still to be
 * done, enrols, and opens the unlock page. If the account is on too many phones, their list comes
 * back instead, and a submit with one of their ids repeats the attempt with that phone replaced.
 * One useAction runs it, and its busy state also rules what going back does.
 */
import { useRouter } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { useAppState } from '../../app-state/appState';
import { useAction } from '../../kit/useAction';
import { useBackWithin } from '../../kit/useBackWithin';
import { t } from '../../language/i18n';
import { openUnlock } from '../openUnlock';
import { type AccountPhone, deviceLimitPhones } from '../sign-in/deviceLimit';
import { enrolAndSignInDemo, signUpDemoAccount } from './demoAccount';
import { type DemoProgress, demoErrorText, isDemoLimit, normalizeUsername, validateSignUp } from './demoRules';
import { PowCancelled } from './proofOfWork';

type DemoMode = 'choose' | 'create' | 'existing';

export function useDemo() {
  const { lockNow, reload } = useAppState();
  const router = useRouter();
  const { busy, run, report, message, setMessage } = useAction();
  const [mode, setMode] = useState<DemoMode>('choose');
  const [username, setUsername] = useState('');
  const [password, setPassword] = useState('');
  const [confirm, setConfirm] = useState('');
  const [accepted, setAccepted] = useState(false);
  const [progress, setProgress] = useState<DemoProgress | null>(null);
  const [limitReached, setLimitReached] = useState(false);
  const [phones, setPhones] = useState<AccountPhone[] | null>(null);
  /** A repeat after a later failure must not ask for the same account again. */
  const signedUp = useRef('');
  const signal = useRef({ aborted: false });

  // Each mount gets an object of its own. React may run an effect, its cleanup and the effect
  // again; a shared object would then already be aborted when the first sign-up gets it.
  useEffect(() => {
    const current = { aborted: false };
    signal.current = current;
    return () => {
      current.aborted = true;
    };
  }, []);

  /** Gives the phones to choose from, when the account has too many. */
  async function attempt(replaceDeviceId: string | undefined): Promise<AccountPhone[] | undefined> {
    const name = normalizeUsername(username);
    try {
      if (mode === 'create' && signedUp.current !== name) {
        await signUpDemoAccount(name, password, { onProgress: setProgress, signal: signal.current });
        // Set between the two steps: if the enrolment then fails, a submit with the same name goes
        // straight to it, while another name signs up anew.
        signedUp.current = name;
      }
      const account = await enrolAndSignInDemo(name, password, setProgress, replaceDeviceId);
      await reload();
      openUnlock(router, account.user_id);
    } catch (failure) {
      if (failure instanceof PowCancelled) return undefined;
      // For a while the demo was selected.
      await reload().catch(() => {});
      const limit = deviceLimitPhones(failure);
      if (limit) return limit;
      setLimitReached(isDemoLimit(failure));
      report(demoErrorText(failure));
    }
    return undefined;
  }

  function submit(replaceDeviceId?: string): void {
    void run(async () => {
      // Checked before lockNow, so that a typing mistake leaves the open store alone.
      const problem = mode === 'create' ? validateSignUp(username, password, confirm) : undefined;
      if (problem) {
        setMessage(t(problem));
        return;
      }
      if (mode === 'create' && !accepted) return;
      setMessage('');
      setLimitReached(false);
      // Undefined, which attempt gives after success as after a reported failure, becomes null and
      // closes the phone list.
      if (await lockNow()) setPhones((await attempt(replaceDeviceId)) ?? null);
      else report(t('errGeneric'));
      setProgress(null);
    });
  }

  function open(next: DemoMode): void {
    setMode(next);
    setMessage('');
    setLimitReached(false);
    setPassword('');
    setConfirm('');
    // Forgotten together with the mode: the next create signs up even under the same name.
    signedUp.current = '';
  }
  const closePhones = () => {
    setPhones(null);
    setPassword('');
    setConfirm('');
  };
  // Leaving while the account is made ends that.
  useBackWithin(busy || mode === 'choose' ? undefined : phones ? closePhones : () => open('choose'));

  return {
    mode,
    setMode: open,
    username,
    setUsername,
    password,
    setPassword,
    confirm,
    setConfirm,
    accepted,
    setAccepted,
    error: message,
    progress,
    phones,
    closePhones,
    busy,
    canSubmit:
      !limitReached &&
      normalizeUsername(username) !== '' &&
      password !== '' &&
      (mode !== 'create' || (confirm !== '' && accepted)),
    submit,
    // A page opened without history has nothing to go back to, so the start page takes its place.
    leave: () => (router.canGoBack() ? router.back() : router.replace('/')),
  };
}
