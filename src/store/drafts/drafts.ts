// Where the questionnaire form keeps an interview on the phone. A save never overwrites what somebody else wrote since
// it was read, and a refusal of consent can neither be answered away nor slip in between reading and writing.
import { reduceNationalIdData } from '@corvelle/quellform/surface';
import { localDateTimeWithOffset } from '../../lib/deviceTime';
import { isCount, isLocale, isOffsetTimestamp } from '../../lib/guards';
import {
  type Answers,
  type DefinitionPin,
  type DraftBinding,
  type DraftEnvelope,
  ONLY_TURNED,
  readDefinitionPin,
  withDefinitionPin,
} from '../../model/draft';
import { isOnlyRead } from '../../model/revisionVersions';
import type { SqlValue, StoreHandle } from '../../model/storeHandle';
import { CONSENT_QUESTION, isRefused, refusalAnswers } from '../consent/consentAnswers';
import { runInTransaction } from '../db/dbTransaction';
import { metaMember } from '../db/meta';
import { META } from '../db/metaKeys';
import { createProjectStoreGuard } from '../db/projectStoreGuard';
import { deleteRemovedAttachments } from '../media/attachmentStore';
import { clearRefusedDraft, deleteDraft, RELEASE_SOLVED_ISSUE } from './draftLifecycle';

export { localDateTimeWithOffset };

export interface DraftStoreOptions {
  projectId: string;
  siteId: string;
  orgUnitId?: string | null | undefined;
  binding?: DraftBinding | undefined;
  locale?: string | null | undefined;
  translationVersion?: number | null | undefined;
  definitionPin?: DefinitionPin | null | undefined;
}

export interface DraftStore {
  save(draft: DraftEnvelope): Promise<void>;
  load(id: string): Promise<DraftEnvelope | undefined>;
  remove(id: string): Promise<void>;
}

interface StoredDraft {
  project_id: string | null;
  envelope: string;
  updated_at: string;
  death_id: string | null;
  client_death_id: string | null;
  completed: number;
}

/** The case that an interview belongs to may be known only by its registration, which has reached the server meanwhile. */
const CASE_KEY = `COALESCE(?, '${META.caseConsent}' || ${metaMember('death_id')})`;
/** The consent decision in force: the interview's own, else its registration's, else its case's. */
const DECISION = `(SELECT json_extract(value, '$.envelope.decision') FROM meta WHERE key IN (?, ?, ${CASE_KEY})
  ORDER BY CASE key WHEN ? THEN 0 WHEN ? THEN 1 ELSE 2 END LIMIT 1)`;
const SERVER_REFUSED = `EXISTS (SELECT 1 FROM meta WHERE key = ? AND value = 'true')`;

function consentKeys(draftId: string, clientDeathId: string | null, deathId: string | null): SqlValue[] {
  const own = META.draftConsent + draftId;
  const registration = META.registrationConsent + (clientDeathId ?? '');
  const ofCase = deathId && META.caseConsent + deathId;
  const registered = META.registeredCase + (clientDeathId ?? '');
  return [own, registration, ofCase, registered, own, registration, META.serverRefusedConsent + draftId];
}

const readStored = (db: StoreHandle, id: string) =>
  db.getFirstAsync<StoredDraft>(
    'SELECT project_id, envelope, updated_at, death_id, client_death_id, completed FROM drafts WHERE id = ?',
    [id],
  );

const samePin = (a: DefinitionPin, b: DefinitionPin) =>
  a.instrumentVersion === b.instrumentVersion &&
  a.definitionSha256 === b.definitionSha256 &&
  a.definitionExtensions.join() === b.definitionExtensions.join();

