// What the store and the server know of a respondent's consent, and what each decision changes in the store. A refusal
// removes the interview's answers, so nothing here guesses: what cannot be read ends the step with its error.
import type { ConsentConfig, ConsentEnvelope } from '../../model/consent';
import type { Answers } from '../../model/draft';
import { recordError } from '../../server/errorLog';
import { startPatience } from '../../server/network';
import { standaloneConsentConfigWithSavedNotice } from '../../standalone/consentNotices';
import { profileOrNone } from '../../standalone/offlineProfile';
import { holdsMoreThanRefusal, isRefused } from '../../store/consent/consentAnswers';
import {
  consentForDraft,
  getConsentConfig,
  inheritedConsentRefused,
  interviewConsentGate,
  saveDraftConsent,
  storedConsent,
} from '../../store/consent/consentStore';
import { saveStandaloneConsent } from '../../store/consent/standaloneConsent';
import { runInTransaction } from '../../store/db/dbTransaction';
import { deleteMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { clearRefusedDraft, stripDraftCovered } from '../../store/drafts/draftLifecycle';
import { getDraftRow } from '../../store/drafts/draftLists';
import { hasGivenAnswers } from '../../store/drafts/prefill';
import { type SendErrorNote, sendRefusal } from '../../store/sendErrors';
import { recoverRefusalDraft } from '../../sync/drafts/draftSync';
import { refreshConsentConfig } from '../../sync/reference/consentConfig';
import { readStoredAnswers, resetEnvelopeToWhoYes } from '../loading/draftRows';
import type { LoadedInterview } from '../loading/loadedInterview';
import { type KnownConsent, rebuiltPrefill, storeResumedPrefill, withPrefill } from '../loading/resumedPrefill';

interface ReadyConsent {
  kind: 'ready';
  /** Questions that stay empty. */
  covered: readonly string[];
  decision: 'granted' | 'refused' | 'none';
  /** The project asks for consent. */
  required: boolean;
  /** With which the decision can be changed. */
  config?: ConsentConfig | undefined;
  /** The project's settings for consent are missing on this phone. */
  unavailable?: boolean | undefined;
}

export type ConsentGateState =
  | { kind: 'checking' }
  /** `hasBegun`: answers were given already, in the browser or on another phone, and a refusal would remove them. */
  | { kind: 'ask'; config: ConsentConfig; hasBegun: boolean }
  /** Standalone work without a notice in the interview's language. */
  | { kind: 'blocked' }
  | ReadyConsent;

/** The server holds a refusal that could not be fetched. */
export class StaleRefusalError extends Error {
  constructor(cause: unknown) {
    super('refusal_refresh_failed', { cause });
    this.name = 'StaleRefusalError';
  }
}

interface ConsentFindings {
  interview: LoadedInterview;
  state: ConsentGateState;
  answers: Answers | undefined;
  /** Sending waits for another consent, since the server knows of a refusal. */
  heldRefusal: boolean;
  /** That refusal has come from the server just now. */
  refusalFetched: boolean;
  /** Why the last attempt to send failed, when it says more than that. */
  note: SendErrorNote | undefined;
}

async function consentConfigOf(userId: string, interview: LoadedInterview): Promise<ConsentConfig | undefined> {
  const { db, projectId, config, standalone } = interview;
  if (!standalone) {
    // The last sync may have missed them, and without them the respondent can't be asked.
    const ask = () => refreshConsentConfig(userId, db, projectId);
    return (await getConsentConfig(db, projectId)) ?? startPatience()(ask).catch(() => undefined);
  }
  const profile = await profileOrNone();
  const names = { organisation: profile?.facility_name };
  return (await standaloneConsentConfigWithSavedNotice(projectId, config.locale, names)) ?? undefined;
}

export async function checkConsent(userId: string, loaded: LoadedInterview, draftId: string): Promise<ConsentFindings> {
  const { db, binding } = loaded;
  let interview = loaded;
  let row = await getDraftRow(db, draftId);
  const refusalFetched = row?.upload_issue === 'refusal_stale';
  if (row && refusalFetched) {
    try {
      await recoverRefusalDraft(userId, db, row);
    } catch (error) {
      throw new StaleRefusalError(error);
    }
    row = await getDraftRow(db, draftId);
    interview = withPrefill(loaded, undefined);
  }
  const answers = await readStoredAnswers(db, draftId);
  const found = await consentForDraft(db, {
    id: draftId,
    death_id: row?.death_id ?? binding.deathId,
    client_death_id: row?.client_death_id ?? binding.clientDeathId,
  });
  const decided = found?.record.envelope.decision;
  const isRefusedHere = isRefused(answers ?? {}, decided);
  if (isRefusedHere) await clearRefusedDraft(db, draftId);
  const note = await sendRefusal(db, draftId);
  const heldRefusal = row?.upload_issue === 'consent_refused';
  const isEmptied = !isRefusedHere && !heldRefusal && isEmpty(answers);
  // Consent given here is followed by answers. If the server's copy has none any more, it was refused elsewhere since.
  const wasRefusedElsewhere = isEmptied && found?.own === true && Boolean(row?.server_draft_id);
  const mustAskAgain =
    wasRefusedElsewhere || (found !== undefined && !found.own && (await inheritedConsentRefused(db, draftId)));

  const config = await consentConfigOf(userId, interview);
  const findings = {
    interview,
    answers,
    heldRefusal,
    refusalFetched,
    note: note?.message || note?.fields || note?.status === 422 ? note : undefined,
  };
  if (interview.standalone && !config && !found) return { ...findings, state: { kind: 'blocked' } };

  const gate = interviewConsentGate(config);
  const required = gate.state !== 'off';
  const panelConfig = gate.state === 'unavailable' ? undefined : config;
  let state: ConsentGateState;
  if (found && !mustAskAgain) {
    const refused = decided === 'refused';
    const covered = refused ? found.record.covered_fields : [];
    state = { kind: 'ready', covered, decision: refused ? 'refused' : 'granted', required, config: panelConfig };
  } else if (gate.state === 'ask') {
    const hasBegun = hasGivenAnswers(interview.definition.instrument, answers ?? {}, interview.prefill);
    state = { kind: 'ask', config: gate.config, hasBegun };
  } else if (gate.state === 'off') {
    state = { kind: 'ready', covered: [], decision: 'none', required, config: panelConfig };
  } else {
    recordError('consent settings unavailable');
    state = { kind: 'ready', covered: gate.covered ?? [], decision: 'none', required, unavailable: true };
  }
  // A refusal that emptied the interview may have been taken back elsewhere, as in its registration.
  if (state.kind === 'ready' && isEmptied) {
    return { ...findings, interview: await startOver(interview, draftId, state), state };
  }
  return { ...findings, state };
}

/** By a refusal, or never begun, as what the browser has only opened. */
const isEmpty = (answers: Answers | undefined) => answers !== undefined && !holdsMoreThanRefusal(answers);

/** With all that is known beforehand, on the first page. */
async function startOver(loaded: LoadedInterview, draftId: string, consent: KnownConsent): Promise<LoadedInterview> {
  const prefill = await rebuiltPrefill(loaded);
  await storeResumedPrefill(loaded.db, loaded, draftId, prefill, consent);
  return withPrefill(loaded, prefill);
}

/** Stores the decision with everything that follows from it. */
export async function recordDecision(
  userId: string,
  loaded: LoadedInterview,
  draftId: string,
  envelope: ConsentEnvelope,
  config: ConsentConfig,
  resumes: boolean,
): Promise<{ interview: LoadedInterview; state: ReadyConsent }> {
  const { db, standalone } = loaded;
  const notice = config.notice_versions.find(
    ({ notice_version_id }) => notice_version_id === envelope.notice_version_id,
  );
  const { bundle_version, bundle_sha256 } = notice ?? {};
  if (standalone && !(notice && bundle_version && bundle_sha256)) throw new Error('standalone_notice_unknown');

  const refused = envelope.decision === 'refused';
  const record = storedConsent(envelope, config, userId);
  await saveDraftConsent(db, draftId, record);
  let interview = loaded;
  if (!refused && (resumes || isEmpty(await readStoredAnswers(db, draftId)))) {
    // Only for a refusal that this phone knows of: one given elsewhere meanwhile stands until it is asked about here.
    if (resumes) await setMeta(db, META.resumeAfterConsent + draftId, true);
    interview = await startOver(loaded, draftId, { decision: 'granted' });
  }
  if (refused) interview = withPrefill(loaded, undefined);
  if (notice && bundle_version && bundle_sha256) {
    await saveStandaloneConsent(db, draftId, { envelope, notice_text: notice.text, bundle_version, bundle_sha256 });
  }
  if (refused) await stripDraftCovered(db, draftId, record.covered_fields);
  const covered = refused ? record.covered_fields : [];
  return { interview, state: { kind: 'ready', covered, decision: envelope.decision, required: true, config } };
}

/** The respondent agrees to the questionnaire's own question after a "no": the interview starts over. */
export async function reopenAfterWhoNo(
  loaded: LoadedInterview,
  draftId: string,
  covered: readonly string[],
): Promise<LoadedInterview> {
  const { db } = loaded;
  await clearRefusedDraft(db, draftId);
  const prefill = await rebuiltPrefill(loaded);
  await runInTransaction(db, async (tx) => {
    if (!(await resetEnvelopeToWhoYes(tx, draftId))) return;
    await deleteMeta(tx, [META.serverRefusedConsent + draftId]);
    await setMeta(tx, META.resumeAfterConsent + draftId, true);
    await storeResumedPrefill(tx, loaded, draftId, prefill, { covered });
  });
  return withPrefill(loaded, prefill);
}
