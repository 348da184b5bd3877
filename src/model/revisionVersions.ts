// A revision carries every answer of the interview, so it would undo what others have corrected since it began.
import type { Answers, AnswerValue } from './draft';

/** For `JSON.stringify`: a server may keep what an answer says of a photo in another order. */
export const inAnyOrder = (_: string, part: unknown): unknown =>
  typeof part === 'object' && part && !Array.isArray(part) ? Object.fromEntries(Object.entries(part).sort()) : part;

const answerText = (value: AnswerValue) =>
  JSON.stringify(Array.isArray(value) && value.length === 0 ? '' : (value ?? ''), inAnyOrder);

/** By question; a cleared answer is undefined. */
export function changesBetween(before: Answers, after: Answers): Answers {
  const names = Object.keys({ ...before, ...after });
  const changed = names.filter((name) => answerText(before[name]) !== answerText(after[name]));
  return Object.fromEntries(changed.map((name) => [name, after[name]]));
}

/** The form suggests it as soon as its page is opened. */
const SUGGESTED = 'narr_language';

/** Without what the form has suggested in between. */
export function changesGiven(before: Answers, after: Answers): Answers {
  return changesBetween({ ...before, [SUGGESTED]: before[SUGGESTED] || after[SUGGESTED] }, after);
}

/** Whether the interview was no more than read in between. */
export const isOnlyRead = (before: Answers, after: Answers): boolean =>
  Object.keys(changesGiven(before, after)).length === 0;

/** A version of a submitted interview, with the server's hash of its answers. */
export interface InterviewVersion {
  answers: Answers;
  sha256: string | null;
}

/** Whether a version is one of those with these hashes or answers. The server may keep another hash than it was sent. */
export function isKnownVersion(
  { answers, sha256 }: InterviewVersion,
  known: { hashes: readonly (string | null | undefined)[]; answers: readonly Answers[] },
): boolean {
  const isSameHash = known.hashes.some((hash) => hash && hash.toLowerCase() === sha256?.toLowerCase());
  return isSameHash || known.answers.some((one) => Object.keys(changesBetween(one, answers)).length === 0);
}

/** Enters what was changed from `base` to `mine` into `newer`. `both`: questions that `newer` had changed otherwise. */
export function mergeChanges(base: Answers, mine: Answers, newer: Answers): { answers: Answers; both: string[] } {
  const own = changesBetween(base, mine);
  const theirs = changesBetween(base, newer);
  const different = changesBetween(newer, mine);
  const merged = Object.entries({ ...newer, ...own }).filter(([, value]) => value !== undefined);
  return {
    answers: Object.fromEntries(merged),
    both: Object.keys(own).filter((name) => name in theirs && name in different),
  };
}