/** The envelope to store: the form's draft with what only the phone knows, taken over from the stored one. */
export function envelopeWithDeviceTimes(
  draft: DraftEnvelope,
  storedText: string | undefined,
  startedAt: string,
  options: Pick<DraftStoreOptions, 'locale' | 'translationVersion' | 'definitionPin'>,
): DraftEnvelope {
  const stored: Partial<DraftEnvelope> = storedText === undefined ? {} : JSON.parse(storedText);
  const storedPin = readDefinitionPin(stored);
  const givenPin = readDefinitionPin(options.definitionPin);
  if (
    (typeof stored.instrumentVersion === 'string' && stored.instrumentVersion !== draft.instrumentVersion) ||
    (givenPin && givenPin.instrumentVersion !== draft.instrumentVersion) ||
    (givenPin && storedPin && !samePin(givenPin, storedPin))
  ) {
    throw new Error('instrument_incompatible');
  }
  const locale = [options.locale, stored.locale].find(isLocale);
  const translationVersion = [options.translationVersion, stored.translation_version].find(isCount);
  const envelope: DraftEnvelope = {
    ...draft,
    startedAt: isOffsetTimestamp(stored.startedAt) ? stored.startedAt : startedAt,
    ...(isOffsetTimestamp(stored.completedAt) && { completedAt: stored.completedAt }),
    ...(locale !== undefined && { locale }),
    ...(translationVersion !== undefined && { translation_version: translationVersion }),
    ...(Array.isArray(stored.workflowTimelineV1) && { workflowTimelineV1: stored.workflowTimelineV1 }),
    ...(Array.isArray(stored.reopenedAtV1) && { reopenedAtV1: stored.reopenedAtV1 }),
  };
  return withDefinitionPin(envelope, storedPin ?? givenPin);
}

const withoutTimeline = (text: string) => {
  const { workflowTimelineV1: _, ...envelope } = JSON.parse(text) as DraftEnvelope;
  return JSON.stringify(envelope);
};

/** A save may pass over a writer that only added a milestone or completed the interview: its answers are the same. */
async function answersUntouched(db: StoreHandle, id: string, before: StoredDraft): Promise<boolean> {
  const now = await readStored(db, id);
  if (now?.updated_at !== before.updated_at) return false;
  const completedMeanwhile = before.completed === 0 && now.completed === 1;
  const changed = now.envelope !== before.envelope;
  return completedMeanwhile || (changed && withoutTimeline(now.envelope) === withoutTimeline(before.envelope));
}

/** A draft as consent allows it to be stored, and the keys of that consent. */
interface AllowedDraft {
  draft: DraftEnvelope;
  refused: boolean;
  consent: SqlValue[];
}

/** After a refusal only what a refusal keeps. */
async function underConsent(
  db: StoreHandle,
  draft: DraftEnvelope,
  stored: StoredDraft | null,
  binding: DraftBinding,
): Promise<AllowedDraft> {
  const consent = consentKeys(
    draft.id,
    stored?.client_death_id ?? binding.clientDeathId ?? null,
    stored?.death_id ?? binding.deathId ?? null,
  );
  const known = await db.getFirstAsync<{ decision: string | null; server_refused: number }>(
    `SELECT ${DECISION} AS decision, ${SERVER_REFUSED} AS server_refused`,
    consent,
  );
  const storedAnswers: Answers = (stored && (JSON.parse(stored.envelope) as DraftEnvelope).data) || {};
  const refusedBefore = storedAnswers[CONSENT_QUESTION] === 'no';
  const refused = refusedBefore || known?.server_refused === 1 || isRefused(draft.data, known?.decision);
  if (!refused) return { draft, refused, consent };
  const data = refusalAnswers(refusedBefore ? { ...draft.data, [CONSENT_QUESTION]: 'no' } : draft.data);
  return { draft: { ...draft, data }, refused, consent };
}

/** Consent may be refused while a save is under way, so the statement that writes asks again. */
const stillAllowed = ({ refused, consent }: AllowedDraft): [sql: string, params: SqlValue[]] =>
  refused ? ['1', []] : [`COALESCE(${DECISION}, '') <> 'refused' AND NOT ${SERVER_REFUSED}`, consent];

