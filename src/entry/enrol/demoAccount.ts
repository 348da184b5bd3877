/** The steps that make a demo account and bring it onto this phone. */
import { demoServerOrigin } from '../../accounts/accountServer';
import { loadDevice, setActiveSlot } from '../../accounts/accounts';
import { enrolDemoDevice, postAuth } from '../../accounts/enrolment';
import { signIn } from '../../accounts/signIn';
import type { AccountRecord } from '../../model/account';
import { malformedReply } from '../../model/errors';
import { APP_VERSION } from '../../platform/appVersion';
import { AUTH_API, type JsonObject, requestJson } from '../../server/api';
import { deviceName } from '../sign-in/deviceName';
import { type DemoProgress, normalizeUsername } from './demoRules';
import { solveChallenge } from './proofOfWork';

interface SignUpOptions {
  onProgress?: ((progress: DemoProgress) => void) | undefined;
  signal?: { readonly aborted: boolean } | undefined;
}

type Challenge = JsonObject & { salt: string; difficulty: number };

const isChallenge = (reply: JsonObject | undefined): reply is Challenge =>
  typeof reply?.salt === 'string' &&
  Number.isInteger(reply.difficulty) &&
  Number.isInteger(reply.expires) &&
  typeof reply.signature === 'string';

export async function signUpDemoAccount(
  username: string,
  password: string,
  { onProgress = () => {}, signal }: SignUpOptions = {},
): Promise<void> {
  onProgress({ stage: 'challenge' });
  const server = demoServerOrigin();
  const { body: challenge } = await requestJson(server, `${AUTH_API}/demo-signup/challenge`);
  if (!isChallenge(challenge)) throw malformedReply();

  onProgress({ stage: 'solving', fraction: 0 });
  const solution = await solveChallenge(challenge.salt, challenge.difficulty, {
    signal,
    onProgress: (tried, expected) => onProgress({ stage: 'solving', fraction: Math.min(1, tried / expected) }),
  });

  onProgress({ stage: 'signup' });
  await postAuth(server, '/demo-signup', {
    username: normalizeUsername(username),
    password,
    captcha: { ...challenge, solution },
  });
}

export async function enrolAndSignInDemo(
  username: string,
  password: string,
  onProgress: (progress: DemoProgress) => void,
  replaceDeviceId?: string,
): Promise<AccountRecord> {
  const name = normalizeUsername(username);
  // An earlier attempt may have enrolled the phone and failed only afterwards.
  if (await loadDevice('demo')) await setActiveSlot('demo');
  else {
    onProgress({ stage: 'enrol' });
    await enrolDemoDevice(demoServerOrigin(), name, password, deviceName(), APP_VERSION, replaceDeviceId);
  }
  onProgress({ stage: 'signin' });
  try {
    return await signIn(name, password, 'demo', { replaceDeviceId });
  } catch (failure) {
    // Whoever gives up now finds the phone as it was before.
    await setActiveSlot('active');
    throw failure;
  }
}
