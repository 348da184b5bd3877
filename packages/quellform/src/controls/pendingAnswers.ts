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

/** One function for each shown recording control. */
export const recordingFinishers = new Set<() => Promise<void>>();

/** Stops and stores what is being recorded, and waits until it is the answer. A failure shows at its control. */
export const finishRecordings = async (): Promise<void> => {
  await Promise.all([...recordingFinishers].map((finish) => finish()));
};