/** False when the stored draft is no longer what was read. */
async function overwrite(db: StoreHandle, allowed: AllowedDraft, stored: StoredDraft): Promise<boolean> {
  const { draft } = allowed;
  const [condition, consent] = stillAllowed(allowed);
  const before = (JSON.parse(stored.envelope) as DraftEnvelope).data ?? {};
  const { changes } = await db.runAsync(
    `UPDATE drafts SET envelope = ?, updated_at = ?, ${RELEASE_SOLVED_ISSUE},
      draft_sync_dirty = CASE draft_sync_dirty WHEN 1 THEN 1 ELSE ? END
    WHERE id = ? AND envelope = ? AND updated_at = ? AND ${condition}`,
    [
      JSON.stringify(draft),
      draft.updatedAt,
      isOnlyRead(before, draft.data) ? ONLY_TURNED : 1,
      draft.id,
      stored.envelope,
      stored.updated_at,
      ...consent,
    ],
  );
  return changes > 0;
}

/** False when there is a draft of this id meanwhile. */
async function insert(
  db: StoreHandle,
  allowed: AllowedDraft,
  { projectId, siteId, orgUnitId }: DraftStoreOptions,
  { deathId, uniqueId, clientDeathId, prefill }: DraftBinding,
): Promise<boolean> {
  const { draft, refused } = allowed;
  const [condition, consent] = stillAllowed(allowed);
  const registered = META.registeredCase + (clientDeathId ?? '');
  const { changes } = await db.runAsync(
    `INSERT INTO drafts (id, project_id, site_id, org_unit_id, updated_at, envelope, death_id, unique_id,
      client_death_id, prefill)
    SELECT ?, ?, ?, ?, ?, ?, COALESCE(?, ${metaMember('death_id')}), COALESCE(?, ${metaMember('unique_id')}), ?, ?
    WHERE ${condition} ON CONFLICT (id) DO NOTHING`,
    [
      draft.id,
      projectId,
      siteId,
      orgUnitId ?? null,
      draft.updatedAt,
      JSON.stringify(draft),
      deathId ?? null,
      registered,
      uniqueId ?? null,
      registered,
      clientDeathId ?? null,
      refused || prefill === undefined ? null : JSON.stringify(prefill),
      ...consent,
    ],
  );
  return changes > 0;
}

/** One store for one database and one project; it lasts until the project's data is purged. */
export function createDraftStore(db: StoreHandle, options: DraftStoreOptions): DraftStore {
  const { projectId, binding = { projectId } } = options;
  if (binding.projectId !== projectId) throw new Error('project_mismatch');
  const startedAt = localDateTimeWithOffset();
  const guard = createProjectStoreGuard(db, projectId);

  /** Writes the draft over what it has just read, or tells whether reading again may help. */
  async function attempt(draft: DraftEnvelope): Promise<'written' | 'again' | 'conflict'> {
    guard.assertCurrent();
    const stored = await readStored(db, draft.id);
    guard.assertCurrent();
    if (stored && stored.project_id !== projectId) throw new Error('project_mismatch');

    const allowed = await underConsent(db, draft, stored, binding);
    const write = { ...allowed, draft: envelopeWithDeviceTimes(allowed.draft, stored?.envelope, startedAt, options) };
    guard.assertCurrent();
    const written = stored ? await overwrite(db, write, stored) : await insert(db, write, options, binding);
    guard.assertCurrent();
    if (!written) return stored && (await answersUntouched(db, draft.id, stored)) ? 'again' : 'conflict';
    if (allowed.refused) await clearRefusedDraft(db, draft.id);
    return 'written';
  }

  return {
    save: (draft) =>
      guard.runWrite(async () => {
        const masked = { ...draft, data: reduceNationalIdData(draft.data) };
        let outcome = await attempt(masked);
        if (outcome === 'again') outcome = await attempt(masked);
        if (outcome !== 'written') throw new Error('draft_conflict');
        // The interview is stored all the same; its completion clears away what stayed.
        await deleteRemovedAttachments(db, draft.id, masked.data).catch(() => {});
      }),

    async load(id) {
      guard.assertCurrent();
      const stored = await readStored(db, id);
      guard.assertCurrent();
      return stored ? (JSON.parse(stored.envelope) as DraftEnvelope) : undefined;
    },

    remove: (id) =>
      guard.runWrite(async () => {
        guard.assertCurrent();
        await runInTransaction(db, (tx) => deleteDraft(tx, id));
        guard.assertCurrent();
      }),
  };
}
