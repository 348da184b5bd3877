// Unfinished interviews as the server keeps them: fetched, checked in every part the phone relies on, and turned into what
// the phone stores.
import { decodeWhoVaDraft, reduceNationalIdData } from '@corvelle/quellform/surface';
import { authedRequest } from '../../accounts/authedRequest';
import { INSTRUMENT_CODE } from '../../definitions/definitionIdentity';
import { isCount, isLocale, isOffsetTimestamp, isRecord, isSha256, isText, type JsonObject } from '../../lib/guards';
import type { LastChange } from '../../model/access';
import { type Answers, type DraftEnvelope, type InterviewPrefill, readDefinitionPin } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { readLastChange } from '../../server/accessSummary';
import { INTAKE_API } from '../../server/api';
import { holdsMoreThanRefusal } from '../../store/consent/consentAnswers';
import { withoutCovered } from '../../store/consent/consentStore';
import { missingPrefill } from '../../store/drafts/prefill';
import { codingTimeline, workflowTimeline } from '../../store/drafts/workflowTimeline';
import type { DraftDefaults } from '../reference/interviewTargets';

export interface ServerDraftSummary {
  draft_id: string;
  project_id: string;
  site_id: string;
  org_unit_id: string | null;
  death_id: string | null;
  unique_id: string | null;
  /** "draft" while it can be changed. */
  status: string;
  created_at: string;
  updated_at: string;
}

/** Its id is the server's; everything that is not named has been checked where it is used. */
export type ServerEnvelope = JsonObject &
  Pick<
    DraftEnvelope,
    'id' | 'createdAt' | 'updatedAt' | 'formVersion' | 'instrumentId' | 'instrumentVersion' | 'currentSection' | 'data'
  >;

export interface FetchedServerDraft {
  draft: ServerDraftSummary;
  envelope: ServerEnvelope;
  prefill: JsonObject;
  /** Ids of the attachments that the server holds. */
  serverAttachments: string[];
  answersSha256: string | null;
  /** Undefined when the server doesn't tell. */
  lastChange: LastChange | undefined;
  /** No phone has ever saved it. */
  isFromBrowser: boolean;
}

const DRAFT_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

const isDraftId = (value: unknown): value is string => typeof value === 'string' && DRAFT_ID.test(value);
const isFilled = (value: unknown): value is string => isText(value) && value.trim() !== '';
const isTextOrNone = (value: unknown): value is string | null | undefined => (value ?? null) === null || isText(value);

function checked(holds: boolean): asserts holds {
  if (!holds) throw new Error('invalid_server_draft');
}

export function serverSummary(raw: unknown, expectedId?: string): ServerDraftSummary {
  checked(isRecord(raw));
  const { draft_id, project_id, site_id, status, created_at, updated_at, org_unit_id, death_id, unique_id } = raw;
  checked(isTextOrNone(org_unit_id) && isTextOrNone(death_id) && isTextOrNone(unique_id));
  checked(isFilled(project_id) && isFilled(site_id) && isFilled(status));
  checked(isDraftId(draft_id) && (expectedId === undefined || draft_id === expectedId));
  checked(isOffsetTimestamp(created_at) && isOffsetTimestamp(updated_at));
  return {
    draft_id,
    project_id,
    site_id,
    org_unit_id: org_unit_id ?? null,
    death_id: death_id ?? null,
    unique_id: unique_id || null,
    status,
    created_at,
    updated_at,
  };
}

export function serverEnvelope(raw: unknown, serverDraftId: string): ServerEnvelope {
  checked(isRecord(raw) && raw.id === serverDraftId && raw.schemaVersion === 1 && isRecord(raw.data));
  const { createdAt, updatedAt, formVersion, instrumentId, instrumentVersion, currentSection } = raw;
  checked(isOffsetTimestamp(createdAt) && isOffsetTimestamp(updatedAt));
  checked(isFilled(formVersion) && isFilled(instrumentId) && isText(instrumentVersion) && isText(currentSection));
  checked(raw.locale === undefined || isLocale(raw.locale));
  checked(raw.translation_version === undefined || isCount(raw.translation_version));
  readDefinitionPin(raw);
  return {
    ...raw,
    id: serverDraftId,
    createdAt,
    updatedAt,
    formVersion,
    instrumentId,
    instrumentVersion,
    currentSection,
    data: raw.data as Answers,
    ...(raw.codingTimelineV1 !== undefined && { codingTimelineV1: codingTimeline(raw.codingTimelineV1) }),
  };
}

