// What keeps a registration from being saved, and what of it is sent.
import { halfEntries } from '@corvelle/quellform/surface';
import type { RegistrationFields } from '../../model/cases';
import type { ConsentRecord } from '../../model/consent';
import { identifierChanges, identifierIssues } from '../../store/cases/identifiers';
import { localToday, registrationAgeInfoIssue, validateRegistration } from '../../store/cases/registrationRules';
import { cleanRegistration } from '../../store/cases/registrations';
import { withoutCovered } from '../../store/consent/consentStore';
import { identifierIssueText } from '../fields/identifierTexts';
import { REGISTRATION_FIELDS, requiredBirthField, sameFix, withFix } from './registrationFields';
import {
  type FieldIssues,
  type RegistrationMode,
  type RegistrationState,
  type ServerRegistration,
  shownIdentifiers,
} from './registrationState';

interface RegistrationProblems {
  issues: FieldIssues;
  identifierErrors: Record<string, string>;
}

/** Nothing when the registration may be saved as it is. */
export function registrationProblems(
  state: RegistrationState,
  mode: RegistrationMode,
  today: string = localToday(),
): RegistrationProblems | undefined {
  const { fields, birthMode, server } = state;
  const issues: FieldIssues = validateRegistration(fields, today);
  for (const phone of ['informant_phone', 'informant_phone_2'] as const) {
    // A number that was wrong before is not this correction's business.
    if (server && (fields[phone] ?? '') === (server.fields[phone] ?? '')) delete issues[phone];
  }
  if (registrationAgeInfoIssue(fields, server?.fields)) {
    const missing = requiredBirthField(birthMode, fields);
    if (missing) issues[missing] = 'errBirthOrAge';
    else issues.age_years = 'errRequired';
  }
  // Next to an age, nobody would miss the year whose month is still to be chosen.
  if (birthMode === 'month-year' && halfEntries.has('date_of_birth_partial')) {
    issues.date_of_birth_partial = 'errBirthOrAge';
  }
  const types = shownIdentifiers(state, mode);
  const found = identifierIssues(types, fields.identifiers ?? {}, mode !== 'server');
  const identifierErrors = Object.fromEntries(
    types.flatMap((type) => {
      const issue = found[type.code];
      return issue ? [[type.code, identifierIssueText(type, issue)]] : [];
    }),
  );
  return Object.keys(issues).length + Object.keys(identifierErrors).length > 0
    ? { issues, identifierErrors }
    : undefined;
}

/** Without identifiers that were typed before another project was chosen: a project refuses those that it doesn't have. */
export function withOwnIdentifiers(state: RegistrationState): RegistrationState {
  const { fields, identifierTypes } = state;
  const isOwn = ([code]: [string, string]) => identifierTypes.some((type) => type.code === code);
  const identifiers = Object.fromEntries(Object.entries(fields.identifiers ?? {}).filter(isOwn));
  return { ...state, fields: { ...fields, identifiers } };
}

/** The registration as it is stored and sent: without what the respondent has not agreed to. */
export function contentToSave({ fields, location, consent, informant }: RegistrationState): RegistrationFields {
  const { covered } = informant;
  const allowed = consent?.envelope.decision === 'granted' ? fields : withoutCovered(fields, covered);
  // The position says where the family lives, as the address does.
  const isPlaceAllowed = allowed === fields || !covered.includes('address');
  return withFix(cleanRegistration(allowed), isPlaceAllowed ? location : null);
}

/** What a correction changes of the registration that the server holds; nothing when it changes nothing. */
export function correctionOf(
  state: RegistrationState,
  server: ServerRegistration,
): Record<string, unknown> | undefined {
  const { fields, location, consent, informant } = state;
  const changes: Record<string, unknown> = {};
  for (const name of REGISTRATION_FIELDS) {
    const text = fields[name] ?? '';
    if (text !== (server.fields[name] ?? '')) changes[name] = text.trim();
  }
  if (shownIdentifiers(state, 'server').length > 0) {
    const identifiers = identifierChanges(server.fields.identifiers ?? {}, fields.identifiers ?? {});
    if (Object.keys(identifiers).length > 0) changes.identifiers = identifiers;
  }
  if (!sameFix(location, server.fix)) {
    const { latitude = null, longitude = null, accuracy_m = null } = location ?? {};
    Object.assign(changes, { latitude, longitude, accuracy_m });
  }
  if (Object.keys(changes).length === 0) return undefined;
  return withConsent(changes, consent, informant.covered);
}

const withConsent = (
  changes: Record<string, unknown>,
  consent: ConsentRecord | undefined,
  covered: readonly string[],
) => (consent && covered.some((name) => name in changes) ? { ...changes, consent: consent.envelope } : changes);
