// What the user does with a registration: takes the respondent's decision, saves, refuses, discards.
import { errorText } from '../../kit/errorText';
import { t } from '../../language/i18n';
import type { RegistrationFields } from '../../model/cases';
import type { ConsentEnvelope } from '../../model/consent';
import type { DraftRow } from '../../model/draft';
import { ApiError, isSessionEnd } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { randomUUID } from '../../platform/crypto';
import { getCase, isCaseDetail, upsertCase } from '../../store/cases/cases';
import { isLeftBehind } from '../../store/cases/followRegistration';
import { identifierFieldErrors } from '../../store/cases/identifiers';
import { registeredDeceased } from '../../store/cases/registrationPrefill';
import { registrationNeedsAgeConfirmation } from '../../store/cases/registrationRules';
import { getRegistration } from '../../store/cases/registrations';
import { saveDraftConsent, saveRegistrationConsent, storedConsent } from '../../store/consent/consentStore';
import { draftForCase, isSentCopy } from '../../store/drafts/draftLists';
import { checkCollectionGate, gateMessage } from '../../sync/reference/collectionGate';
import { isAccountGate } from '../../sync/upload/uploadErrors';
import { confirmDiscard, confirmQueuedRefusal } from '../confirmDiscard';
import { patchNativeDeathRegistration } from '../deathRegistrationApi';
import type { SiteTarget } from '../fields/sitePicker';
import { contentToSave, correctionOf, registrationProblems, withOwnIdentifiers } from './registrationChecks';
import { type BirthMode, fixFrom, hasContent, registrationFieldsFromCase } from './registrationFields';
import { isDirectPlace, isQueuedPlace } from './registrationPlaces';
import { type FinishedRegistration, queueRefusal, queueRegistration, sendRegistration } from './registrationSaving';
import type { RegistrationSession } from './registrationSession';
import { EMPTY_FORM } from './registrationState';

/** Where the screen goes when a registration is dealt with. */
export interface RegistrationExits {
  /** The text is said where it leads. */
  back(said?: string): void;
  /** To the list in which a death that was just sent is found; practice deaths have a list of their own. */
  deaths(said: string, practiceId?: string): void;
  interview(place: SiteTarget, draftId: string, clientDeathId?: string): void;
}

export interface RegistrationHost {
  exits: RegistrationExits;
  /** The user still looks at this screen, and its account is open. */
  isInFront(): boolean;
  /** Brings the end of the form into sight, where the message stands. */
  showMessage(): void;
  /** Brings the respondent's details into sight: a consent just opened them, where the long notice stood. */
  showInformant(): void;
}

const CONFLICTS = ['case_completed', 'case_closed', 'details_pending'];

const isConflict = (error: unknown, codes: readonly string[]) =>
  error instanceof ApiError && error.status === 409 && codes.includes(error.code ?? '');

/** The interview of the death may be opened before the next sync, without a network. */
async function keepCorrected(db: StoreHandle, deathId: string, found: unknown): Promise<void> {
  const isHeld = await getCase(db, deathId).catch(() => undefined);
  if (isHeld && isCaseDetail(found)) await upsertCase(db, found).catch(() => {});
}

/** A finished interview still says what was registered before, and nobody else would notice. */
async function savedText(db: StoreHandle, begun: DraftRow | null, fields: RegistrationFields, saved: string) {
  const mayReopen = begun?.completed === 1 && !isSentCopy(begun);
  const isBehind = mayReopen && (await isLeftBehind(db, begun.id, registeredDeceased(fields)));
  return t(isBehind ? 'registrationAheadOfInterview' : saved);
}

export type RegistrationActions = ReturnType<typeof createRegistrationActions>;

