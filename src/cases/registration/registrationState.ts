// What the registration screen holds while a death is entered or corrected, and what follows from it.
import type { RegistrationFields } from '../../model/cases';
import type { ConsentConfig, ConsentRecord } from '../../model/consent';
import type { IdentifierType } from '../../model/identifiers';
import type { StoreHandle } from '../../model/storeHandle';
import { coveredFieldsOf, interviewConsentGate, registrationConsentGate } from '../../store/consent/consentStore';
import type { LocationFix } from '../fields/locationFix';
import type { SiteTarget } from '../fields/sitePicker';
import type { BirthMode, RegistrationFieldName } from './registrationFields';
import { type KnownProjects, NO_PLACES, type RegistrationPlaces } from './registrationPlaces';

/** A new registration; one that still waits on the phone; one that the server holds. */
export type RegistrationMode = 'new' | 'queued' | 'server';

/** A registration as the server last gave it. */
export interface ServerRegistration {
  fields: RegistrationFields;
  fix: LocationFix | null;
  updatedAt?: string | undefined;
}

/** Text keys by field. */
export type FieldIssues = Partial<Record<RegistrationFieldName, string | undefined>>;

export interface RegistrationState {
  /** False until the form shows what it is to begin with. */
  ready: boolean;
  db?: StoreHandle | undefined;
  /** What the server or the phone has to say is still being read. */
  isLoading: boolean;
  known: KnownProjects;
  places: RegistrationPlaces;
  projectId?: string | undefined;
  target?: SiteTarget | undefined;

  fields: RegistrationFields;
  location: LocationFix | null;
  birthMode: BirthMode;
  /** An unlikely age waits to be confirmed; then the save goes on. */
  ageQuestion?: { startAfter: boolean } | undefined;
  server?: ServerRegistration | undefined;

  issues: FieldIssues;
  identifierErrors: Record<string, string>;
  /** What must be known before anything is written: why nothing can be saved, or what the server did not accept. */
  opening: string;
  /** What came of the last attempt to save. */
  message: string;
  /** The last registration was saved while the user was elsewhere. */
  saved: boolean;
  saving: boolean;
  readOnly: boolean;

  identifierTypes: IdentifierType[];
  identifiersEditable: boolean;
  consentConfig?: ConsentConfig | undefined;
  consent?: ConsentRecord | undefined;
  refusal: { age: string; sex: string };
  informant: InformantRules;
}

interface InformantRules {
  /** Fields that the respondent's consent covers. */
  covered: readonly string[];
  /** There is a notice with which consent can be asked. */
  canAsk: boolean;
  /** The covered fields may be filled. */
  isOpen: boolean;
  /** Something covered was entered, and nobody agreed to it. */
  consentNeeded: boolean;
}

const EMPTY_FIELDS: RegistrationFields = { deceased_name: '', deceased_sex: '', date_of_death: '' };

/** An empty form. */
export const EMPTY_FORM = {
  fields: EMPTY_FIELDS,
  location: null,
  birthMode: 'exact',
  ageQuestion: undefined,
  issues: {},
  identifierErrors: {},
  message: '',
} satisfies Partial<RegistrationState>;

export const START: RegistrationState = {
  ...EMPTY_FORM,
  ready: false,
  isLoading: true,
  known: {},
  places: NO_PLACES,
  opening: '',
  saved: false,
  saving: false,
  readOnly: false,
  identifierTypes: [],
  identifiersEditable: true,
  refusal: { age: '', sex: '' },
  informant: { covered: [], canAsk: false, isOpen: false, consentNeeded: false },
};

const textOf = (fields: RegistrationFields | undefined, name: string): string => {
  const value = (fields as Record<string, unknown> | undefined)?.[name];
  return typeof value === 'string' ? value : '';
};

/** The identifiers that the form asks for. */
export const shownIdentifiers = (
  { identifierTypes, identifiersEditable }: Pick<RegistrationState, 'identifierTypes' | 'identifiersEditable'>,
  mode: RegistrationMode,
): IdentifierType[] => (mode !== 'server' || identifiersEditable ? identifierTypes : []);

/** The very same rules while nothing about them changes, so that a keystroke doesn't re-render their users. */
export function informantRules(state: RegistrationState, mode: RegistrationMode): InformantRules {
  const { fields, server, consent, consentConfig } = state;
  const canAsk = registrationConsentGate(consentConfig).state === 'ask';
  // A project without consent may have no notice, and then nobody could ever be asked.
  const isFree = !canAsk && interviewConsentGate(consentConfig).state === 'off';
  const covered = isFree ? [] : coveredFieldsOf(consentConfig);
  const isGranted = consent?.envelope.decision === 'granted';
  const isEntered = covered.some((name) => {
    const text = textOf(fields, name);
    return text.trim() !== '' && (mode !== 'server' || text !== textOf(server?.fields, name));
  });
  const rules: InformantRules = {
    covered,
    canAsk,
    isOpen: isFree || isGranted || mode === 'server' || (isEntered && !consent),
    consentNeeded: isEntered && !isGranted && (mode !== 'server' || consentConfig?.consent_required === true),
  };
  return JSON.stringify(rules) === JSON.stringify(state.informant) ? state.informant : rules;
}
