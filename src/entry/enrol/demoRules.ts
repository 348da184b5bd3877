/** What the public demo accepts as user name and password, and how a sign-up is told to the user. */
import { errorText } from '../../kit/errorText';
import { t } from '../../language/i18n';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';

export const USERNAME_RE = /^[a-z][a-z0-9._-]{2,29}$/;
export const PASSWORD_MIN_LENGTH = 12;

const RESERVED_NAMES = new Set([
  'admin',
  'administrator',
  'root',
  'support',
  'help',
  'system',
  'tamsel',
  'staff',
  'moderator',
  'owner',
  'security',
  'test',
  'null',
  'demo',
  'official',
  'who',
]);
const RESERVED_PREFIXES = ['support', 'root', 'security', 'who', 'official', 'admin', 'tamsel'];

export const normalizeUsername = (text: string): string => text.trim().toLowerCase();

/** The key of the text that says what is wrong. */
export function validateSignUp(username: string, password: string, confirm: string): string | undefined {
  const name = normalizeUsername(username);
  if (!USERNAME_RE.test(name)) return 'demoErrUsernameRule';
  const letters = name.replace(/[._-]/g, '');
  if (RESERVED_NAMES.has(letters) || RESERVED_PREFIXES.some((prefix) => letters.startsWith(prefix))) {
    return 'demoErrUsernameReserved';
  }
  if (password.length < PASSWORD_MIN_LENGTH) return 'demoErrPasswordShort';
  if (normalizeUsername(password) === name) return 'demoErrPasswordIsUsername';
  return confirm === password ? undefined : 'demoErrPasswordMatch';
}

export type DemoProgress =
  { stage: 'challenge' | 'signup' | 'enrol' | 'signin' } | { stage: 'solving' /** From 0 to 1. */; fraction: number };

const STAGE_KEYS = {
  challenge: 'demoStageChallenge',
  solving: 'demoStageSolving',
  signup: 'demoStageSignup',
  enrol: 'demoStageEnrol',
  signin: 'demoStageSignin',
};

export const progressText = (progress: DemoProgress): string =>
  t(STAGE_KEYS[progress.stage], {
    percent: progress.stage === 'solving' ? Math.round(progress.fraction * 100) : undefined,
  });

const REFUSALS: ReadonlyMap<string | undefined, string> = new Map([
  [ErrorCode.CAP_REACHED, 'demoFull'],
  [ErrorCode.CAPTCHA_FAILED, 'demoCaptchaFailed'],
  [ErrorCode.INVALID_USERNAME, 'demoErrUsernameRule'],
  [ErrorCode.USERNAME_TAKEN, 'demoErrUsernameTaken'],
  [ErrorCode.INVALID_PASSWORD, 'demoErrPasswordShort'],
  [ErrorCode.BREACHED_PASSWORD, 'demoErrBreached'],
  [ErrorCode.BREACH_CHECK_UNAVAILABLE, 'demoErrBreachUnavailable'],
  [ErrorCode.INVALID_CREDENTIALS, 'demoErrCredentials'],
  [ErrorCode.WRONG_DATABASE, 'demoNotAvailable'],
  [ErrorCode.PROJECT_MISSING, 'demoNotAvailable'],
]);

export const isDemoLimit = (error: unknown): boolean =>
  error instanceof ApiError && error.code === ErrorCode.DEMO_LIMIT;

function refusalKey({ status, code }: ApiError): string | undefined {
  if (code === ErrorCode.DEMO_LIMIT) return 'demoLimit';
  if (status === 429) return 'demoRateLimited';
  return REFUSALS.get(code) ?? (status === 404 ? 'demoNotAvailable' : undefined);
}

export function demoErrorText(error: unknown): string {
  const key = error instanceof ApiError ? refusalKey(error) : undefined;
  return key ? t(key) : errorText(error);
}