export function createRegistrationActions(session: RegistrationSession, host: RegistrationHost) {
  const { userId, mode, view, change } = session;
  const { exits } = host;
  /** Counts the times that the user turned away. */
  let absences = 0;

  /** The user has looked at this screen without a break since this was called. */
  function watchPresence(): () => boolean {
    const before = absences;
    return () => before === absences && host.isInFront();
  }

  /** It stands at the end of a long form, so it is brought into sight. */
  function tell(message: string, more: Parameters<typeof change>[0] = {}): void {
    change({ ...more, message });
    host.showMessage();
  }
  const explainPlainly = (error: unknown) => tell(errorText(error));

  /** Whatever fails in the store or on the way is told on the screen; nothing else starts meanwhile. */
  async function whileSaving(work: () => Promise<unknown>, explain: (error: unknown) => unknown): Promise<void> {
    if (view().saving) return;
    change({ saving: true });
    try {
      await work();
    } catch (error) {
      await explain(error);
      change({ saving: false });
    }
  }

  async function keepDecision(envelope: ConsentEnvelope): Promise<void> {
    const { db, consentConfig, target, known } = view();
    if (!db || !consentConfig) return;
    const clientDeathId = session.clientDeathId();
    const record = storedConsent(envelope, consentConfig, userId);
    await whileSaving(async () => {
      // Also a refusal: a registration that waits in the queue must not take the informant's details along.
      if (mode === 'queued' || (mode === 'new' && envelope.decision === 'granted')) {
        await saveRegistrationConsent(db, clientDeathId, record);
      }
      if (envelope.decision === 'granted') {
        session.choose({ consent: record, message: '', saving: false });
        host.showInformant();
        return;
      }
      const draftId = target && isDirectPlace(target, known) ? randomUUID() : undefined;
      if (draftId) {
        const ofDraft = { ...envelope, client_draft_id: draftId };
        await saveDraftConsent(db, draftId, storedConsent(ofDraft, consentConfig, userId));
      }
      if (mode === 'new') {
        await session.dropConsent();
        await session.startOver();
      } else {
        session.markSaved();
        // What is registered is shown again if the respondent agrees after all.
        if (draftId) change(EMPTY_FORM);
      }
      if (target && draftId) return exits.interview(target, draftId);
      if (mode !== 'queued') session.markUnsaved();
      change({ consent: record, message: '', saving: false });
    }, explainPlainly);
  }

  /** A refusal removes what was entered, or empties the registration's interviews, so a slip must not be enough. */
  async function recordConsent(envelope: ConsentEnvelope): Promise<void> {
    const isRefusal = envelope.decision === 'refused';
    const proceed = () => void keepDecision(envelope);
    if (isRefusal && mode === 'queued') confirmQueuedRefusal(proceed);
    else if (isRefusal && mode === 'new' && hasContent(view().fields)) confirmDiscard(proceed);
    else await keepDecision(envelope);
  }

  const saveRefusal = (refusalId: string) => {
    const { db, target, projectId, consent, refusal } = view();
    if (!target) host.showMessage(); // The screen says that it is missing.
    if (!db || !target || !projectId || !consent) return Promise.resolve();
    const { siteId, orgUnitId } = target;
    return whileSaving(async () => {
      await queueRefusal(db, { clientDeathId: refusalId, projectId, siteId, orgUnitId, consent, ...refusal });
      session.markSaved();
      exits.back(t('queued'));
    }, explainPlainly);
  };

  /** A correction goes to the server at once: the phone has no copy that could wait. */
  async function saveCorrection(db: StoreHandle, isPresent: () => boolean): Promise<void> {
    const state = view();
    const { server, projectId, readOnly } = state;
    const { deathId } = session;
    if (!server || !deathId || readOnly) return change({ saving: false });
    const changes = correctionOf(state, server);
    if (changes) {
      const found = await patchNativeDeathRegistration(userId, deathId, changes, server.updatedAt, projectId);
      await keepCorrected(db, deathId, found);
      change({
        server: { fields: registrationFieldsFromCase(found), fix: fixFrom(found), updatedAt: found.updated_at },
      });
    }
    session.markSaved();
    const saved =
      changes && (await savedText(db, await draftForCase(db, { deathId }), state.fields, 'registrationSaved'));
    if (isPresent()) exits.back(saved);
    else change({ saving: false, saved: true });
  }

  async function saveNew(
    db: StoreHandle,
    target: SiteTarget,
    startAfter: boolean,
    isPresent: () => boolean,
  ): Promise<void> {
    const state = view();
    const { projectId, siteId, orgUnitId } = target;
    if (mode === 'new') {
      const verdict = await checkCollectionGate(db, projectId, siteId, orgUnitId);
      if (!verdict.open) return tell(gateMessage(verdict), { saving: false });
    }
    const clientDeathId = session.clientDeathId();
    // Perhaps for an identifier that the project has dropped: the form has no field in which to clear it.
    const wasRefused = (await getRegistration(db, clientDeathId))?.state === 'needs_edit';
    const registration: FinishedRegistration = {
      clientDeathId,
      projectId,
      siteId,
      orgUnitId,
      fields: contentToSave(mode === 'new' || wasRefused ? withOwnIdentifiers(state) : state),
      consent: state.consent,
      copyKey: session.copyKey(),
    };
    const isQueued = isQueuedPlace(target, state.known);
    if (isQueued) await queueRegistration(db, registration);
    else await sendRegistration(userId, db, registration);
    session.markSaved();

    const goesOn = isPresent();
    // Who comes back to a form that still shows the saved death would save it a second time.
    if (mode === 'new') await session.startOver({ ...(!goesOn && { saved: true, saving: false }) });
    else if (!goesOn) change({ saved: true, saving: false });
    if (!goesOn) return;
    if (!isQueued) exits.deaths(t('registrationSaved'), state.places.practising ? projectId : undefined);
    else {
      const begun = await draftForCase(db, { clientDeathId });
      if (startAfter && !begun?.completed) exits.interview(target, begun?.id ?? randomUUID(), clientDeathId);
      else exits.back(await savedText(db, begun, state.fields, 'queued'));
    }
  }

  async function explain(error: unknown): Promise<void> {
    if (mode === 'server' && isConflict(error, ['death_stale'])) {
      try {
        const latest = await session.fetchRegistered();
        if (!latest) throw new Error('registration_unavailable');
        session.showRegistered(latest);
        tell(t('registrationChanged'));
      } catch {
        tell(t('registerLoadFailed'));
      }
      return;
    }
    if (mode === 'server' && isConflict(error, CONFLICTS)) {
      tell(t('supervisionDeathNotEditable'), { readOnly: true });
      return;
    }
    const identifierErrors = identifierFieldErrors(error);
    if (Object.keys(identifierErrors).length > 0) change({ identifierErrors });
    const isInvalid = error instanceof ApiError && error.status === 422;
    if (isInvalid && error.code?.startsWith('consent_')) {
      tell(t('consentNeededBeforeSave'), { consent: undefined });
    } else if (isAccountGate(error) || isSessionEnd(error)) explainPlainly(error);
    else tell(t(isInvalid ? 'serverValidation' : 'registerSaveFailed'));
  }

  async function save(startAfter = false, ageConfirmed = false): Promise<void> {
    const state = view();
    const { db, target, saving, fields, consent } = state;
    if (!db || !target || saving) return;
    if (consent?.envelope.decision === 'refused') return tell(t('registrationRefused'));
    const problems = registrationProblems(state, mode);
    change({ message: '', saved: false, issues: {}, identifierErrors: {}, ageQuestion: undefined, ...problems });
    if (problems) return tell(t('registerFixErrors'));
    if (state.informant.consentNeeded) return tell(t('consentNeededBeforeSave'));
    if (!ageConfirmed && registrationNeedsAgeConfirmation(fields)) {
      session.choose({ ageQuestion: { startAfter } });
      return host.showMessage();
    }
    const isPresent = watchPresence();
    await whileSaving(
      () => (mode === 'server' ? saveCorrection(db, isPresent) : saveNew(db, target, startAfter, isPresent)),
      explain,
    );
  }

  return {
    recordConsent,
    saveRefusal,
    save,
    leave: () => exits.back(),
    chooseBirthMode(birthMode: BirthMode): void {
      const { fields, birthMode: before, issues } = view();
      const kept = { ...fields };
      if (birthMode !== 'exact' || before !== 'exact') kept.date_of_birth = '';
      if (birthMode !== before) kept.date_of_birth_partial = '';
      if (birthMode === 'exact') kept.age_years = '';
      const { date_of_birth, date_of_birth_partial, age_years, ...others } = issues;
      session.edit({ birthMode, fields: kept, issues: others });
    },
    /** Throws the new registration away, with the decision that was taken for it. */
    async discard(): Promise<void> {
      if (!view().db) return;
      await session.dropConsent().catch(() => {});
      await session.startOver();
    },
    /** The user looks at something else. */
    turnAway(): Promise<void> {
      absences += 1;
      return session.flush();
    },
  };
}
