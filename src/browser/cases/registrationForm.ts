// The browser's registration form as data: what it holds, what keeps it from being saved, and what of it is sent.
import { identifierIssueText } from '../../cases/fields/identifierTexts';
import type { LocationFix } from '../../cases/fields/locationFix';
import {
  type BirthMode,
  birthModeFor,
  fixFrom,
  REGISTRATION_FIELDS,
  type RegistrationFieldName,
  registrationFieldsFromCase,
  requiredBirthField,
  sameFix,
} from '../../cases/registration/registrationFields';
import { convertPrecision } from '../../coding/icd11/datePrecision';
import { isText, type JsonObject } from '../../lib/guards';
import type { ConsentEnvelope } from '../../model/consent';
import { malformedReply } from '../../model/errors';
import type { CaseIdentifierEntry, IdentifierType } from '../../model/identifiers';
import { LOCKED_STATES } from '../../store/cases/deathActions';
import {
  identifierChanges,
  identifierIssues,
  identifiersToSend,
  identifierValues,
  isBadgeOnly,
} from '../../store/cases/identifiers';
import { localToday, registrationAgeInfoIssue, validateRegistration } from '../../store/cases/registrationRules';
import { INFORMANT_PII_FIELDS } from '../../store/consent/noticeDigest';

export type FieldTexts = Partial<Record<RegistrationFieldName, string>>;
type ByCode = Record<string, string>;

export interface Place {
  project_id: string;
  site_id: string;
  /** Empty for none. */
  org_unit_id: string;
}

/** Where an edited registration was found, and is read again: a death reporter has only the list of their own. */
export type RecordSource = { kind: 'case' } | { kind: 'mine'; cursor: string | undefined };

/** A registration as the server holds it. */
export interface EditedRecord {
  deathId: string;
  source: RecordSource;
  updatedAt: string | undefined;
  fields: FieldTexts;
  position: LocationFix | null;
  identifiers: ByCode;
  recorded: CaseIdentifierEntry[];
  identifiersEditable: boolean;
  locked: boolean;
}

export interface RegistrationForm {
  place: Place;
  fields: FieldTexts;
  birthMode: BirthMode;
  position: LocationFix | null;
  identifiers: ByCode;
  decision: ConsentEnvelope | undefined;
  dirty: boolean;
  /** Text keys, from the last check of the whole form. */
  errors: FieldTexts;
  /** Messages of the controls themselves. */
  issues: FieldTexts;
  identifierErrors: ByCode;
  identifierWarnings: ByCode;
  /** Set while an unusual age waits for its confirmation. */
  ageReview: { saveOnly: boolean } | undefined;
  edited: EditedRecord | undefined;
  /** The server has this registration. The form is read-only, and a save only finishes what follows. */
  created: { deathId: string; canStart: boolean; saveOnly: boolean } | undefined;
}

export const BIRTH_PRECISIONS = { exact: 'date', 'month-year': 'month', year: 'year' } as const;
const BIRTH_FIELDS = ['date_of_birth', 'date_of_birth_partial', 'age_years'] as const;
/** "26" typed as the year is the year 26. */
const FIRST_YEAR = '1900';

export const emptyForm = (place: Place): RegistrationForm => ({
  place,
  fields: {},
  birthMode: 'exact',
  position: null,
  identifiers: {},
  decision: undefined,
  dirty: false,
  errors: {},
  issues: {},
  identifierErrors: {},
  identifierWarnings: {},
  ageReview: undefined,
  edited: undefined,
  created: undefined,
});

export const without = <Map extends object>(map: Map, ...names: readonly string[]): Map =>
  Object.fromEntries(Object.entries(map).filter(([name]) => !names.includes(name))) as Map;

export function registrationValues(record: unknown): FieldTexts {
  try {
    return without(registrationFieldsFromCase(record), 'identifiers') as FieldTexts;
  } catch {
    throw malformedReply();
  }
}

export const registrationLocation = fixFrom;

/** The form for correcting a case, or a row of the registered deaths. */
export function formOfRecord(record: JsonObject, source: RecordSource): RegistrationForm {
  const fields = registrationValues(record);
  const text = (value: unknown) => (isText(value) ? value : '');
  const recorded = Array.isArray(record.identifiers) ? (record.identifiers as CaseIdentifierEntry[]) : [];
  const loaded = { fields, position: registrationLocation(record), identifiers: identifierValues(recorded) };
  const state = text(record.state) || (source.kind === 'mine' && record.status);
  const { project_id, site_id, org_unit_id } = record;
  return {
    ...emptyForm({ project_id: text(project_id), site_id: text(site_id), org_unit_id: text(org_unit_id) }),
    ...loaded,
    birthMode: birthModeFor(fields),
    edited: {
      ...loaded,
      deathId: text(record.death_id),
      source,
      updatedAt: text(record.updated_at) || undefined,
      recorded,
      identifiersEditable: !isBadgeOnly(recorded) || record.can_edit_identifiers === true,
      locked:
        record.details_pending === true || record.other_complete_interview === true || LOCKED_STATES.includes(state),
    },
  };
}

