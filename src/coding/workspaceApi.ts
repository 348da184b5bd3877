// The operations of the coding workspace. This module knows paths, bodies and which contract checks which reply; the
// transport knows how to reach the server.
import type { JsonRecord } from '../lib/check';
import { isRecord, isText } from '../lib/guards';
import { ApiError, isMissing } from '../model/errors';
import { parseAllocation, parseCodingSave, parseCodingWrite, parseOptionalAllocation } from './contracts/allocation';
import { parseCategory } from './contracts/category';
import { parseCertificate } from './contracts/certificate';
import { checks, filledString, parseCodingStats, parseJsonValue, WorkspaceContractError } from './contracts/checks';
import { parseDorisCodeInfo, parseDorisProcess, parseDorisTerms } from './contracts/doris';
import { parseIcdSearch } from './contracts/icdSearch';
import { parseNote } from './contracts/note';
import {
  parseCoderHistory,
  parseCoderProjects,
  parseCoderQueue,
  parseReviewerHistory,
  parseReviewerProjects,
  parseReviewerQueue,
  parseReviewerStats,
} from './contracts/queue';
import { parseSmartvaRun, parseSmartvaStatus } from './contracts/smartva';
import { parseVaDefinition, parseVaDefinitionList } from './contracts/vaDefinitions';
import { parseWorkflowEvents } from './contracts/workflowEvents';
import { type IcdClassification, parseWorkspace, type WorkspaceMode } from './contracts/workspace';

export interface TransportOptions {
  /** GET when absent. */
  method?: string | undefined;
  /**
   * The body before it is turned into text; `post` leaves this member out when an operation has no
   * body.
   */
  json?: unknown;
  /** A successful reply may be a list. */
  allowList?: boolean | undefined;
}

/** Sends a request to a path that begins with "/api/v1" and resolves to the reply's JSON body. */
export type WorkspaceTransport = (path: string, options?: TransportOptions) => Promise<unknown>;

export interface WorkspaceApiOptions {
  /**
   * Adds `training=1` to the paths that go through `scoped`. Without it `queue` has no effect.
   */
  training?: boolean | undefined;
  /** The training queue. */
  queue?: string | undefined;
}

export interface PagingOptions {
  /**
   * An empty string counts as no project.
   */
  projectId?: string | undefined;
  /**
   * A whole number from 1 to 200, or 50 when absent.
   */
  limit?: number | undefined;
  /**
   * A whole number from 0 to 1,000,000, or 0 when absent.
   */
  offset?: number | undefined;
}

/** Screens tag their results with this object: build it once per account, not per render. */
export type WorkspaceApi = ReturnType<typeof createWorkspaceApi>;

/** What an open case needs of a `WorkspaceApi`. Coding on the phone implements it without a server. */
export type CaseApi = Pick<
  WorkspaceApi,
  | 'getWorkspace'
  | 'getCategory'
  | 'searchIcd'
  | 'saveInitial'
  | 'saveFinal'
  | 'saveNotCodeable'
  | 'runSmartva'
  | 'getSmartvaStatus'
  | 'saveNarrativeQuality'
  | 'saveSocialAutopsy'
  | 'getNote'
  | 'saveNote'
  | 'searchDorisTerms'
  | 'getDorisCodeInfo'
  | 'getVaDefinitionForIcd'
  | 'checkDorisSelection'
  | 'processDoris'
  | 'getWorkflowEvents'
> &
  Partial<Pick<WorkspaceApi, 'listVaDefinitions' | 'getCertificate'>>;

const PAGE_SIZE = 50;
const MAX_PAGE_SIZE = 200;
const MAX_OFFSET = 1_000_000;
const MAX_TERMS = 20;

/**
 * Makes one path segment of a required value. Encoding keeps a slash inside the segment, so "a/b
 * c" becomes "a%2Fb%20c", and an empty value is refused because it would change the shape of the
 * path.
 */
const id = (value: string) => encodeURIComponent(filledString(value, 'request.id'));

/**
 * Hands the value back, so that the check can stand inside a parameter list. Both bounds are
 * allowed; fractions, NaN and infinities fail at Number.isInteger.
 */
const between = (value: number, least: number, most: number, field: string): number =>
  Number.isInteger(value) && value >= least && value <= most ? value : checks.fail(field);

