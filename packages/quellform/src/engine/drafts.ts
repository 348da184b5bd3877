/**
 * An interview in progress as it is stored: the decoder that every stored or received draft passes, draft ids,
 * the browser's draft store, and the answers that a death registration already knows.
 */
import { reduceNationalIdData } from './nationalId';
import { readsAsInstant, WHO_VA_FORM_VERSION } from './rules';
import type { AnswerMap, AnswerValue } from './types';
import { isBlank, isRecord } from './values';

/**
 * Goes into every decoded draft; the decoder refuses any other number, so raising it shuts out
 * drafts stored before.
 */
export const WHO_VA_DRAFT_SCHEMA_VERSION = 1;
/**
 * Part of every storage key. Drafts saved under another prefix would no longer be found.
 */
export const WHO_VA_DRAFT_KEY_PREFIX = 'vir-ur-2022:draft:';

/**
 * The shape that `decodeWhoVaDraft` guarantees: the texts are not blank, both timestamps read as
 * instants, and the answers have passed `reduceNationalIdData`.
 */
export interface WhoVaDraft {
  schemaVersion: typeof WHO_VA_DRAFT_SCHEMA_VERSION;
  formVersion: string;
  id: string;
  instrumentId: string;
  instrumentVersion: string;
  /** The section the interview stands in. */
  currentSection: string;
  createdAt: string;
  updatedAt: string;
  data: AnswerMap;
}

/** Where drafts are kept. Whatever `load` gives passes `decodeWhoVaDraft` before it is used. */
export interface WhoVaDraftStore {
  /**
   * A store may work at once or return a promise, so callers should await every method.
   */
  save(draft: WhoVaDraft): void | Promise<void>;
  load(id: string): unknown;
  remove(id: string): void | Promise<void>;
}

/**
 * Takes the best source at hand: the platform's own UUID, then its random bytes, then Math.random.
 * The last two fill 16 bytes that are turned into a UUID by hand.
 */
