/** The replies of the five ICD-11 guidance calls, and their validation. */
import { createChecks } from '../../lib/check';
import { isFilledText, isRecord, isText, textOrEmpty } from '../../lib/guards';

/** A code that the picker lists, shows or stages. Only search results carry every flag. */
export type PickerItem = {
  /**
   * May be a whole expression such as S&X1/A, which needsBuild then accepts as built even when
   * postcoordination is mandatory.
   */
  code: string;
  title: string;
  uri: string;
  release?: string;
  /** The index term that matched the search. */
  matching_text?: string;
  postcoordination?: boolean;
  /** 2 means mandatory. */
  postcoordination_availability?: unknown;
  related_maternal?: boolean;
  related_perinatal?: boolean;
  has_coding_note?: boolean;
  age_restricted?: true;
  restriction_note?: string;
  /**
   * Only true makes notFinal refuse the code, and it is tested before `leaf`, so an extension that
   * also has subcodes gets the extension message.
   */
  extension?: boolean;
  /** False for a category with more specific codes under it. */
  leaf?: boolean;
};

/** A block or chapter has no code. */
export type DorisOption = { code: string; title: string; uri: string; has_children: boolean; block_uri?: string };

/**
 * Serves both as the source of the type and as the list that axisRule checks at run time. A rule
 * added here passes validation, but toggleOption handles it as a single-value axis until it gets a
 * branch there.
 */
const AXIS_RULES = ['AllowAlways', 'NotAllowed', 'AllowedExceptFromSameBlock'] as const;
export type AxisRule = (typeof AXIS_RULES)[number];

export type DorisAxis = {
  /**
   * The key under which the chosen values are kept, and what is compared with CAUSING_AXIS.
   */
  id: string;
  label: string;
  instruction?: string;
  /**
   * Met by one chosen value; the causing condition axis can also be met by "not known".
   */
  required: boolean;
  allow_multiple_values: AxisRule;
  options: DorisOption[];
  /** Where further values of this axis may be searched. */
  subtree_uris: string[];
  truncated: boolean;
};

export type DorisPostcoordination = {
  stem: DorisOption;
  /**
   * buildExpression collects the values in this order, before it moves the extensions to the
   * front.
   */
  axes: DorisAxis[];
  /** Where one more extension code, outside the axes, may be searched. */
  other_postcoordination: { subtree_uris: string[] } | null;
  truncated: boolean;
};

export type DorisOptionList = { items: DorisOption[]; truncated: boolean };

export type DorisHierarchy = {
  selected: DorisOption;
  ancestors: DorisOption[];
  siblings: DorisOption[];
  children: DorisOption[];
  related_maternal: DorisOption[];
  related_perinatal: DorisOption[];
  truncated: boolean;
};

export type RelatedChapter = 'maternal' | 'perinatal';
/**
 * Unlike has_children, the added flag has no default, so a term without it is refused.
 */
export type DorisRelatedTerm = DorisOption & { requires_postcoordination: boolean };
export type DorisRelated = { composite: DorisOption | null; terms: DorisRelatedTerm[]; truncated: boolean };

/**
 * Missing texts become empty strings and missing lists become empty lists, so a reader needs no
 * checks for absence.
 */
export type DorisDetails = {
  coding_note: string;
  definition: string;
  fully_specified_name: string;
  inclusions: string[];
  exclusions: { code: string; title: string }[];
  truncated: boolean;
};

/**
 * The checks share one error factory and pass it the path of the failing member, which gives
 * messages such as "Invalid DORIS response: axes[0].subtree_uris".
 */
const { array, boolean, guard, lenient, nullable, optional, record, shape, string } = createChecks(
  (path) => new Error(`Invalid DORIS response: ${path}`),
);

/**
 * Judges the list as a whole: an empty one passes, while [1] is refused under the path of the list
 * and not of the entry.
 */
const texts = guard((value): value is string[] => Array.isArray(value) && value.every(isText));

/**
 * An empty code or title is accepted, but the uri must be there: { code: '', title: '' } fails at
 * its uri.
 */
const optionMembers = shape({
  code: string,
  title: string,
  uri: string,
  has_children: optional(boolean),
  block_uri: lenient(string),
});

/**
 * The default comes first in the spread, so a has_children value in the reply overrides it.
 */
export const option = (value: unknown, path: string): DorisOption => ({
  has_children: false,
  ...optionMembers(value, path),
});

const options = (value: unknown, path: string) => array(value, path, option);

