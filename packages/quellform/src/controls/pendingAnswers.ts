/**
 * What stands in a control but is not an answer yet. Whoever saves, moves on or checks the answers flushes typed text
 * first; whoever takes the form off the screen without being asked to, as a lock does, finishes recordings before it
 * saves. So nothing is lost.
 */
import type { ValidationIssue } from '../engine/types';

/** One function for each shown field that holds such text; shared by all forms and control sets. */
export const pendingTextCommits = new Set<() => void>();

export const flushPendingAnswers = (): void => {
  for (const commit of [...pendingTextCommits]) commit();
};

/**
 * What to say of each question whose entry is half done, such as a year without its month. It is said only when the
 * interviewer goes on, as the rest may still follow.
 */
export const halfEntries = new Map<string, ValidationIssue>();

/**
 * One for each control that records, or holds what could not be stored, with its question; it tells whether that has
 * become the answer.
 */
export const attachmentFinishers = new Map<() => Promise<boolean>, string>();

/** Pictures and files between the camera and their answers, with their questions; each tells whether it was kept. */
export const attachmentsUnderWay = new Map<Promise<boolean>, string>();

/** Whether `finishRecordings` has anything to do. */
export const hasUnfinishedAttachments = (): boolean => attachmentFinishers.size + attachmentsUnderWay.size > 0;

const endAttachments = () =>
  Promise.all(
    [
      ...attachmentsUnderWay,
      ...[...attachmentFinishers].map(([finish, question]) => [finish(), question] as const),
    ].map(async ([end, question]) => {
      const [result] = await Promise.allSettled([end]);
      return { question, result };
    }),
  );

/**
 * Stops and stores what is being recorded, waits for pictures that are being taken in, and ends when all of it is
 * answered. False when something could not be kept; fails when it is still there and may be stored later. Its control
 * says so in both cases.
 */
export const finishRecordings = async (): Promise<boolean> => {
  const ends = await endAttachments();
  for (const { result } of ends) if (result.status === 'rejected') throw result.reason;
  return ends.every(({ result }) => result.status === 'fulfilled' && result.value);
};

/** Does the same without failing, and gives the question of a file that was not kept. */
export const finishAttachments = async (): Promise<string | undefined> =>
  (await endAttachments()).find(({ result }) => result.status === 'rejected' || !result.value)?.question;
