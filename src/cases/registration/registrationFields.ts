// The fields of a death registration: their order, names and places on the form, and how they are read from what the
// server says of a registered death.

import { isRecord } from '../../lib/guards';
import type { AccessProject, AccessSummary, AccessUnit } from '../../model/access';
import type { RegistrationFields } from '../../model/cases';
import type { CaseIdentifierEntry } from '../../model/identifiers';
import { intakeContextFromAccess } from '../../server/accessSummary';
import { identifierValues } from '../../store/cases/identifiers';
import type { SEX_VALUES } from '../../store/cases/registrationRules';
import type { LocationFix } from '../fields/locationFix';
import type { SiteTarget } from '../fields/sitePicker';

/**
 * A correction walks this list to find what changed, so a text field missing here would never be
 * sent as a change. Identifiers and the position are not in it, as they are compared separately.
 */
export const REGISTRATION_FIELDS = [
  'deceased_name',
  'deceased_sex',
  'date_of_death',
  'date_of_birth',
  'date_of_birth_partial',
  'age_years',
  'abha_number',
  'abha_address',
  'place_of_death',
  'address',
  'address_house_street',
  'address_village_ward',
  'address_landmark',
  'informant_name',
  'informant_phone',
  'informant_phone_2',
  'father_name',
  'mother_name',
  'remarks',
] as const;

export type RegistrationFieldName = (typeof REGISTRATION_FIELDS)[number];

export interface TextFieldEntry {
  name: RegistrationFieldName;
  /** Text keys. */
  label: string;
  help?: string | undefined;
  required?: boolean | undefined;
}

/** The first two have places of their own on the form. */
export const TEXT_FIELDS: readonly TextFieldEntry[] = [
  { name: 'deceased_name', label: 'fieldDeceasedName', required: true },
  { name: 'date_of_death', label: 'fieldDateOfDeath', required: true },
  { name: 'address', label: 'fieldAddress' },
  { name: 'informant_name', label: 'fieldInformantName' },
  { name: 'informant_phone', label: 'fieldPhoneNumber' },
  { name: 'abha_number', label: 'fieldAbhaNumber', help: 'abhaNumberHint' },
  { name: 'abha_address', label: 'fieldAbhaAddress', help: 'abhaAddressHint' },
  { name: 'place_of_death', label: 'fieldPlaceOfDeath' },
  { name: 'address_house_street', label: 'fieldHouseStreet' },
  { name: 'address_village_ward', label: 'fieldVillageWard' },
  { name: 'address_landmark', label: 'fieldLandmark' },
  { name: 'father_name', label: 'fieldFatherName' },
  { name: 'mother_name', label: 'fieldMotherName' },
  { name: 'remarks', label: 'fieldRemarks', help: 'remarksHelp' },
];

// Which card a text field stands in; those in none belong to the informant.
export const DECEASED_FIELDS: readonly RegistrationFieldName[] = ['father_name', 'mother_name'];
export const PLACE_FIELDS: readonly RegistrationFieldName[] = [
  'place_of_death',
  'address',
  'address_house_street',
  'address_village_ward',
  'address_landmark',
];
export const IDENTIFIER_FIELDS: readonly RegistrationFieldName[] = ['abha_number', 'abha_address'];
export const NOTE_FIELDS: readonly RegistrationFieldName[] = ['remarks'];

/**
 * Keyed by the allowed values, so that a value added there without a label here fails the type
 * check.
 */
export const SEX_LABELS: Record<(typeof SEX_VALUES)[number], string> = {
  male: 'sexMale',
  female: 'sexFemale',
  undetermined: 'sexUndetermined',
  unknown: 'sexUnknown',
};

/** How much of the date of birth is known. */
export type BirthMode = 'exact' | 'month-year' | 'year' | 'unknown';

export const BIRTH_MODES: readonly { value: BirthMode; label: string }[] = [
  { value: 'exact', label: 'dobExact' },
  { value: 'month-year', label: 'dobMonthYear' },
  { value: 'year', label: 'dobYear' },
  { value: 'unknown', label: 'dobUnknown' },
];