/** The reply as a record of schema 1; `list` names a member that must be a list for it to be a reply of this kind. */
function envelope(reply: unknown, path: string, kind: string, list?: string) {
  // The record check has to come first, because the next line reads members of the reply.
  const source = record(reply, path);
  // The version is compared strictly, so 2 and "1" are both refused. These errors name the kind of
  // reply and no path: a postcoordination reply without its axes list fails here, before any
  // member is checked.
  if (source.schema_version !== 1 || (list && !Array.isArray(source[list])))
    throw new Error(`Invalid DORIS ${kind} response.`);
  return source;
}

function axisRule(value: unknown, path: string): AxisRule {
  const name = string(value, path);
  // Returning the found entry rather than `name` gives the narrow type without a cast. An unknown
  // rule such as "Some" throws its own message, which carries no path.
  const rule = AXIS_RULES.find((known) => known === name);
  if (!rule) throw new Error('Invalid DORIS axis rule.');
  return rule;
}

/**
 * The rule stands first, so an axis with an unknown rule is reported for that even when its other
 * members are missing as well.
 */
const axis = shape({
  allow_multiple_values: axisRule,
  id: string,
  label: string,
  instruction: lenient(guard(isFilledText)),
  required: boolean,
  options,
  subtree_uris: texts,
  truncated: boolean,
});

export function parseDorisPostcoordination(reply: unknown): DorisPostcoordination {
  const source = envelope(reply, 'postcoordination', 'postcoordination', 'axes');
  // Null is a valid answer, meaning there is no such search, but an absent member is refused. As
  // it is read before the stem and the axes, its fault is reported ahead of theirs.
  const other = nullable(record)(source.other_postcoordination, 'other_postcoordination');
  return {
    stem: option(source.stem, 'stem'),
    axes: array(source.axes, 'axes', axis),
    other_postcoordination: other && { subtree_uris: texts(other.subtree_uris, 'other_postcoordination.subtree_uris') },
    truncated: boolean(source.truncated, 'truncated'),
  };
}

export function parseDorisOptions(reply: unknown): DorisOptionList {
  // No list is named for the envelope, so a faulty `items` is reported by its path instead.
  const source = envelope(reply, 'postcoordination_options', 'option');
  return { items: options(source.items, 'items'), truncated: boolean(source.truncated, 'truncated') };
}

export function parseDorisHierarchy(reply: unknown): DorisHierarchy {
  const source = envelope(reply, 'hierarchy', 'hierarchy');
  // The name is both the key and the start of the path, so a fault reads like "children[0].uri".
  const list = (name: string) => options(source[name], name);
  return {
    selected: option(source.selected, 'selected'),
    ancestors: list('ancestors'),
    siblings: list('siblings'),
    children: list('children'),
    related_maternal: list('related_maternal'),
    related_perinatal: list('related_perinatal'),
    truncated: boolean(source.truncated, 'truncated'),
  };
}

/**
 * The value is still of unknown type after option has checked it, so isRecord narrows it before
 * the flag is read. Undefined would be refused under the flag's own path.
 */
const relatedTerm = (value: unknown, path: string): DorisRelatedTerm => ({
  ...option(value, path),
  requires_postcoordination: boolean(
    isRecord(value) ? value.requires_postcoordination : undefined,
    `${path}.requires_postcoordination`,
  ),
});

export function parseDorisRelated(reply: unknown): DorisRelated {
  const source = envelope(reply, 'related', 'related', 'terms');
  // The composite may be null but not absent, as with other_postcoordination.
  return {
    composite: nullable(option)(source.composite, 'composite'),
    terms: array(source.terms, 'terms', relatedTerm),
    truncated: boolean(source.truncated, 'truncated'),
  };
}

/**
 * An exclusion without a code is kept with an empty one, but it must have a title to show.
 */
const exclusion = shape({ code: textOrEmpty, title: string });

/** Lenient, except for the exclusions. */
export function parseDorisDetails(reply: unknown): DorisDetails {
  const source = envelope(reply, 'details', 'details');
  // Entries of `inclusions` that aren't text are dropped one by one, whereas one bad exclusion
  // refuses the whole reply with a path such as "exclusions[0].title". A missing exclusions list
  // is simply empty, and `truncated` counts only when it is exactly true.
  return {
    coding_note: textOrEmpty(source.coding_note),
    definition: textOrEmpty(source.definition),
    fully_specified_name: textOrEmpty(source.fully_specified_name),
    inclusions: Array.isArray(source.inclusions) ? source.inclusions.filter(isText) : [],
    exclusions: Array.isArray(source.exclusions) ? array(source.exclusions, 'exclusions', exclusion) : [],
    truncated: source.truncated === true,
  };
}
