/** Brings together what the server and the phone know of one death. */
import type { CaseAction, CaseDetail } from '../../model/cases';
import type { DraftRow } from '../../model/draft';
import { ApiError, unlessMissing } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { randomUUID } from '../../platform/crypto';
import { isOutOfReach, type Patience, startPatience } from '../../server/network';
import { listActions } from '../../store/cases/caseActions';
import { getCase } from '../../store/cases/cases';
import { caseOfRegistration, getRegistration } from '../../store/cases/registrations';
import { draftForCase } from '../../store/drafts/draftLists';
import { type SendErrorNote, sendRefusal } from '../../store/sendErrors';
import { reconcileCaseDraft } from '../../sync/drafts/draftSync';
import { fetchSubmittedRevisions } from '../../sync/drafts/revisions';
import { fetchCaseDetail } from '../../sync/reference/caseList';
import { draftSyncDefaults } from '../../sync/reference/interviewTargets';
import { getCachedReferenceData } from '../../sync/reference/referencePack';
import type { CaseRecords } from './caseActionRules';
import type { CaseRoute } from './caseActions';

export interface LoadedCase extends CaseRecords {
  actions: CaseAction[];
  /** Why the server did not take the registration. */
  refusal?: SendErrorNote | undefined;
  /** The interview was changed on another device too. */
  isConflict: boolean;
  /** The registration is gone: it was sent, and this is its case. */
  sentAs?: { death_id: string; project_id: string } | undefined;
}

/** While the server is out of reach, or slow to answer, the phone's own copy makes up for it. */
async function orOwnCopy<T>(patience: Patience, own: T | undefined, request: () => Promise<T>): Promise<T> {
  if (own === undefined) return request();
  try {
    return await patience(request);
  } catch (error) {
    if (isOutOfReach(error)) return own;
    throw error;
  }
}

async function currentDraft(
  userId: string,
  db: StoreHandle,
  found: CaseDetail,
  local: DraftRow | null,
  patience: Patience,
): Promise<{ draft: DraftRow | null; conflict: boolean }> {
  const pack = await getCachedReferenceData(db);
  const project = pack?.projects.find((entry) => entry.project.project_id === found.project_id)?.project;
  const defaults = project && (await draftSyncDefaults(project));
  // Without one here, an interview that was begun elsewhere waits for the server; the death itself is shown.
  const own = { draft: local, conflict: false };
  return orOwnCopy(patience, own, () =>
    reconcileCaseDraft(userId, db, found, local, local?.id ?? randomUUID(), defaults).catch((error: unknown) => {
      if (error instanceof ApiError) return own;
      throw error;
    }),
  );
}

/** A refused case may have an interview after all; only the list of the account's submitted interviews tells. */
async function hasSubmitted(
  userId: string,
  { state, other_complete_interview, death_id }: CaseDetail,
  patience: Patience,
) {
  if (state !== 'refused' || other_complete_interview) return false;
  const submitted = await patience(() => fetchSubmittedRevisions(userId)).catch(() => []);
  return submitted.some((interview) => interview.death_id === death_id);
}

export async function loadCase(userId: string, db: StoreHandle, route: CaseRoute): Promise<LoadedCase> {
  const { deathId, clientDeathId, projectId } = route;
  const expectedProjectId = projectId || undefined;
  const patience = startPatience();
  const [found, registration, local, queued] = await Promise.all([
    deathId
      ? orOwnCopy(patience, await getCase(db, deathId), () =>
          // What was queued for a case that is gone can still be discarded.
          unlessMissing(fetchCaseDetail(userId, db, deathId, { expectedProjectId })),
        )
      : undefined,
    clientDeathId ? getRegistration(db, clientDeathId) : undefined,
    draftForCase(db, { deathId, clientDeathId }),
    listActions(db),
  ]);
  const { draft, conflict } = found
    ? await currentDraft(userId, db, found, local, patience)
    : { draft: local, conflict: false };
  const refusal =
    registration?.state === 'needs_edit' ? await sendRefusal(db, registration.client_death_id) : undefined;
  return {
    found,
    registration,
    draft,
    submittedElsewhere: found !== undefined && (await hasSubmitted(userId, found, patience)),
    actions: queued.filter(
      (action) =>
        (deathId && action.death_id === deathId) || (clientDeathId && action.client_death_id === clientDeathId),
    ),
    refusal,
    isConflict: conflict,
    sentAs: clientDeathId && !deathId && !registration ? await caseOfRegistration(db, clientDeathId) : undefined,
  };
}
