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

/** One function for each control that records; it tells whether the recording has become the answer. */
export const recordingFinishers = new Set<() => Promise<boolean>>();

export const isRecording = (): boolean => recordingFinishers.size > 0;

/**
 * Stops and stores what is being recorded, and waits until it is the answer. False when a recording could not be kept;
 * its control then says so.
 */
export const finishRecordings = async (): Promise<boolean> => {
  const kept = await Promise.all([...recordingFinishers].map((finish) => finish()));
  return kept.every(Boolean);
};
