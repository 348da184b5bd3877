// A supervisor's correction of a registered death, on the state and the fields of the registration form.
import { getNativeRegistrationCase, patchSupervisedDeath } from '../../cases/deathRegistrationApi';
import { createRegistrationActions, type RegistrationHost } from '../../cases/registration/registrationActions';
import { correctionOf, registrationProblems } from '../../cases/registration/registrationChecks';
import { REGISTRATION_FIELDS } from '../../cases/registration/registrationFields';
import { createRegistrationSession } from '../../cases/registration/registrationSession';
import type { RegistrationState } from '../../cases/registration/registrationState';
import type { RegistrationForm } from '../../cases/registration/useRegistration';
import { errorText } from '../../kit/errorText';
import { t } from '../../language/i18n';
import { createStore } from '../../lib/createStore';
import type { ConsentEnvelope } from '../../model/consent';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import { identifierFieldErrors, identifierWarnings } from '../../store/cases/identifiers';
import { storedConsent } from '../../store/consent/consentStore';
import { openInterviewerDb } from '../../store/db/interviewerDb';
import { isAccountGate, isRefusal } from '../../sync/upload/uploadErrors';

export interface DeathEditScreen extends Pick<RegistrationHost, 'showMessage' | 'showInformant'> {
  /** `said` is shown where it leads. */
  leave(said?: string): void;
  showIdentifiers(): void;
}

export function createDeathEdit(userId: string, deathId: string, screen: DeathEditScreen) {
  const session = createRegistrationSession(userId, { deathId }, () => false);
  const { view, change } = session;
  /** By identifier code: another case has the value that was just saved. */
  const warnings = createStore<Record<string, string>>({});

  function tell(message: string, more: Partial<RegistrationState> = {}): void {
    change({ ...more, message });
    screen.showMessage();
  }

  /** Replaces what was entered by the server's values; false when they cannot be had. */
  async function load(): Promise<boolean> {
    try {
      const found = await getNativeRegistrationCase(userId, deathId);
      const db = await openInterviewerDb(userId).catch(() => undefined);
      session.showRegistered(found);
      // Whether a supervisor may still correct it is for the server to say.
      change({ db, readOnly: false, opening: '', issues: {}, identifierErrors: {} });
      session.choose({ projectId: found.project_id });
      return true;
    } catch {
      const text = t('supervisionDeathLoadFailed');
      if (view().ready) tell(text);
      else change({ opening: text });
      return false;
    }
  }

  async function recordConsent(envelope: ConsentEnvelope): Promise<void> {
    const { consentConfig, fields, server, informant } = view();
    if (!consentConfig || !server) return;
    if (envelope.decision === 'refused') {
      const covered = REGISTRATION_FIELDS.filter((name) => informant.covered.includes(name));
      const loaded = Object.fromEntries(covered.map((name) => [name, server.fields[name] ?? '']));
      change({ fields: { ...fields, ...loaded }, message: '' });
    } else change({ consent: storedConsent(envelope, consentConfig, userId), message: '' });
    screen.showInformant();
  }

  async function explain(error: unknown): Promise<void> {
    const isConflict = (...codes: string[]) => codes.some((code) => isRefusal(error, 409, code));
    if (isConflict(ErrorCode.DEATH_STALE)) {
      if (await load()) tell(t('supervisionDeathChanged'));
      return;
    }
    if (isConflict(ErrorCode.CASE_COMPLETED, ErrorCode.DETAILS_PENDING)) {
      return tell(t('supervisionDeathNotEditable'), { readOnly: true });
    }
    if (isConflict(ErrorCode.CASE_CLOSED)) return tell(t('idCaseClosed'));
    const refusal = error instanceof ApiError ? error : undefined;
    // Maintenance passes, and new terms can be accepted.
    if (refusal?.status === 403 && !isAccountGate(error)) return tell(t('serverForbidden'));
    const identifierErrors = identifierFieldErrors(error);
    if (Object.keys(identifierErrors).length > 0) change({ identifierErrors });
    if (refusal?.status !== 422) return tell(errorText(error));
    if (refusal.code?.startsWith('consent_')) return tell(t('consentNeededBeforeSave'), { consent: undefined });
    tell(t('serverValidation'));
  }

  async function save(): Promise<void> {
    const state = view();
    const { server, saving, readOnly, informant } = state;
    if (!server || saving || readOnly) return;
    const problems = registrationProblems(state, 'server');
    change({ issues: {}, identifierErrors: {}, ...problems });
    if (problems) return tell(t('registerFixErrors'));
    if (informant.consentNeeded) return tell(t('consentNeededBeforeSave'));
    const changes = correctionOf(state, server);
    if (!changes) return screen.leave();
    change({ saving: true, message: '' });
    try {
      const warned = identifierWarnings(await patchSupervisedDeath(userId, deathId, changes, server.updatedAt));
      change({ consent: undefined });
      if (Object.keys(warned).length === 0) return screen.leave(t('registrationSaved'));
      await load();
      warnings.set(warned);
      screen.showIdentifiers();
    } catch (error) {
      await explain(error);
    } finally {
      change({ saving: false });
    }
  }

  const exits = { back: screen.leave, deaths: screen.leave, interview: () => screen.leave() };
  const actions = createRegistrationActions(session, { ...screen, exits, isInFront: () => true });
  const form: RegistrationForm = { session, actions: Object.assign(actions, { recordConsent, save }) };
  return { form, warnings, load };
}
