/**
 * What stands in a control but is not an answer yet. Whoever saves, moves on or checks the answers flushes typed text
 * first; whoever takes the form off the screen without being asked to, as a lock does, finishes recordings before it
 * saves. So nothing is lost.
 */

/** One function for each shown field that holds such text; shared by all forms and control sets. */
export const pendingTextCommits = new Set<() => void>();

export const flushPendingAnswers = (): void => {
  for (const commit of [...pendingTextCommits]) commit();
};

/** One for each control that records, or holds what could not be stored; it tells whether that has become the answer. */
export const attachmentFinishers = new Set<() => Promise<boolean>>();

/** Pictures and files between the camera and their answers; each tells whether it was kept. */
export const attachmentsUnderWay = new Set<Promise<boolean>>();

/** Whether `finishRecordings` has anything to do. */
export const hasUnfinishedAttachments = (): boolean => attachmentFinishers.size + attachmentsUnderWay.size > 0;

/**
 * Stops and stores what is being recorded, waits for pictures that are being taken in, and ends when all of it is
 * answered. False when something could not be kept; fails when it is still there and may be stored later. Its control
 * says so in both cases.
 */
export const finishRecordings = async (): Promise<boolean> => {
  const ends = await Promise.allSettled([
    ...attachmentsUnderWay,
    ...[...attachmentFinishers].map((finish) => finish()),
  ]);
  for (const end of ends) if (end.status === 'rejected') throw end.reason;
  return ends.every((end) => end.status === 'fulfilled' && end.value);
};
