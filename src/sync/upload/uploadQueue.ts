// Sends everything that waits on the phone, in a fixed order: registered deaths, then contacts and planned visits, then
// interviews, because each may hang on the one before. A refused item stays with its reason, and the next one follows.
import { authedRequest } from '../../accounts/authedRequest';
import type { CaseAction, RegistrationRecord } from '../../model/cases';
import type { ConsentEnvelope } from '../../model/consent';
import { ApiError, isMissing } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { INTAKE_API, type JsonObject } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import {
  deleteOvertakenVisits,
  deleteSentAction,
  getAction,
  listActions,
  listActionsOfCase,
  setActionDate,
  setActionState,
} from '../../store/cases/caseActions';
import { isCaseDetail, registeredWithoutCase } from '../../store/cases/cases';
import { identifierFieldErrors } from '../../store/cases/identifiers';
import {
  acknowledgeRegistration,
  getRegistration,
  listRegistrations,
  setRegistrationRefusal,
  setRegistrationState,
  settleRegistration,
} from '../../store/cases/registrations';
import { refusalAnswers } from '../../store/consent/consentAnswers';
import { getRegistrationConsent } from '../../store/consent/consentStore';
import { runInTransaction } from '../../store/db/dbTransaction';
import { deleteMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { acquireItemUpload } from '../../store/drafts/localCodingLeases';
import { clearSendError, noteSendError, sendRefusals } from '../../store/sendErrors';
import { trainingProjectOnPhone } from '../reference/referenceData';
import { sendInterviews } from './interviewUpload';
import { isDemoLimit } from './uploadErrors';
import {
  purgeTerminalAcknowledgement,
  recordRefusal,
  startRun,
  type UploadOptions,
  type UploadRun,
  type UploadRunResult,
} from './uploadRun';

export { INCOMPLETE_OUTCOMES } from '../../store/unsentWork';
export {
  codingLeftKey,
  codingRefusedKey,
  isCodingStale,
  type OfflineCodingBody,
  offlineCodingBody,
} from './sentCoding';
export { draftAnswersSha256, isUploadable, sentAnswers } from './submission';
export { isAccountGate, isDemoLimit, isFatalUploadError } from './uploadErrors';
export type { UploadOptions, UploadRunResult } from './uploadRun';

/** One run. It fails with the first error that concerns more than one item; what was acknowledged before stays so. */
export async function uploadQueuedWork(
  accountId: string,
  db: StoreHandle,
  options: UploadOptions = {},
): Promise<UploadRunResult> {
  // Only marks requests of training: no reason to keep anything from being sent.
  await trainingProjectOnPhone(db, accountId).catch(() => {});
  const run = startRun(accountId, db, options);
  for (const { client_death_id } of await listRegistrations(db)) {
    await whileFree(run, client_death_id, () => sendRegistration(run, client_death_id));
  }
  const behindContacts = await sendActions(run);
  await sendInterviews(run, behindContacts);
  return run.result;
}

/** Nothing happens while an overlapping run is at the same item. */
async function whileFree<T>({ accountId }: UploadRun, id: string, send: () => Promise<T>): Promise<T | undefined> {
  const release = acquireItemUpload(accountId, id);
  if (!release) return undefined;
  try {
    return await send();
  } finally {
    release();
  }
}

async function sendRegistration(run: UploadRun, clientDeathId: string): Promise<void> {
  const { db, result } = run;
  // Another run may have sent it since the list was read.
  const registration = await getRegistration(db, clientDeathId);
  if (registration?.state !== 'pending') return;
  const consent = (await getRegistrationConsent(db, clientDeathId))?.envelope;
  try {
    if (registration.fields.refusal_only) {
      await sendRefusalOnly(run, registration, consent);
    } else if (consent?.decision === 'refused') {
      await setRegistrationState(db, clientDeathId, 'needs_edit');
      await noteSendError(db, clientDeathId, 'consent_refused');
      result.failed += 1;
      return;
    } else {
      await sendDeath(run, registration, consent);
    }
    await clearSendError(db, clientDeathId);
    result.sent += 1;
  } catch (error) {
    const item = { id: clientDeathId, projectId: registration.project_id, label: 'id' } as const;
    await holdRegistration(db, registration, await recordRefusal(run, item, 'registration refused', error));
  }
}

const isSameJson = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

const placeOf = ({ project_id, site_id, org_unit_id }: RegistrationRecord) => ({
  project_id,
  site_id,
  ...(org_unit_id && { org_unit_id }),
});

async function post(run: UploadRun, projectId: string | null, path: string, body: object): Promise<JsonObject> {
  const options = { method: 'POST', projectId: projectId ?? undefined, body };
  return (await authedRequest(run.accountId, INTAKE_API + path, options)).body ?? {};
}

async function sendDeath(
  run: UploadRun,
  registration: RegistrationRecord,
  consent: ConsentEnvelope | undefined,
): Promise<void> {
  const { project_id, client_death_id, fields } = registration;
  const { db } = run;
  const body = { ...placeOf(registration), client_death_id, ...fields, ...(consent && { consent }) };
  const { case: detail } = await post(run, project_id, '/deaths', body);
  // The account may have lost the right to interview there since the death was queued. The server has the death all the same.
  const registered = registeredWithoutCase(detail);
  if (registered) {
    await runInTransaction(db, (tx) => settleRegistration(tx, client_death_id, { ...registered, project_id }, fields));
    return;
  }
  if (!isCaseDetail(detail) || detail.project_id !== project_id) throw new Error('invalid_case_detail');
  try {
    await acknowledgeRegistration(db, client_death_id, detail, fields);
  } catch (error) {
    // Gone meanwhile: an overlapping run has done all this.
    if (await getRegistration(db, client_death_id)) throw error;
  }
}

/** A respondent who refused before anything was written down: the server counts the refusal and keeps no death. */
async function sendRefusalOnly(
  run: UploadRun,
  registration: RegistrationRecord,
  consent: ConsentEnvelope | undefined,
): Promise<void> {
  const { project_id, client_death_id, fields } = registration;
  if (consent?.decision !== 'refused') throw new ApiError(422, 'consent_invalid');
  const receipt = await post(run, project_id, '/refusals', {
    client_draft_id: client_death_id,
    ...placeOf(registration),
    ...refusalAnswers({ ...fields }),
    consent,
  });
  if (receipt.client_draft_id !== client_death_id) throw new Error('invalid_refusal_receipt');
  await runInTransaction(run.db, async (tx) => {
    const { changes } = await tx.runAsync(
      "DELETE FROM registrations WHERE client_death_id = ? AND fields = ? AND state = 'pending'",
      [client_death_id, JSON.stringify(fields)],
    );
    if (changes === 1) await deleteMeta(tx, [META.registrationConsent + client_death_id]);
  });
}

async function holdRegistration(
  db: StoreHandle,
  { client_death_id, fields }: RegistrationRecord,
  refusal: ApiError,
): Promise<void> {
  const { status, code = '' } = refusal;
  // Corrected while it was being sent: the next run sends it as it is now.
  if (!isSameJson((await getRegistration(db, client_death_id))?.fields, fields)) return;
  // Held first of all: without its consent it would otherwise be sent just so.
  const isTooLate = status === 409 && code === ErrorCode.CASE_COMPLETED;
  if (status === 422 || isDemoLimit(refusal) || isTooLate || (status === 409 && fields.refusal_only)) {
    await setRegistrationState(db, client_death_id, 'needs_edit');
  }
  if (status !== 422) return;
  if (!fields.refusal_only && code.startsWith('consent_')) {
    await deleteMeta(db, [META.registrationConsent + client_death_id]);
  }
  const errors = identifierFieldErrors(refusal);
  if (Object.keys(errors).length > 0) await setRegistrationRefusal(db, client_death_id, errors);
}

/** Returns the cases whose interviews must not go yet: nothing can be added to a case once its interview is there. */
async function sendActions(run: UploadRun): Promise<Set<string>> {
  const behindContacts = new Set<string>();
  const earlier = await sendRefusals(run.db);
  const wasRefused = ({ client_id }: CaseAction) => earlier.get(client_id)?.status !== undefined;
  const pending = (await listActions(run.db)).filter(({ state }) => state === 'pending');
  for (const deathId of new Set(pending.flatMap(({ death_id }) => death_id ?? []))) {
    const isThrough = await whileFree(run, deathId, () => sendActionsOfCase(run, deathId, wasRefused));
    if (!isThrough) behindContacts.add(deathId);
  }
  return behindContacts;
}

/**
 * Oldest first, listed under the case's lease so that an overlapping run can't change the order. What follows a failure
 * waits, but only for one run: an action that the server never takes must not hold its case for good. False while it waits.
 */
async function sendActionsOfCase(
  run: UploadRun,
  deathId: string,
  wasRefused: (action: CaseAction) => boolean,
): Promise<boolean> {
  const { db } = run;
  const overtaken: string[] = [];
  for (const { client_id } of await listActionsOfCase(db, deathId)) {
    // The interviewer may have edited or discarded it meanwhile.
    const action = await getAction(db, client_id);
    if (!action) continue;
    if (action.state !== 'pending') {
      overtaken.push(client_id);
      continue;
    }
    // Before the request, since the server may take it even though no reply arrives.
    for (const id of overtaken) await setActionDate(db, id, action.body.next_visit_at ?? null);
    const outcome = await sendAction(run, action, deathId);
    if (outcome === 'failed' && !wasRefused(action)) return false;
    if (outcome === 'sent') await deleteOvertakenVisits(db, overtaken, action);
    else overtaken.push(client_id);
  }
  return true;
}

/** A held action waits for the interviewer; a failed one is sent again. */
async function sendAction(run: UploadRun, action: CaseAction, deathId: string): Promise<'sent' | 'held' | 'failed'> {
  const { db, result } = run;
  const { client_id, project_id, kind, body } = action;
  const path = `/cases/${encodeURIComponent(deathId)}`;
  try {
    const reply =
      kind === 'attempt'
        ? await post(run, project_id, `${path}/attempts`, { client_attempt_id: client_id, ...body })
        : await post(run, project_id, `${path}/visit`, { next_visit_at: body.next_visit_at ?? null });
    await purgeTerminalAcknowledgement(db, project_id, reply);
    await deleteSentAction(db, action);
    await clearSendError(db, client_id);
    result.sent += 1;
    return 'sent';
  } catch (error) {
    const item = { id: client_id, projectId: project_id, label: 'id' } as const;
    const refusal = await recordRefusal(run, item, 'case action refused', error);
    const isHeld = isMissing(refusal) || [409, 422].includes(refusal.status);
    const isUnchanged = isSameJson((await getAction(db, client_id))?.body, body);
    if (isHeld && isUnchanged) await setActionState(db, client_id, 'needs_edit');
    return isHeld ? 'held' : 'failed';
  }
}
