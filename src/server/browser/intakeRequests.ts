/** The browser front end's requests for its start, for registering and following up deaths, and for interviews. */

import { isRecord } from '../../lib/guards';
import { queryString } from '../../lib/queryString';
import type {
  AccessCapabilities,
  AccessSummary,
  IntakeAction,
  IntakeContext,
  RegisteredDeathPage,
} from '../../model/access';
import { ApiError, type CsrfContext } from '../../model/errors';
import {
  accessCapabilities,
  intakeContextFromAccess,
  parseAccessSummary,
  parseRegisteredDeathPage,
} from '../accessSummary';
import { ACCESS_PATH, INTAKE_API, type JsonObject, requestClientJson, requestJson, safeActionUrl } from '../api';
import { ErrorCode } from '../errorCodes';

/**
 * What the page works with once somebody is signed in. `user` is the same object as `access.user`,
 * and `capabilities` is derived from `access`.
 */
export interface ClientBootstrap {
  user: AccessSummary['user'];
  csrf: CsrfContext;
  access: AccessSummary;
  capabilities: AccessCapabilities;
  links: {
    login: string;
    logout: string;
    coding: string;
    reviewing: string;
    intakeCases: string;
    intakeDrafts: string;
  };
  /** Set on the copy that `trainingBootstrap` makes. */
  scope?: 'training' | undefined;
}

export type BootstrapResult =
  | { authenticated: true; bootstrap: ClientBootstrap }
  | { authenticated: false; loginUrl: string; actionCode?: 'terms_required'; csrf?: CsrfContext };

export interface ProjectFormOptions extends JsonObject {
  web_intake_mode?: 'off' | 'direct' | 'death_register' | 'both' | undefined;
  instrument_version?: string | null | undefined;
  definition_sha256?: string | null | undefined;
  narration_languages?: { code: string; label: string }[] | undefined;
}

interface SubmittedDraft extends JsonObject {
  draft: { draft_id: string; project_id: string; site_id: string };
  can_code_now: boolean;
}

/**
 * Either the interview was stored under a `va_sid`, or it was superseded and has none. Check
 * `superseded` to tell them apart; `kept` and `locked` are required only in a stored reply with
 * status 200.
 */
export type SubmitDraftReply = SubmittedDraft &
  (
    | { va_sid: string; superseded: false; validation_err: unknown[]; kept?: 'incoming' | 'server'; locked?: boolean }
    | { va_sid: null; superseded: true; validation_err: null }
  );

type Body = Promise<JsonObject | undefined>;

const LOGIN = '/vaauth/valogin?next=%2Fapp%2F';
const PASSWORD_CHANGE = '/profile/force-password-change';
/**
 * The undefined entry makes the mode optional, while null is refused.
 */
const INTAKE_MODES: unknown[] = [undefined, 'off', 'direct', 'death_register', 'both'];
const DEATHS_PER_PAGE = '50';

const malformed = (status = 200) => new ApiError(status, 'malformed_response');
const segment = encodeURIComponent;
/**
 * Trailing slashes are dropped and the id is encoded: `/cases/` with `a/b` gives `/cases/a%2Fb`.
 */
const caseLink = (casesLink: string, caseId: string) => `${casesLink.replace(/\/+$/, '')}/${segment(caseId)}`;

const post = (path: string, json: unknown, csrf?: CsrfContext): Body =>
  requestClientJson(path, { method: 'POST', json, csrf });

