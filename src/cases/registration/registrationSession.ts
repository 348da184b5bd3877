/**
 * One visit to the registration form: loads what it begins with and keeps what is entered. The screen shows its state and
 * tells it when the user turns away. Saving stands in `registrationActions`.
 */
import type { SaveReason } from '../../app-state/appStore';
import { isStorageFull } from '../../kit/errorText';
import { t } from '../../language/i18n';
import { ApiError, isSessionEnd } from '../../model/errors';
import type { CaseIdentifierEntry } from '../../model/identifiers';
import type { StoreHandle } from '../../model/storeHandle';
import { randomUUID } from '../../platform/crypto';
import { ErrorCode } from '../../server/errorCodes';
import { isOutOfReach } from '../../server/network';
import { isBadgeOnly } from '../../store/cases/identifiers';
import { getRegistration, getRegistrationRefusal } from '../../store/cases/registrations';
import { getConsentConfig, getRegistrationConsent } from '../../store/consent/consentStore';
import { openInterviewerDb } from '../../store/db/interviewerDb';
import { deleteMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { sendRefusal } from '../../store/sendErrors';
import { getCachedIdentifierTypes, refreshIdentifierTypes } from '../../sync/reference/caseList';
import { refreshConsentConfig } from '../../sync/reference/consentConfig';
import { refreshReferenceData, trainingProjectOnPhone } from '../../sync/reference/referenceData';
import { getCachedReferenceData } from '../../sync/reference/referencePack';
import {
  getDeathRegistrationAccess,
  getNativeRegisteredDeaths,
  getNativeRegistrationCase,
} from '../deathRegistrationApi';
import { type Place, samePlace } from '../fields/sitePicker';
import { practisedProject } from '../worklist/projectChoice';
import { createCopyKeeper, readRegistrationCopy, registrationCopyKey, sortOutPractice } from './registrationCopy';
import { birthModeFor, fixFrom, hasContent, registrationFieldsFromCase } from './registrationFields';
import { firstProject, type KnownProjects, registrationPlaces, storedTarget, targetsOf } from './registrationPlaces';
import { EMPTY_FORM, informantRules, type RegistrationMode, type RegistrationState, START } from './registrationState';

export interface RegistrationRoute {
  projectId?: string | undefined;
  /** A registration that waits on the phone. */
  clientDeathId?: string | undefined;
  /** A registered death that the server holds. */
  deathId?: string | undefined;
  /** "mine": to be looked up among the deaths that the user registered, on the page of the cursor. */
  registrationSource?: string | undefined;
  registrationCursor?: string | undefined;
}

type ServerRecord = Record<string, unknown>;

const LOCKED_STATES: readonly unknown[] = ['draft_identity', 'completed', 'submitted'];

/** The interview is done or under way, so that its death is no longer corrected here. */
const isLocked = (found: ServerRecord): boolean =>
  found.details_pending === true ||
  found.other_complete_interview === true ||
  LOCKED_STATES.includes(found.state ?? found.status);

export type RegistrationSession = ReturnType<typeof createRegistrationSession>;

/** `collects` tells whether the account interviews; one that only registers deaths works with the server alone. */
export function createRegistrationSession(userId: string, route: RegistrationRoute, collects: () => boolean) {
  const mode: RegistrationMode = route.deathId ? 'server' : route.clientDeathId ? 'queued' : 'new';
  const listeners = new Set<() => void>();
  let state = START;
  /** Stays the same until the registration is saved, refused or discarded, however often that is tried. */
  let clientDeathId = route.clientDeathId || randomUUID();
  let isDirty = false;
  let copy: ReturnType<typeof createCopyKeeper> | undefined;
  /** The place of a stored registration cannot change. */
  let fixed: { projectId: string; place: Place } | undefined;
  /** The project that a new registration is for. */
  let wanted = route.projectId;
  let meant: { projects: (string | undefined)[]; place?: Place | undefined } = { projects: [] };
  let begun: { db: StoreHandle; done: Promise<void> } | undefined;
  let loads = 0;

  function change(next: Partial<RegistrationState>): void {
    state = { ...state, ...next };
    state.informant = informantRules(state, mode);
    for (const listener of [...listeners]) listener();
  }

  function keepCopy(): void {
    const { fields, location, birthMode, ageQuestion, projectId, target, ready } = state;
    if (!copy || !ready) return;
    // A decision or a position alone is not kept: nothing would show whose they are, and the next death would get them.
    copy.keep(
      hasContent(fields)
        ? {
            clientDeathId,
            ...(projectId && { projectId }),
            ...(target && { siteId: target.siteId, orgUnitId: target.orgUnitId ?? null }),
            fields,
            location,
            birthMode,
            ageConfirmationPending: ageQuestion !== undefined,
            ageConfirmationStartAfter: ageQuestion?.startAfter ?? false,
          }
        : null,
    );
  }

  /** Writes what has not been written yet. */
  async function flush(): Promise<void> {
    if (copy?.failure()) keepCopy();
    await copy?.flush();
  }

  async function beginNew(db: StoreHandle, { pack, trainingId }: KnownProjects): Promise<void> {
    if (collects()) wanted ??= await practisedProject(db, pack, trainingId);
    meant = { projects: [wanted] };
    const { projects, practising } = registrationPlaces({ pack, trainingId });
    if (trainingId && projects.length > 0 && !practising) await sortOutPractice(db, trainingId);
    const key = registrationCopyKey(wanted === trainingId ? trainingId : undefined);
    copy = createCopyKeeper(db, key);
    const found = await readRegistrationCopy(db, key);
    if (found) {
      const { fields, location = null, birthMode = birthModeFor(fields), siteId, orgUnitId } = found;
      clientDeathId = found.clientDeathId;
      meant = { projects: [found.projectId, wanted], place: siteId ? { siteId, orgUnitId } : undefined };
      const startAfter = found.ageConfirmationStartAfter === true;
      const ageQuestion = found.ageConfirmationPending === true ? { startAfter } : undefined;
      change({ fields, location, birthMode, ageQuestion });
    }
    change({ consent: await getRegistrationConsent(db, clientDeathId), ready: true });
  }

  async function beginQueued(db: StoreHandle): Promise<void> {
    const queued = await getRegistration(db, clientDeathId);
    if (!queued) return change({ opening: t('deathNotFound') });
    const { fields, project_id, site_id, org_unit_id } = queued;
    fixed = { projectId: project_id, place: { siteId: site_id, orgUnitId: org_unit_id } };
    const isRefused = queued.state === 'needs_edit';
    const identifierErrors = isRefused ? await getRegistrationRefusal(db, clientDeathId) : {};
    const refusal = isRefused ? await sendRefusal(db, clientDeathId) : undefined;
    const reason = refusal?.code === ErrorCode.CASE_COMPLETED ? t('registrationTooLate') : refusal?.message;
    change({
      fields,
      location: fixFrom(fields),
      birthMode: birthModeFor(fields),
      identifierErrors,
      opening: reason ?? (Object.keys(identifierErrors).length > 0 ? t('serverValidation') : ''),
      consent: await getRegistrationConsent(db, clientDeathId),
      ready: true,
    });
  }

  /** Once for each time that the store is open: after a lock the form shows what is stored. */
  async function begin(db: StoreHandle, known: KnownProjects): Promise<void> {
    if (begun?.db !== db) {
      isDirty = false;
      change({ ...EMPTY_FORM, db, ready: false, consent: undefined });
      const done = mode === 'new' ? beginNew(db, known) : mode === 'queued' ? beginQueued(db) : Promise.resolve();
      begun = { db, done };
    }
    try {
      await begun.done;
    } catch (error) {
      begun = undefined;
      throw error;
    }
  }

  async function fetchRegistered(): Promise<ServerRecord | undefined> {
    const { deathId = '', projectId, registrationSource, registrationCursor } = route;
    if (collects() && registrationSource !== 'mine') return getNativeRegistrationCase(userId, deathId, projectId);
    const { deaths } = await getNativeRegisteredDeaths(userId, true, registrationCursor, projectId);
    return deaths.find(({ death_id }) => death_id === deathId) as ServerRecord | undefined;
  }

  function showRegistered(found: ServerRecord): void {
    const fields = registrationFieldsFromCase(found);
    const fix = fixFrom(found);
    const identifiers = Array.isArray(found.identifiers) ? (found.identifiers as CaseIdentifierEntry[]) : [];
    const readOnly = isLocked(found);
    const { project_id, site_id, org_unit_id, updated_at } = found;
    const orgUnitId = typeof org_unit_id === 'string' ? org_unit_id : undefined;
    fixed = { projectId: String(project_id), place: { siteId: String(site_id), orgUnitId } };
    isDirty = false;
    change({
      fields,
      location: fix,
      birthMode: birthModeFor(fields),
      server: { fields, fix, updatedAt: typeof updated_at === 'string' ? updated_at : undefined },
      identifiersEditable: !isBadgeOnly(identifiers) || found.can_edit_identifiers === true,
      readOnly,
      opening: readOnly ? t('supervisionDeathNotEditable') : '',
      ready: true,
    });
  }

  /** What the project asks for. Who only registers deaths has no sync that would ever bring or renew it. */
  function readProject(): void {
    const { db, projectId } = state;
    if (!db || !projectId) {
      change({ consentConfig: undefined, identifierTypes: [] });
      return;
    }
    const show = (next: Partial<RegistrationState>) => {
      if (state.db === db && state.projectId === projectId) change(next);
    };
    const readConsent = async () => {
      const stored = await getConsentConfig(db, projectId).catch(() => undefined);
      show({ consentConfig: stored });
      if (stored && collects()) return;
      const consentConfig = await refreshConsentConfig(userId, db, projectId).catch(() => undefined);
      if (consentConfig) show({ consentConfig });
    };
    const readIdentifierTypes = async () => {
      const stored = await getCachedIdentifierTypes(db, projectId).catch(() => []);
      show({ identifierTypes: stored });
      if (stored.length > 0 && collects()) return;
      const identifierTypes = await refreshIdentifierTypes(userId, db, projectId).catch(() => undefined);
      if (identifierTypes) show({ identifierTypes });
    };
    void readConsent();
    void readIdentifierTypes();
  }

  const dropConsent = async () => state.db && deleteMeta(state.db, [META.registrationConsent + clientDeathId]);

  /** The respondent has heard the notice of one project, and decided nothing about another. */
  function leaveProject(): void {
    if (!state.consent) return;
    change({ consent: undefined });
    dropConsent().catch(() => {});
  }

  /** What was chosen stays chosen for as long as it is offered. */
  function offerPlaces(known: KnownProjects): void {
    const places = registrationPlaces(known, fixed?.projectId ?? wanted);
    if (fixed) {
      const { projectId, place } = fixed;
      change({ known, places, projectId, target: storedTarget(targetsOf(places, projectId), projectId, place) });
    } else {
      const projectId = firstProject(places.projects, [state.projectId, ...meant.projects]);
      const targets = targetsOf(places, projectId);
      const wanted = state.target ?? meant.place;
      const target = wanted && targets.find((candidate) => samePlace(candidate, wanted));
      // The grant was taken away while the family was telling: what is begun can still be saved.
      const isTaken = state.target ? !target : !targets.length && targetsOf(state.places, state.projectId).length > 0;
      if (isTaken && hasContent(state.fields)) return;
      change({ known, places, projectId, target: target ?? (targets.length === 1 ? targets[0] : undefined) });
    }
    readProject();
  }

  /** An interviewer goes on with what the phone knows, whatever the server says, or if it doesn't answer in time. */
  const askForAccess = () =>
    getDeathRegistrationAccess(userId).catch((error: unknown) => {
      const isAnswer = error instanceof ApiError || isSessionEnd(error);
      if ((isAnswer || isOutOfReach(error)) && mode !== 'server' && collects()) return undefined;
      throw error;
    });

  const fail = (key: string) => change({ opening: t(key) });

  /**
   * First what the phone has, so that nobody waits for a slow network before writing; then what the server says. Called
   * again it renews the places and leaves the form alone.
   */
  async function load(): Promise<void> {
    loads += 1;
    const own = loads;
    const isCurrent = () => own === loads;
    change({ isLoading: true });
    try {
      const db = await openInterviewerDb(userId);
      const [pack, trainingId] = await Promise.all([getCachedReferenceData(db), trainingProjectOnPhone(db, userId)]);
      if (!isCurrent()) return;
      const isKept = begun?.db === db && state.ready;
      await begin(db, { pack, trainingId });
      if (!isCurrent() || (mode !== 'new' && isKept) || (mode === 'queued' && !state.ready)) return;
      if (mode !== 'server' && collects()) offerPlaces({ ...state.known, pack, trainingId });

      const [access, found] = await Promise.all([askForAccess(), mode === 'server' ? fetchRegistered() : undefined]);
      if (!isCurrent()) return;
      if (mode === 'server' && !found) return fail('registerLoadFailed');
      if (found) showRegistered(found);
      if (!access && !collects()) return fail('registerNeedsConnection');
      if (mode === 'new') change({ opening: '' });
      offerPlaces({ access, pack, trainingId });
      if (pack || !collects()) return;
      // On a new phone the first download is still under way; the interview needs it.
      const fresh = await refreshReferenceData(userId, db).catch(() => undefined);
      if (isCurrent() && fresh) offerPlaces({ access, pack: fresh, trainingId });
    } catch (error) {
      if (isCurrent()) fail(isOutOfReach(error) ? 'registerNeedsConnection' : 'registerLoadFailed');
    } finally {
      if (isCurrent()) change({ isLoading: false });
    }
  }

  return {
    userId,
    mode,
    deathId: route.deathId,
    view: () => state,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    load,
    change,
    /** Takes over what the user enters. */
    edit(next: Partial<RegistrationState>): void {
      isDirty = true;
      change({ ageQuestion: undefined, saved: false, ...next });
      keepCopy();
    },
    /** Takes over what the user chooses or decides beside the form. */
    choose(next: Partial<RegistrationState>): void {
      const { projectId } = state;
      change(next);
      if (state.projectId !== projectId) {
        leaveProject();
        readProject();
      }
      keepCopy();
    },
    flush,
    /** A lock would take away what a full phone can't keep. */
    async beforeLock(reason: SaveReason): Promise<void> {
      await flush();
      const failure = copy?.failure();
      if (reason === 'lock' && isStorageFull(failure)) throw failure;
    },
    /** What is entered for a new death is kept, but a refusal isn't. */
    hasUnsavedWork: () =>
      isDirty && (mode !== 'new' || state.consent?.envelope.decision === 'refused' || isStorageFull(copy?.failure())),
    markSaved(): void {
      isDirty = false;
    },
    markUnsaved(): void {
      isDirty = true;
    },
    clientDeathId: () => clientDeathId,
    /** Takes a decision out of the store that was kept for a new registration. */
    dropConsent,
    copyKey: () => copy?.key,
    fetchRegistered,
    showRegistered,
    /** The registration is dealt with: what is entered from now on is another death. */
    async startOver(next: Partial<RegistrationState> = {}): Promise<void> {
      clientDeathId = randomUUID();
      isDirty = false;
      change({ ...EMPTY_FORM, consent: undefined, ...next });
      await copy?.clear();
    },
  };
}