/** What a stored envelope says besides the form's own draft, as far as it is sound. */
export function envelopeExtras(stored: JsonObject): Partial<DraftEnvelope> {
  const { completedAt, deviceClockAt, locale, translation_version, workflowTimelineV1, codingTimelineV1 } = stored;
  const { definitionSha256, definitionExtensions } = stored;
  return {
    ...(isOffsetTimestamp(completedAt) && { completedAt }),
    ...(isOffsetTimestamp(deviceClockAt) && { deviceClockAt }),
    ...(isText(locale) && { locale }),
    ...(isCount(translation_version) && { translation_version }),
    ...(workflowTimelineV1 !== undefined && { workflowTimelineV1: workflowTimeline(workflowTimelineV1) }),
    ...(codingTimelineV1 !== undefined && { codingTimelineV1: codingTimeline(codingTimelineV1) }),
    // Checked by whoever read the envelope.
    ...(isText(definitionSha256) && { definitionSha256 }),
    ...(Array.isArray(definitionExtensions) && { definitionExtensions: definitionExtensions as string[] }),
  };
}

/** What the phone knows better than the server about the draft that it is to store. */
export interface LocalSide {
  id: string;
  defaults: Partial<DraftDefaults>;
  prefill: InterviewPrefill | JsonObject | null | undefined;
  startedAt?: string | undefined;
  createdAt?: string | undefined;
  /** Questions that a refused consent keeps closed. */
  covered?: readonly string[] | undefined;
}

/** The server's envelope as the phone stores it, under the phone's own id. */
export function normalizedEnvelope(
  server: ServerEnvelope,
  summary: ServerDraftSummary,
  { id, defaults, prefill, startedAt, createdAt, covered = [] }: LocalSide,
): DraftEnvelope {
  const mismatch = () => new Error('server_draft_instrument_mismatch');
  // The questionnaire has two names; one that a country has named itself is told by its hash.
  const names = [defaults.instrumentId, INSTRUMENT_CODE, 'va_who_2022'];
  const isOurs = names.includes(server.instrumentId) || server.definitionSha256 !== undefined;
  if (!isDraftId(id) || !isOurs) throw mismatch();
  if (!defaults.instrumentVersion || !defaults.currentSection) throw new Error('draft_defaults_required');
  if (!isFilled(server.instrumentVersion)) throw mismatch();
  // One without answers takes its prefill when it is opened, with all else that is known by then.
  const known = holdsMoreThanRefusal(server.data) ? missingPrefill(prefill, server.data) : {};
  const draft = decodeWhoVaDraft({
    ...server,
    id,
    currentSection: server.currentSection || defaults.currentSection,
    createdAt: createdAt ?? server.createdAt,
    updatedAt: summary.updated_at,
    data: withoutCovered({ ...known, ...server.data }, covered),
  });
  return { ...draft, ...(isOffsetTimestamp(startedAt) && { startedAt }), ...envelopeExtras(server) };
}

/** The server's answers as far as the phone may keep them, and without any that it adds itself. */
export const answersHeld = ({ data }: ServerEnvelope, covered: readonly string[] = []): Answers =>
  withoutCovered(reduceNationalIdData(data), covered);

interface ServerDraftReply {
  draft: ServerDraftSummary;
  /** With everything else, unchecked. */
  body: JsonObject;
}

/** Also one that was finished or given up. */
export async function fetchDraftReply(
  accountId: string,
  serverDraftId: string,
  projectId: string,
): Promise<ServerDraftReply> {
  checked(isDraftId(serverDraftId));
  const path = `${INTAKE_API}/drafts/${encodeURIComponent(serverDraftId)}`;
  const { body } = await authedRequest(accountId, path, { projectId });
  checked(isRecord(body));
  return { draft: serverSummary(body.draft, serverDraftId), body };
}

const timeOf = (value: unknown) => Date.parse(String(value));

/** Which version of the answers the server has, and who made it. */
export const versionIn = ({ answers_sha256: hash, last_change, draft, envelope }: JsonObject) => ({
  answersSha256: isSha256(hash) ? hash.toLowerCase() : null,
  lastChange: readLastChange(last_change),
  // A phone sends when the interview started there; the browser leaves the time at which the server began it.
  isFromBrowser:
    isRecord(draft) &&
    isRecord(envelope) &&
    !isText(envelope.startedAt) &&
    timeOf(envelope.createdAt) === timeOf(draft.created_at),
});

export function editableDraft({ draft, body }: ServerDraftReply): FetchedServerDraft {
  if (draft.status !== 'draft') throw new Error('server_draft_not_editable');
  const envelope = serverEnvelope(body.envelope, draft.draft_id);
  const prefill = body.prefill ?? {};
  checked(isRecord(prefill));
  const held = Array.isArray(body.server_attachments) ? body.server_attachments : [];
  return { draft, envelope, prefill, serverAttachments: held.filter(isText), ...versionIn(body) };
}

export const fetchServerDraft = async (accountId: string, serverDraftId: string, projectId: string) =>
  editableDraft(await fetchDraftReply(accountId, serverDraftId, projectId));

/** The server's draft that holds a refusal; it is fetched when the interview is opened. */
export async function keepServerDraftId(db: StoreHandle, draftId: string, serverDraftId: unknown): Promise<void> {
  if (!isDraftId(serverDraftId)) return;
  await db.runAsync('UPDATE drafts SET server_draft_id = ? WHERE id = ? AND server_draft_id IS NULL', [
    serverDraftId,
    draftId,
  ]);
}