/** The first request of the page: who is signed in, or where to sign in. */
export async function fetchClientBootstrap({ background }: { background?: boolean } = {}): Promise<BootstrapResult> {
  try {
    const { body, csrf } = await requestJson('', ACCESS_PATH, { background, sessionLookup: true });
    const access = parseAccessSummary(body);
    // Later requests need the token, so a reply without one is an error. The catch below passes it
    // on, as it is neither a 401 nor a 403.
    if (!csrf) throw malformed();
    const links = {
      login: LOGIN,
      logout: '/vaauth/valogout',
      coding: '/coding/',
      reviewing: '/reviewing/',
      intakeCases: `${INTAKE_API}/cases`,
      intakeDrafts: `${INTAKE_API}/drafts`,
    };
    const bootstrap = { user: access.user, csrf, access, capabilities: accessCapabilities(access), links };
    return { authenticated: true, bootstrap };
  } catch (error) {
    // Only two refusals become a result: not being signed in, and terms still to be accepted.
    // Everything else, such as a failed parse or a server error, is thrown on to the caller.
    if (!(error instanceof ApiError)) throw error;
    const { status, code, csrf } = error;
    // Any 401 leads to the login page, whatever its code says.
    if (status === 401 || code === ErrorCode.UNAUTHORIZED) return { authenticated: false, loginUrl: LOGIN };
    if (status !== 403 || code !== ErrorCode.TERMS_REQUIRED) throw error;
    return { authenticated: false, loginUrl: PASSWORD_CHANGE, actionCode: code, ...(csrf && { csrf }) };
  }
}

export const getAccessSummary = async (csrf?: CsrfContext, base = '', token?: string): Promise<AccessSummary> =>
  parseAccessSummary((await requestJson(base, ACCESS_PATH, { csrf, token })).body);

export interface IntakePlaces {
  user: AccessSummary['user'];
  context: IntakeContext[];
  links: { deaths: string; drafts: string; cases: string };
}

/**
 * Without an explicit `scope`, the training flag of `csrf` decides which places are listed. The
 * access summary is requested anew on each call.
 */
export async function getIntakeContext(
  csrf?: CsrfContext,
  action: IntakeAction = 'interview',
  scope: 'normal' | 'training' | 'all' = csrf?.training ? 'training' : 'normal',
): Promise<IntakePlaces> {
  const access = await getAccessSummary(csrf);
  const links = { deaths: `${INTAKE_API}/deaths`, drafts: `${INTAKE_API}/drafts`, cases: `${INTAKE_API}/cases` };
  return { user: access.user, context: intakeContextFromAccess(access, action, scope), links };
}

export async function getRegisteredDeaths(
  csrf?: CsrfContext,
  mine = false,
  cursor?: string | null,
  training = false,
): Promise<RegisteredDeathPage> {
  // A switch that is on is handed over as its text, one that is off as false.
  const parameters = queryString({
    limit: DEATHS_PER_PAGE,
    training: training && '1',
    registered: mine && 'mine',
    cursor,
  });
  return parseRegisteredDeathPage(await requestClientJson(`${INTAKE_API}/deaths${parameters}`, { csrf }));
}

/** The value itself; fields that are not named here pass unchecked. */
export function parseProjectFormOptions(value: unknown): ProjectFormOptions {
  const textOrNone = (field: unknown) => field === undefined || field === null || typeof field === 'string';
  const isLanguage = (entry: unknown) =>
    isRecord(entry) && typeof entry.code === 'string' && typeof entry.label === 'string';
  // `isRecord` has to come first, since the other checks read fields of the value. An empty
  // language list passes, but a single entry without a text `code` and `label` refuses the whole
  // reply.
  const valid =
    isRecord(value) &&
    INTAKE_MODES.includes(value.web_intake_mode) &&
    textOrNone(value.instrument_version) &&
    textOrNone(value.definition_sha256) &&
    (value.narration_languages === undefined ||
      (Array.isArray(value.narration_languages) && value.narration_languages.every(isLanguage)));
  if (!valid) throw malformed();
  return value as ProjectFormOptions;
}

export const getProjectFormOptions = async (projectId: string, csrf?: CsrfContext): Promise<ProjectFormOptions> =>
  parseProjectFormOptions(await requestClientJson(`/api/v1/organization/${segment(projectId)}/form-options`, { csrf }));

export const getInstrumentTranslations = (code: string, locale: string, csrf?: CsrfContext): Body =>
  requestClientJson(`/api/v1/instruments/${segment(code)}/translations/${segment(locale)}`, { csrf });

/**
 * Unlike in `getDrafts`, `training` does not follow `csrf.training` here; the caller has to pass
 * it.
 */