const isBlank = (text: string | undefined) => !text?.trim();

/**
 * The never return type lets this stand where a value is expected, as in the conditional of
 * textIn.
 */
function malformed(): never {
  throw new Error('malformed_registration');
}

/** The first name that the record has a value for. */
function textIn(record: Record<string, unknown>, ...names: string[]): string {
  // Only undefined and null pass the search on to the next name. An empty text counts as found:
  // with name '' and deceased_name 'A', the result is ''.
  const value = names.map((name) => record[name]).find((found) => found !== undefined && found !== null) ?? '';
  // A number or record where text belongs stops the whole reading, so that no field is silently
  // dropped or turned into text.
  return typeof value === 'string' ? value : malformed();
}

/**
 * Reads a case, whose details stand in records of their own, or a line of the registered deaths, where they stand side by
 * side. Every field is there afterwards, if only as an empty text.
 */
export function registrationFieldsFromCase(found: unknown): RegistrationFields {
  if (!isRecord(found)) return malformed();
  // All three ids must be there and not empty; one that is not text already throws inside textIn,
  // with the same error.
  if (['death_id', 'project_id', 'site_id'].some((name) => !textIn(found, name))) return malformed();
  // Chooses one record for the whole group. Once a nested record exists, the flat names beside it
  // are no longer looked at, even for values that it lacks.
  const part = (name: string) => (isRecord(found[name]) ? found[name] : found);
  const deceased = part('deceased');
  const household = part('household_address');
  const informant = part('informant');
  const age = deceased.age_years ?? '';
  // Number.isFinite converts nothing, so 42 passes and '42' is refused. A missing or null age has
  // become '' by now, while an age of 0 is kept and reads '0'.
  if (age !== '' && !Number.isFinite(age)) return malformed();
  return {
    deceased_name: textIn(deceased, 'name', 'deceased_name'),
    deceased_sex: textIn(deceased, 'sex', 'deceased_sex'),
    date_of_death: textIn(deceased, 'date_of_death'),
    date_of_birth: textIn(deceased, 'date_of_birth'),
    date_of_birth_partial: textIn(deceased, 'date_of_birth_partial'),
    age_years: String(age),
    abha_number: textIn(found, 'abha_number'),
    abha_address: textIn(found, 'abha_address'),
    place_of_death: textIn(deceased, 'place_of_death'),
    address: textIn(household, 'address'),
    address_house_street: textIn(household, 'house_street', 'address_house_street'),
    address_village_ward: textIn(household, 'village_ward', 'address_village_ward'),
    address_landmark: textIn(household, 'landmark', 'address_landmark'),
    informant_name: textIn(informant, 'name', 'informant_name'),
    informant_phone: textIn(informant, 'phone', 'informant_phone'),
    informant_phone_2: textIn(informant, 'phone_2', 'informant_phone_2'),
    father_name: textIn(found, 'father_name'),
    mother_name: textIn(found, 'mother_name'),
    remarks: textIn(found, 'remarks'),
    identifiers: identifierValues(
      Array.isArray(found.identifiers) ? (found.identifiers as CaseIdentifierEntry[]) : undefined,
    ),
  };
}

/** The position in a case or in stored fields. */
export function fixFrom(value: unknown): LocationFix | null {
  if (!isRecord(value)) return null;
  const household = value.household_address;
  // The presence of the key decides, not its value, and all three numbers come from the same
  // record. A latitude from the address is thus never paired with a longitude from beside it.
  const { latitude, longitude, accuracy_m } = isRecord(household) && 'latitude' in household ? household : value;
  const isNumber = (part: unknown): part is number => Number.isFinite(part);
  // Tests for numbers and not for truthiness, since 0 is a valid latitude and longitude. One
  // coordinate alone is no position.
  if (!isNumber(latitude) || !isNumber(longitude)) return null;
  return { latitude, longitude, accuracy_m: isNumber(accuracy_m) ? accuracy_m : null };
}