export const withField = (form: RegistrationForm, name: RegistrationFieldName, value: string): RegistrationForm => ({
  ...form,
  fields: { ...form.fields, [name]: value },
  errors: without(form.errors, name),
  issues: without(form.issues, name),
  dirty: true,
  ageReview: undefined,
});

/** A coarser precision keeps what it can of the birth date; a finer one starts empty. */
export function withBirthMode(form: RegistrationForm, birthMode: BirthMode): RegistrationForm {
  const { date_of_birth, date_of_birth_partial, age_years = '' } = form.fields;
  const previous = (form.birthMode === 'exact' ? date_of_birth : date_of_birth_partial)?.trim() ?? '';
  const value = birthMode === 'unknown' ? age_years : convertPrecision(previous, BIRTH_PRECISIONS[birthMode]);
  return {
    ...form,
    birthMode,
    fields: { ...without(form.fields, ...BIRTH_FIELDS), ...(value && { [birthFieldOf(birthMode)]: value }) },
    errors: without(form.errors, ...BIRTH_FIELDS),
    issues: without(form.issues, ...BIRTH_FIELDS),
    ageReview: undefined,
  };
}

export const birthFieldOf = (mode: BirthMode) => requiredBirthField(mode, {}) ?? 'age_years';

export function missingAgeInfoIssue({ fields, birthMode, edited }: RegistrationForm): FieldTexts {
  if (!registrationAgeInfoIssue(fields, edited?.fields)) return {};
  return { [birthFieldOf(birthMode)]: birthMode === 'unknown' ? 'errRequired' : 'errBirthOrAge' };
}

export const isUnchanged = ({ fields, edited }: RegistrationForm, name: RegistrationFieldName): boolean =>
  edited !== undefined && (fields[name] ?? '') === (edited.fields[name] ?? '');

/** Whether the form tells of the informant what the server does not hold already. */
export const hasInformantData = ({ fields, edited }: RegistrationForm): boolean =>
  (INFORMANT_PII_FIELDS as readonly RegistrationFieldName[]).some((name) => {
    const text = fields[name]?.trim();
    return Boolean(text) && text !== edited?.fields[name]?.trim();
  });

const ofTypes = (values: ByCode, types: readonly IdentifierType[]): ByCode =>
  Object.fromEntries(types.map(({ code }) => [code, values[code] ?? '']));

/** `types`: those whose fields are shown. */
export function formProblems(form: RegistrationForm, types: readonly IdentifierType[], today = localToday()) {
  // A number that was wrong before is not this correction's business, and for the last two the page has no field.
  const old = (['informant_phone', 'informant_phone_2', 'abha_number', 'abha_address'] as const).filter((name) =>
    isUnchanged(form, name),
  );
  const { date_of_death: death } = form.fields;
  const errors: FieldTexts = {
    ...without(validateRegistration(form.fields, today), ...old),
    ...missingAgeInfoIssue(form),
    ...(death && death < FIRST_YEAR && !isUnchanged(form, 'date_of_death') && { date_of_death: 'errDate' }),
  };
  const found = identifierIssues(types, ofTypes(form.identifiers, types), !form.edited);
  const identifierErrors: ByCode = {};
  for (const type of types) {
    const issue = found[type.code];
    if (issue) identifierErrors[type.code] = identifierIssueText(type, issue);
  }
  return { errors, identifierErrors };
}

export const placeBody = ({ org_unit_id, ...site }: Place) => ({ ...site, ...(org_unit_id && { org_unit_id }) });

export function registrationBody(form: RegistrationForm, types: readonly IdentifierType[], consent?: ConsentEnvelope) {
  const { deceased_name = '', deceased_sex, date_of_death = '', ...others } = form.fields;
  const isSent = ([name, value]: [string, string]) =>
    value.trim() && (name !== 'age_years' || form.birthMode === 'unknown');
  return {
    ...placeBody(form.place),
    deceased_name: deceased_name.trim(),
    deceased_sex,
    date_of_death: date_of_death.trim(),
    ...Object.fromEntries(Object.entries(others).filter(isSent)),
    consent,
    ...form.position,
    identifiers: identifiersToSend(ofTypes(form.identifiers, types)),
  };
}

/** Empty when the correction changes nothing. */
export function registrationChanges(
  form: RegistrationForm,
  edited: EditedRecord,
  types: readonly IdentifierType[],
): JsonObject {
  const changed = REGISTRATION_FIELDS.filter((name) => !isUnchanged(form, name));
  const identifiers = identifierChanges(ofTypes(edited.identifiers, types), ofTypes(form.identifiers, types));
  const { latitude = null, longitude = null, accuracy_m = null } = form.position ?? {};
  return {
    ...Object.fromEntries(changed.map((name) => [name, form.fields[name]?.trim() ?? ''])),
    ...(!sameFix(form.position, edited.position) && { latitude, longitude, accuracy_m }),
    ...(Object.keys(identifiers).length > 0 && { identifiers }),
  };
}

/** Back from a refusal, which has emptied the form: a correction starts again from what the server holds. */
export function withoutRefusal({ place, edited }: RegistrationForm): RegistrationForm {
  if (!edited) return emptyForm(place);
  const { fields, position, identifiers } = edited;
  return { ...emptyForm(place), edited, fields, position, identifiers, birthMode: birthModeFor(fields) };
}