export function createDraftId(): string {
  const source = globalThis.crypto as Partial<Crypto> | undefined;
  // Browsers offer `randomUUID` only in secure contexts, so `crypto` can exist without it.
  if (source?.randomUUID) return source.randomUUID();
  const bytes = new Uint8Array(16);
  if (source?.getRandomValues) source.getRandomValues(bytes);
  else for (const at of bytes.keys()) bytes[at] = Math.floor(Math.random() * 256);
  // The marks of a random (version 4) UUID.
  bytes[6] = (Number(bytes[6]) & 0x0f) | 0x40;
  // Keeps the lower six bits and sets the upper two to binary 10, so the fourth group starts with
  // 8, 9, a or b: 0xff becomes 0xbf.
  bytes[8] = (Number(bytes[8]) & 0x3f) | 0x80;
  // Padding keeps two digits per byte, 5 giving '05'; without it the text could fall short of 32
  // digits and the groups would shift.
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  // Cuts off groups of 8, 4, 4 and 4 digits; the remaining 12 form the last group.
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

/**
 * Lists may hold only texts, and numbers must be finite, which rules out NaN. Any other object
 * passes without a look inside, and so does null, whose type is 'object'.
 */
function isAnswerValue(value: unknown): value is AnswerValue {
  if (Array.isArray(value)) return value.every((entry) => typeof entry === 'string');
  return typeof value === 'number'
    ? Number.isFinite(value)
    : ['undefined', 'string', 'boolean', 'object'].includes(typeof value);
}

/**
 * Builds a new draft field by field, so that foreign fields don't survive, and throws at the first
 * thing that is wrong.
 */
export function decodeWhoVaDraft(value: unknown): WhoVaDraft {
  if (!isRecord(value)) throw new Error('Stored WHO VA draft must be an object');
  // A missing or null version counts as the current one, but the text '1' is refused because the
  // comparison is strict.
  const schemaVersion = value.schemaVersion ?? WHO_VA_DRAFT_SCHEMA_VERSION;
  if (schemaVersion !== WHO_VA_DRAFT_SCHEMA_VERSION) {
    throw new Error(`Unsupported WHO VA draft schema version '${String(schemaVersion)}'`);
  }
  // Returns the text as it was found, without trimming it; the error names the field.
  const text = (field: string, found: unknown = value[field]) => {
    if (typeof found !== 'string' || isBlank(found)) throw new Error(`Stored WHO VA draft has an invalid ${field}`);
    return found;
  };
  const draft = {
    id: text('id'),
    instrumentId: text('instrumentId'),
    instrumentVersion: text('instrumentVersion'),
    currentSection: text('currentSection'),
    createdAt: text('createdAt'),
    updatedAt: text('updatedAt'),
  };
  if (!readsAsInstant(draft.createdAt) || !readsAsInstant(draft.updatedAt)) {
    throw new Error('Stored WHO VA draft has invalid timestamps');
  }
  const { data } = value;
  if (!isRecord(data) || !Object.values(data).every(isAnswerValue)) {
    throw new Error('Stored WHO VA draft has invalid answer data');
  }
  // Only a missing form version gets the default. Null goes through `text` and is refused.
  const formVersion = value.formVersion === undefined ? WHO_VA_FORM_VERSION : text('formVersion');
  // The answers are copied first, so the reduction works on a record of its own and not on the
  // caller's.
  return { schemaVersion, formVersion, ...draft, data: reduceNationalIdData({ ...data } as AnswerMap) };
}

/** A synchronous key-value storage of texts, as the browser's local storage is. */
type TextStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/** The storage is looked up when it is used, so that the store can be made where there is none. */
export function createLocalStorageDraftStore(storage?: TextStorage): WhoVaDraftStore {
  // The given storage wins over the browser's. Without either, the error comes with the first
  // save, load or remove.
  const find = () => {
    const found = storage ?? (globalThis.localStorage as TextStorage | undefined);
    if (!found) throw new Error('Local storage is unavailable; provide a WhoVaDraftStore adapter');
    return found;
  };
  const key = (id: string) => WHO_VA_DRAFT_KEY_PREFIX + id;
  return {
    // Written as it is, without a check; a bad draft is found out by `load`.
    save: (draft) => find().setItem(key(draft.id), JSON.stringify(draft)),
    load: (id) => {
      const text = find().getItem(key(id));
      // A missing entry and an empty text both mean that there is no such draft, which is not an
      // error.
      if (!text) return undefined;
      try {
        return decodeWhoVaDraft(JSON.parse(text));
      } catch (cause) {
        // Broken JSON and a refused draft end in the same message with the id; the actual reason
        // is kept as `cause`. The entry itself stays in the storage.
        throw new Error(`Stored WHO VA draft '${id}' is invalid`, { cause });
      }
    },
    remove: (id) => find().removeItem(key(id)),
  };
}

/** What is known before the interview begins; every field may be missing. */
export interface WhoVaPrefill {
  presets?: { hivAidsMortality?: string | undefined; malariaMortality?: string | undefined } | undefined;
  interviewer?:
    | {
        name?: string | undefined;
        age?: number | undefined;
        sex?: string | undefined;
        id?: string | undefined;
        language?: string | undefined;
      }
    | undefined;
  deceased?:
    | {
        givenNames?: string | undefined;
        surname?: string | undefined;
        sex?: string | undefined;
        citizenship?: string | undefined;
        dateOfBirth?: string | undefined;
        ageInYears?: number | undefined;
        dateOfDeath?: string | undefined;
        yearOfDeath?: string | undefined;
      }
    | undefined;
  location?:
    | {
        country?: string | undefined;
        state?: string | undefined;
        district?: string | undefined;
        village?: string | undefined;
        deathPlace?: string | undefined;
      }
    | undefined;
}

/** The questionnaire's oldest child is 11; from 12 years the deceased counts as an adult. */
const LAST_CHILD_YEAR = 11;

/**
 * Turns known facts into answers under the questionnaire's own names. What is missing or blank
 * leaves no answer, so the interview can still ask for it.
 */
export function createWhoVaInitialDataFromPrefill(prefill: WhoVaPrefill): AnswerMap {
  const { presets = {}, interviewer = {}, deceased = {}, location = {} } = prefill;
  const { dateOfBirth, ageInYears, dateOfDeath, yearOfDeath } = deceased;
  // Compared with undefined and null instead of tested for truth, because 0 is an age that was
  // given.
  if (dateOfBirth && ageInYears !== undefined && ageInYears !== null) {
    throw new Error('Provide either deceased.dateOfBirth or deceased.ageInYears, not both');
  }
  if (dateOfDeath && yearOfDeath) {
    throw new Error('Provide either deceased.dateOfDeath or deceased.yearOfDeath, not both');
  }
  const answers: AnswerMap = {};
  // Skips undefined and empty texts, but also 0. A number that may be 0 must therefore be assigned
  // directly.
  const set = (question: string, value: string | number | undefined) => {
    if (value) answers[question] = value;
  };
  set('Id10002', presets.hivAidsMortality);
  set('Id10003', presets.malariaMortality);
  set('Id10010', interviewer.name?.trim());
  // Bypasses `set` so that an age of 0 is kept; undefined is not finite and is skipped.
  if (Number.isFinite(interviewer.age)) answers.Id10010a = interviewer.age;
  set('Id10010b', interviewer.sex);
  set('Id10010c', interviewer.id?.trim());
  set('language', interviewer.language);
  set('Id10017', deceased.givenNames?.trim());
  set('Id10018', deceased.surname?.trim());
  set('Id10019', deceased.sex);
  if (deceased.citizenship) {
    set('Id10051', 'yes');
    set('Id10052', deceased.citizenship);
  }
  // A date of birth answers 'yes' and stands for itself. An age is used only above 11: 12 gives
  // the adult group with 12 years, while 11 gives no answer here.
  if (dateOfBirth) {
    set('Id10020', 'yes');
    set('Id10021', dateOfBirth);
  } else if (ageInYears && ageInYears > LAST_CHILD_YEAR) {
    set('Id10020', 'no');
    set('age_group', 'adult');
    set('age_adult', ageInYears);
  }
  if (dateOfDeath) {
    set('Id10022', 'yes');
    // The date of death goes to one of two questions, depending on whether the date of birth is
    // known.
    set(dateOfBirth ? 'Id10023_a' : 'Id10023_b', dateOfDeath);
  } else if (yearOfDeath) {
    set('Id10022', 'no');
    set('Id10024', yearOfDeath);
  }
  const { country, state, district, village, deathPlace } = location;
  // Trims before filtering, so that a part of mere blanks drops out together with the missing
  // ones.
  const trimmed = (parts: (string | undefined)[]) => parts.map((part) => part?.trim()).filter(Boolean);
  const residence = trimmed([country, state, district, village]).join(', ');
  // An empty residence is filtered out as well, so ' home ' alone gives 'home' without a leading
  // separator. With ' India ', a blank district, 'Rampur' and 'home' the result is 'India, Rampur;
  // home'.
  set('Id10055', trimmed([residence, deathPlace]).join('; '));
  return answers;
}