/**
 * With two nulls each comparison is undefined with undefined, hence true; null against a position
 * already differs in latitude.
 */
export const sameFix = (one: LocationFix | null, other: LocationFix | null): boolean =>
  one?.latitude === other?.latitude && one?.longitude === other?.longitude && one?.accuracy_m === other?.accuracy_m;

/**
 * Without a position the same object comes back, not a copy, and no position keys are added, not
 * even null ones.
 */
export const withFix = (fields: RegistrationFields, fix: LocationFix | null): RegistrationFields =>
  fix ? { ...fields, latitude: fix.latitude, longitude: fix.longitude, accuracy_m: fix.accuracy_m } : fields;

/**
 * The most precise entry wins: a full date, then the shape of the partial one. Only the digits are
 * matched here, not whether the month exists.
 */
export function birthModeFor(fields: RegistrationFields): BirthMode {
  if (!isBlank(fields.date_of_birth)) return 'exact';
  const partial = fields.date_of_birth_partial?.trim() ?? '';
  if (/^\d{4}-\d{2}$/.test(partial)) return 'month-year';
  if (/^\d{4}$/.test(partial)) return 'year';
  // Reached without a usable birth date. A stored age means that the date was not known; with no
  // age either, as on an empty form, the mode starts at the exact date.
  return isBlank(fields.age_years) ? 'exact' : 'unknown';
}

/** The birth field that is still empty, though the mode asks for it. */
export function requiredBirthField(
  mode: BirthMode,
  fields: RegistrationFields,
): 'date_of_birth' | 'date_of_birth_partial' | undefined {
  // An unknown date asks for no birth field, so registrationProblems puts the issue on the age
  // instead.
  if (mode === 'unknown') return undefined;
  const name = mode === 'exact' ? 'date_of_birth' : 'date_of_birth_partial';
  return isBlank(fields[name]) ? name : undefined;
}

/** Has anything been entered? */
export const hasContent = ({ identifiers = {}, ...fields }: RegistrationFields): boolean =>
  [...Object.values(fields), ...Object.values(identifiers)].some(
    (value) => typeof value === 'string' && !isBlank(value),
  );

/** The places where the account registers deaths: of its real projects, or of the one in which it practises. */
export function registrationTargetsFromAccess(
  access: AccessSummary,
  scope: 'normal' | 'training' = 'normal',
): SiteTarget[] {
  // Needed only to look up has_tree. Without a training project the list is empty, no lookup
  // succeeds, and each place is offered as a plain site.
  const projects: Partial<AccessProject>[] =
    scope === 'normal' ? access.projects : access.training?.project ? [access.training.project] : [];
  // One place can yield a single site, one target for each offered unit, or nothing at all.
  return intakeContextFromAccess(access, 'register_death', scope).flatMap((place) => {
    const { project_id: projectId, site_id: siteId, org_units } = place;
    const siteName = place.site_name || siteId;
    const site = { key: `${projectId}:${siteId}`, label: siteName, projectId, siteId, siteName };
    // Where the project has no tree, the site itself is the target and carries no unit.
    if (!projects.find(({ project_id }) => project_id === projectId)?.has_tree) return [site];
    // Compares with false, so a unit that says nothing about being active is still offered.
    const isOffered = (unit: { selectable: boolean } & Partial<Pick<AccessUnit, 'is_active'>>) =>
      unit.selectable !== false && unit.is_active !== false;
    // In a project with a tree the bare site is never a target, so a site whose units are all
    // filtered out disappears from the choice.
    return org_units.filter(isOffered).map(({ org_unit_id: orgUnitId, unit_name }) => {
      const unitName = unit_name || orgUnitId;
      // The unit id extends the site's key, which keeps units of one site apart: site 's' of
      // project 'p' with unit 'u' gives 'p:s:u'.
      return { ...site, key: `${site.key}:${orgUnitId}`, label: `${siteName} · ${unitName}`, orgUnitId, unitName };
    });
  });
}
