/** Whether an ICD-11 code may stand as the underlying cause for a deceased of this sex and age. */
import { isRecord, isText } from '../../lib/guards';
import { type AgeGroup, ageGroupForDays, type InterviewAnswers, normalizedAgeDays } from './age';

export type AllowabilityRule = {
  /** "both", "male" or "female". */
  sex: string;
  /** "all", an age group, or "neonate_infant". */
  age: string;
  /**
   * Handed to the coder as the restriction's note when the age has to be confirmed.
   */
  note: string | null;
};

export type AllowabilityPack = {
  schema: number;
  release: string;
  db_revision: string | null;
  count: number;
  sha256: string;
  groups: (AllowabilityRule & { codes: string[] })[];
};

export interface AllowabilityIndex {
  release: string;
  /** Stored with every cause that was judged by these rules. */
  version: string;
  /**
   * Codes of one group share a single rule object, so a rule must not be changed in place.
   */
  codes: ReadonlyMap<string, AllowabilityRule>;
}

/**
 * Undefined means unknown. An unknown sex or age does not restrict the choice of a code that is in
 * the index.
 */
export interface CodingContext {
  ageGroup?: AgeGroup | undefined;
  sex?: 'male' | 'female' | undefined;
}

export type AgeRestriction = { code: string; age_group_selectable: string; restriction_note: string | null };

export type AgeRestrictionConfirmation = AgeRestriction & {
  confirmed_by: string;
  confirmed_at: string;
  doris_warning: string | null;
};

export type AllowabilityVerdict =
  { status: 'ok' } | { status: 'blocked'; message: string } | { status: 'age_confirm'; restriction: AgeRestriction };

/**
 * Turns the pack's groups into one look-up by code. Every flaw it finds throws the same error, so
 * no index is made from a damaged pack. The sex, age and note of a group are taken over without a
 * check.
 */
export function createAllowabilityIndex(pack: unknown): AllowabilityIndex {
  const invalid = () => new Error('allowability_pack_invalid');
  if (!isRecord(pack) || pack.schema !== 1 || !isText(pack.release) || !isText(pack.sha256)) throw invalid();
  if (!Array.isArray(pack.groups)) throw invalid();
  const codes = new Map<string, AllowabilityRule>();
  for (const group of pack.groups as AllowabilityPack['groups']) {
    if (!Array.isArray(group?.codes)) throw invalid();
    const rule = { sex: group.sex, age: group.age, note: group.note };
    // A code that occurs in several groups keeps the rule of the last one.
    for (const code of group.codes) codes.set(code, rule);
  }
  // Compares distinct codes, so a repeated code must be counted once in the pack.
  if (codes.size !== pack.count) throw invalid();
  // Release "2026-01" with a hash that begins "abababababab" gives "2026-01+abababababab"; packs
  // of one release with different hashes can thus be told apart.
  return { release: pack.release, version: `${pack.release}+${pack.sha256.slice(0, 12)}`, codes };
}

const coversAge = (age: string, group: AgeGroup) =>
  age === 'all' || age === group || (age === 'neonate_infant' && (group === 'neonate' || group === 'infant'));

/** `code` is a stem in capitals. The wrong sex blocks it; the wrong age only needs the coder's confirmation. */
export function checkAllowability(
  index: AllowabilityIndex,
  code: string,
  { sex, ageGroup }: CodingContext,
): AllowabilityVerdict {
  const rule = index.codes.get(code);
  // A code without a rule is blocked just like one for the other sex. The sex is compared only
  // when it is known and the rule names one.
  if (!rule || (sex && rule.sex !== 'both' && rule.sex !== sex))
    return { status: 'blocked', message: `${code} is not selectable for this submission.` };
  // Comes after the sex, so a code that is wrong on both counts is blocked and not offered for
  // confirmation.
  if (!ageGroup || coversAge(rule.age, ageGroup)) return { status: 'ok' };
  return { status: 'age_confirm', restriction: { code, age_group_selectable: rule.age, restriction_note: rule.note } };
}

export function codingContextFromInterview(answers: InterviewAnswers): CodingContext {
  // Trimmed and put in lower case, so " Male " counts as male. Any answer besides the two known
  // words leaves the sex unknown instead of failing.
  const sex = isText(answers.Id10019) ? answers.Id10019.trim().toLowerCase() : '';
  return {
    ageGroup: ageGroupForDays(normalizedAgeDays(answers)),
    sex: sex === 'male' || sex === 'female' ? sex : undefined,
  };
}

/**
 * Joins the restriction with who confirmed it and when. Both are passed in, so the function reads
 * no clock or session itself.
 */
export function ageRestrictionConfirmation(
  { code, age_group_selectable, restriction_note }: AgeRestriction,
  confirmedBy: string,
  confirmedAt: string,
  dorisWarning: unknown,
): AgeRestrictionConfirmation {
  // The warning is kept when its text contains the confirmed code; a warning about some other code
  // is stored as null.
  return {
    confirmed_by: confirmedBy,
    confirmed_at: confirmedAt,
    code,
    age_group_selectable,
    restriction_note,
    doris_warning: isText(dorisWarning) && dorisWarning.includes(code) ? dorisWarning : null,
  };
}
