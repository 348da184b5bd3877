// Whether one copy of an interview has anything that another one lacks.
import { builtInQuestionnaire } from '../../definitions/builtInQuestionnaire';
import type { Answers } from '../../model/draft';
import { changesBetween } from '../../model/revisionVersions';
import type { StoreHandle } from '../../model/storeHandle';
import { getMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { automaticNames } from '../../store/drafts/prefill';

/** The server adds the outcome. */
export const withoutOutcome = ({ interview_outcome: _, ...answers }: Answers): Answers => answers;

/**
 * Whether the first has an answer that the second lacks, or has lost one that it began with and the second has. What the
 * form works out by itself is none.
 */
export async function hasMore(first: Answers, second: Answers, begunWith: Answers = {}): Promise<boolean> {
  const changes = Object.entries(changesBetween(withoutOutcome(second), withoutOutcome(first)));
  const names = changes.filter(([name, answer]) => (answer ?? begunWith[name]) !== undefined).map(([name]) => name);
  if (names.length === 0) return false;
  const automatic = automaticNames(await builtInQuestionnaire([]));
  return names.some((name) => !automatic.has(name));
}

/** Whether the other copy has changed since `base`, otherwise than the one here. */
export async function isChangedElsewhere(base: Answers, other: Answers, here: Answers): Promise<boolean> {
  const changes = changesBetween(base, other);
  const own = Object.fromEntries(Object.entries(here).filter(([name]) => name in changes));
  return (await hasMore(changes, own)) || hasMore(own, changes);
}

/** Consent that was given after a refusal is news whatever the answers are. */
export const isConsentNew = async (db: StoreHandle, draftId: string): Promise<boolean> =>
  (await getMeta(db, META.resumeAfterConsent + draftId)) === true;
