// Freezes revised answers for sending at once. Shared with the browser front end.
import { loadWhoCoreRuntime } from '../../definitions/whoCoreRuntime';
import { localDateTimeWithOffset } from '../../lib/deviceTime';
import type { Answers, DraftCompletion } from '../../model/draft';
import type { RevisionSnapshot } from '../../model/revision';
import { sha256Hex } from '../../platform/crypto';

interface SnapshotInput extends Pick<RevisionSnapshot, 'vaSid' | 'reasonCode' | 'generation'> {
  /**
   * The full answers; the national id is reduced here, before anything is frozen.
   */
  data: Answers;
  completion: { valid: boolean; issues: Readonly<DraftCompletion['issues']> };
  /** The revised draft; only these properties are read. */
  draft: {
    startedAt?: string | undefined;
    instrumentVersion: string;
    definitionSha256?: string | undefined;
    definitionExtensions?: readonly string[] | undefined;
  };
}

/**
 * The issue and extension lists are copied, so adding to the caller's lists later does not alter
 * the snapshot. completedAt is the device's time at this call, not a value from the draft, while
 * an absent startedAt or definitionSha256 leaves no key.
 */
export async function createRevisionSnapshot(input: SnapshotInput): Promise<RevisionSnapshot> {
  const { vaSid, reasonCode, data, completion, generation } = input;
  const { startedAt, instrumentVersion, definitionSha256, definitionExtensions } = input.draft;
  const { reduceNationalIdData } = await loadWhoCoreRuntime();
  // Serialised once, after the reduction: the same string is hashed and returned, so text and hash
  // cannot differ, and the full id reaches neither.
  const answersJson = JSON.stringify(reduceNationalIdData(data));
  return {
    vaSid,
    reasonCode,
    answersJson,
    answersSha256: await sha256Hex(answersJson),
    completion: { valid: completion.valid, issues: [...completion.issues] },
    draft: {
      ...(startedAt && { startedAt }),
      completedAt: localDateTimeWithOffset(),
      instrumentVersion,
      ...(definitionSha256 && { definitionSha256 }),
      ...(definitionExtensions && { definitionExtensions: [...definitionExtensions] }),
    },
    generation,
  };
}