export function getCases(
  casesLink: string,
  csrf?: CsrfContext,
  cursor?: string | null,
  projectId?: string | null,
  training = false,
): Body {
  const parameters = queryString({ training: training && '1', project_id: projectId, cursor });
  return requestClientJson(`${casesLink}${parameters}`, { csrf });
}

export const getCaseDetail = (casesLink: string, caseId: string, csrf?: CsrfContext): Body =>
  requestClientJson(caseLink(casesLink, caseId), { csrf });

export const logContactAttempt = (casesLink: string, caseId: string, body: object, csrf?: CsrfContext): Body =>
  post(`${caseLink(casesLink, caseId)}/attempts`, body, csrf);

export const setCaseVisit = (casesLink: string, caseId: string, body: object, csrf?: CsrfContext): Body =>
  post(`${caseLink(casesLink, caseId)}/visit`, body, csrf);

/**
 * The training flag of `csrf` decides unless the caller gives `training` itself.
 */
export const getDrafts = (draftsLink: string, csrf?: CsrfContext, training = csrf?.training === true): Body =>
  requestClientJson(`${draftsLink}${training ? '?training=1' : ''}`, { csrf });

export const registerDeath = (deathsLink: string, body: object, csrf?: CsrfContext): Body =>
  post(deathsLink, body, csrf);

export const startDraft = (draftsLink: string, body: object, csrf?: CsrfContext): Body => post(draftsLink, body, csrf);

export const getDraft = (draftsLink: string, draftId: string, csrf?: CsrfContext): Body =>
  requestClientJson(`${draftsLink}/${segment(draftId)}`, { csrf });

/**
 * Accepts only the combinations that `SubmitDraftReply` describes, because the caller relies on
 * the answer to know whether the interview was stored. A missing body is read as an empty object
 * and therefore fails as malformed.
 */
function parseSubmitReply(status: number, body: JsonObject | undefined): SubmitDraftReply {
  const { draft, va_sid, superseded, validation_err, kept, locked, can_code_now } = body ?? {};
  const known =
    isRecord(draft) && [draft.draft_id, draft.project_id, draft.site_id].every((id) => typeof id === 'string');
  const stored = typeof va_sid === 'string' && va_sid !== '' && superseded === false && Array.isArray(validation_err);
  // With status 200, a stored reply must also say which version was kept and whether it is locked.
  const keptOne = (kept === 'incoming' || kept === 'server') && typeof locked === 'boolean';
  const replaced = va_sid === null && superseded === true && validation_err === null;
  // For example, `va_sid` "A1" with `superseded` false and an empty `validation_err` is enough
  // with 201, but with 200 it is malformed unless `kept` and `locked` are there too. A superseded
  // reply is valid only with 200.
  const accepted = status === 201 ? stored : status === 200 && ((stored && keptOne) || replaced);
  if (!known || !accepted) throw malformed(status);
  // Coding can start only on a stored interview, so a superseded reply gives false here even if
  // the server sent true. Anything but a literal true also becomes false.
  return { ...body, can_code_now: stored && can_code_now === true } as SubmitDraftReply;
}

/** Sends the finished interview. `updatedAt` is the server draft's time as last read, so that no newer one is lost. */
export async function submitDraft(
  draftsLink: string,
  draftId: string,
  completion: object,
  csrf?: CsrfContext,
  updatedAt?: string,
): Promise<SubmitDraftReply> {
  // The link comes from the caller, so the finished path is checked before the interview and the
  // token are sent to it.
  const path = safeActionUrl(`${draftsLink}/${segment(draftId)}/submit`);
  if (path === undefined) throw new ApiError(400, ErrorCode.INVALID_REQUEST);
  // Without `updatedAt` the field is left out entirely, and the server gets no time to compare
  // with.
  const json = { completion, ...(updatedAt !== undefined && { if_updated_at: updatedAt }) };
  // `requestJson` is used because it also returns the status, which `parseSubmitReply` needs to
  // tell 201 from 200.
  const { status, body } = await requestJson('', path, { method: 'POST', json, csrf });
  return parseSubmitReply(status, body);
}
