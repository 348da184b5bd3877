// Hashes of the answers that the server may have of an interview and that sending it may replace: what went there from this
// phone, also when no reply came back, and what its interviewer was told of.
import type { Answers } from '../../model/draft';
import { changesBetween, inAnyOrder } from '../../model/revisionVersions';
import type { StoreHandle } from '../../model/storeHandle';
import { sha256HexSync } from '../../platform/crypto';
import { getMeta, setMeta } from '../db/meta';
import { META } from '../db/metaKeys';

const KEPT = 20;

/**
 * A server may keep the answers in another order, add the outcome, and tell another hash of them, or none: this one stays
 * the same.
 */
export const hashInAnyOrder = ({ interview_outcome: _, ...answers }: Answers): string =>
  sha256HexSync(JSON.stringify(Object.entries(changesBetween({}, answers)).sort(), inAnyOrder));

/** Undefined when the phone never tried to send the interview. */
export const knownVersions = (db: StoreHandle, draftId: string): Promise<string[] | undefined> =>
  getMeta<string[]>(db, META.knownVersions + draftId);

export async function noteVersions(db: StoreHandle, draftId: string, hashes: readonly string[]): Promise<void> {
  const known = (await knownVersions(db, draftId)) ?? [];
  const others = known.filter((hash) => !hashes.includes(hash));
  await setMeta(db, META.knownVersions + draftId, [...others, ...hashes].slice(-KEPT));
}

/**
 * The server has this version now, or one from elsewhere that the phone took over: what was sent before can only come back
 * when somebody puts it back.
 */
export async function forgetEarlierVersions(db: StoreHandle, draftId: string, hash?: string): Promise<void> {
  const known = (await knownVersions(db, draftId)) ?? [];
  await setMeta(db, META.knownVersions + draftId, hash ? known.slice(Math.max(0, known.indexOf(hash))) : []);
}