// React Native's URLSearchParams encodes differently from the standard's.
const formEncoded = (value: string | number) =>
  encodeURIComponent(value)
    .replace(/[!~'()]/g, (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`)
    .replace(/%20/g, '+');

/** With its "?", or empty; parameters without a value are left out. */
function query(parameters: Record<string, string | number | undefined>): string {
  // Only undefined drops a parameter. Zero and the empty string stay, so `offset=0` is sent, and
  // callers that want an empty value left out turn it into undefined first.
  const pairs = Object.entries(parameters).flatMap(([name, value]) =>
    value === undefined ? [] : [`${name}=${formEncoded(value)}`],
  );
  return pairs.length > 0 ? `?${pairs.join('&')}` : '';
}

/** Turns the DORIS service's error envelope into an `ApiError` with its code and message. */
export function normalizeDorisError(error: unknown): never {
  // Without an error record in the payload there is nothing to translate, so a network failure or
  // a plain ApiError goes on unchanged.
  if (!(error instanceof ApiError) || !isRecord(error.payload) || !isRecord(error.payload.error)) throw error;
  const { code, message } = error.payload.error;
  // An envelope of another version, or without a text for code and message, is reported as a
  // broken contract and not half read.
  if (error.payload.schema_version !== 1 || !isText(code) || !isText(message)) {
    throw new WorkspaceContractError('doris.error');
  }
  // The constructor is given the code but not the message, so the message is assigned afterwards.
  // Status, redirect, csrf and payload are carried over for callers that act on them.
  throw Object.assign(new ApiError(error.status, code, error.redirectUrl, error.csrf, error.payload), { message });
}

/**
 * The operations share the transport and the training scope, and nothing here changes after
 * creation. An operation checks and encodes its arguments, sends one request and gives the reply
 * to a parser, so its caller gets checked data or a rejection.
 */
export function createWorkspaceApi(transport: WorkspaceTransport, { training, queue }: WorkspaceApiOptions = {}) {
  const request = (path: string, options?: TransportOptions) => transport(`/api/v1${path}`, options);
  // Tests for the presence of a body, not for its content: an empty object is truthy and is still
  // sent, as `allocateCoding()` without arguments does.
  const post = (path: string, json?: object) => request(path, { method: 'POST', ...(json && { json }) });
  // Must come after the path's own query has been added, since it looks for a "?" to choose the
  // joining sign: "/coding/stats?project_id=p" goes on with "&training=1", "/coding/stats" with
  // "?training=1".
  const scoped = (path: string) =>
    training ? `${path}${path.includes('?') ? '&' : '?'}training=1${queue ? `&queue=${queue}` : ''}` : path;
  const projectQuery = (projectId: string | undefined) => query({ project_id: projectId || undefined });

  // Makes a paged operation out of a path and a parser. The parser also receives the limit and
  // offset that were asked for, so that the reply can be held against them.
  const listing =
    <Page>(path: string, parse: (reply: unknown, limit: number, offset: number) => Page) =>
    async ({ projectId, limit = PAGE_SIZE, offset = 0 }: PagingOptions = {}): Promise<Page> => {
      // The bounds are checked while the query is being built, so a bad page rejects before any
      // request. The defaults give "?limit=50&offset=0".
      const paging = query({
        project_id: projectId || undefined,
        limit: between(limit, 1, MAX_PAGE_SIZE, 'request.limit'),
        offset: between(offset, 0, MAX_OFFSET, 'request.offset'),
      });
      return parse(await request(scoped(path + paging)), limit, offset);
    };

  // The mode chooses the path: "finalize" goes to "/reviewing/finalize/" when reviewing and to
  // "/coding/finalize/" in every other mode.
  const assessmentSave =
    (step: string) =>
    async (vaSid: string, body: object, mode: WorkspaceMode = 'coding') =>
      parseCodingWrite(await post(`/${mode === 'reviewing' ? 'reviewing' : 'coding'}/${step}/${id(vaSid)}`, body));

  // Here the mode travels in the body as `va_actiontype`, while the path stays the same for coders
  // and reviewers.
  const qualitySave =
    (panel: string, field: string) =>
    async (vaSid: string, fields: object, mode: WorkspaceMode = 'coding') => {
      const va_actiontype = mode === 'reviewing' ? 'varesumereviewing' : 'varesumecoding';
      // The action type comes after the spread, so a member of that name in `fields` cannot
      // replace it.
      const reply = await post(`/va/${id(vaSid)}/${panel}`, { ...fields, va_actiontype });
      // The reply only has to be a JSON record. Its members are not checked further, and `field`
      // names the panel in the error.
      return checks.record(parseJsonValue(reply, field), field) as JsonRecord;
    };

  // The catch covers the request alone; what a parser finds wrong with a reply arises later, in
  // the callers, and is not translated. `id` may throw before there is a promise, which the async
  // callers turn into a rejection.
  const doris = (operation: string, vaSid: string, body: object) =>
    post(`/doris-clinical/${operation}/${id(vaSid)}`, { schema_version: 1, ...body }).catch(normalizeDorisError);

  return {
    // The mode goes to the server and to the parser as well, so the reply is read for the mode
    // that was asked for.
    getWorkspace: async (vaSid: string, mode: WorkspaceMode) =>
      parseWorkspace(await request(`/va/${id(vaSid)}/workspace?mode=${encodeURIComponent(mode)}`), mode),
    // The category code passes through `id` too, so an empty code also fails as "request.id".
    getCategory: async (vaSid: string, code: string, mode: WorkspaceMode) =>
      parseCategory(await request(`/va/${id(vaSid)}/categories/${id(code)}?mode=${encodeURIComponent(mode)}`), mode),

    getCodingStats: async (projectId?: string) =>
      parseCodingStats(await request(scoped(`/coding/stats${projectQuery(projectId)}`))),
    getCodingAvailable: listing('/coding/available', parseCoderQueue),
    getCodingHistory: listing('/coding/history', parseCoderHistory),
    getCodingProjects: async () => parseCoderProjects(await request(scoped('/coding/projects'))),
    // Read by the optional parser, unlike the replies to the calls that make an allocation.
    getCodingAllocation: async () => parseOptionalAllocation(await request(scoped('/coding/allocation'))),
    getReviewerProjects: async () => parseReviewerProjects(await request(scoped('/reviewing/projects'))),
    getReviewerStats: async (projectId?: string) =>
      parseReviewerStats(await request(scoped(`/reviewing/stats${projectQuery(projectId)}`))),
    getReviewerAvailable: listing('/reviewing/available', parseReviewerQueue),
    getReviewerHistory: listing('/reviewing/history', parseReviewerHistory),
    getReviewerAllocation: async () => parseOptionalAllocation(await request(scoped('/reviewing/allocation'))),

    /** Without a case id the server picks any case; an empty id is refused, so that it can't pass for none. */
    async allocateCoding(vaSid?: string, projectId?: string) {
      // The two arguments treat an empty string differently: an empty case id fails, an empty
      // project id is left out. With neither of them the body is an empty object.
      const body = {
        ...(vaSid !== undefined && { sid: filledString(vaSid, 'request.vaSid') }),
        ...(projectId && { project_id: projectId }),
      };
      return parseAllocation(await post(scoped('/coding/allocation'), body));
    },
    codeOwnSubmission: async (vaSid: string) =>
      parseAllocation(await post(`/coding/submissions/${id(vaSid)}/code-now`)),
    recode: async (vaSid: string) => parseAllocation(await post(`/coding/recode/${id(vaSid)}`)),
    // Sends neither a case id nor a body, so it is for the server to tell which allocation ends.
    releaseCoding: async () => parseCodingSave(await post('/coding/allocation/release')),
    allocateReviewer: async (vaSid: string) =>
      parseAllocation(await post(scoped(`/reviewing/allocation/${id(vaSid)}`))),
    releaseReviewer: async () => parseCodingSave(await post('/reviewing/allocation/release')),

    async searchIcd(
      vaSid: string,
      classification: IcdClassification,
      q: string,
      { searchId }: { searchId?: string | undefined } = {},
    ) {
      // The ICD-10 path has its edition built in; ICD-11 has none in its path.
      const path = `${classification === 'icd10' ? '/icd10/2019-2' : '/icd11'}/coding-search/${id(vaSid)}`;
      // An empty `q` is still sent, whereas an empty `searchId` becomes undefined and is left out.
      const search = query({ q, explain: 1, search_id: searchId || undefined });
      // The only operation here that tells the transport to accept a list as the reply.
      return parseIcdSearch(await request(path + search, { allowList: true }));
    },
    saveInitial: assessmentSave('initial'),
    saveFinal: assessmentSave('finalize'),
    saveNotCodeable: async (vaSid: string, body: object) =>
      parseCodingSave(await post(`/coding/not-codeable/${id(vaSid)}`, body)),

    // A POST asks for a run, and a GET on the same path reads its status. `regenerate` is sent
    // even when it is false.
    runSmartva: async (vaSid: string, regenerate = false) =>
      parseSmartvaRun(await post(`/coding/submissions/${id(vaSid)}/smartva`, { regenerate })),
    getSmartvaStatus: async (vaSid: string) =>
      parseSmartvaStatus(await request(`/coding/submissions/${id(vaSid)}/smartva`)),

    saveNarrativeQuality: qualitySave('narrative-qa', 'narrative_qa.save'),
    saveSocialAutopsy: qualitySave('social-autopsy', 'social_autopsy.save'),
    getNote: async (vaSid: string, mode: WorkspaceMode) =>
      parseNote(await request(`/va/${id(vaSid)}/note?mode=${mode}`)),
    // Goes through `request`, because `post` fixes the method.
    saveNote: async (vaSid: string, mode: WorkspaceMode, content: string) =>
      parseNote(await request(`/va/${id(vaSid)}/note?mode=${mode}`, { method: 'PUT', json: { content } })),

    // Inside this method the parameter `query` hides the helper of that name; the search text
    // travels in the body, so the helper is not needed.
    async searchDorisTerms(
      vaSid: string,
      query: string,
      options: { limit?: number | undefined; subtreeUris?: readonly string[] | undefined } = {},
    ) {
      const { limit = MAX_TERMS, subtreeUris } = options;
      // Called only for its failure: a limit outside 1 to 20 rejects before anything is sent.
      between(limit, 1, MAX_TERMS, 'request.doris.limit');
      // An empty list of subtrees is truthy and is sent as an empty list; only an absent one
      // leaves the member out.
      return parseDorisTerms(
        await doris('terms', vaSid, { query, limit, ...(subtreeUris && { subtree_uris: subtreeUris }) }),
      );
    },
    getDorisCodeInfo: async (vaSid: string, code: string) =>
      parseDorisCodeInfo(await doris('codeinfo', vaSid, { code })),
    /** Null when the code belongs to no VA cause. */
    async getVaDefinitionForIcd(code: string, classification: IcdClassification = 'icd11') {
      try {
        // A combined ICD-11 code holds an "&", which must not start a new parameter: "1A00&XN" is
        // sent as "1A00%26XN".
        const path = `/va-definitions/for-icd?classification=${classification}&code=${encodeURIComponent(code)}`;
        return parseVaDefinition(await request(path));
      } catch (error) {
        // Only the missing answer becomes null. A server error or a broken reply is rethrown, so
        // that an outage is not taken for a code without a VA cause.
        if (isMissing(error)) return null;
        throw error;
      }
    },
    listVaDefinitions: async () => parseVaDefinitionList(await request('/va-definitions')),
    checkDorisSelection: async (vaSid: string, code: string, uri: string) =>
      parseDorisCodeInfo(await doris('selection-check', vaSid, { code, uri })),
    // The role is "coder" or "reviewer" here, not one of the workspace modes that other operations
    // take.
    processDoris: async (vaSid: string, role: 'coder' | 'reviewer', clientRevision: number, certificate: object) =>
      parseDorisProcess(await doris('process', vaSid, { role, client_revision: clientRevision, certificate })),

    getCertificate: async (vaSid: string) => parseCertificate(await request(`/va/${id(vaSid)}/certificate`)),
    async getWorkflowEvents(
      vaSid: string,
      { limit = PAGE_SIZE, cursor }: { limit?: number | undefined; cursor?: string | undefined } = {},
    ) {
      const path = `/workflow/events/${id(vaSid)}`;
      // An absent cursor leaves the parameter out, but an empty one is refused and not sent as
      // "cursor=".
      const paging = query({
        limit: between(limit, 1, MAX_PAGE_SIZE, 'request.limit'),
        cursor: cursor === undefined ? undefined : filledString(cursor, 'request.cursor'),
      });
      // The case id and the limit go along, so that the parser can hold the events against what
      // was asked for.
      return parseWorkflowEvents(await request(path + paging), vaSid, limit);
    },
  };
}
