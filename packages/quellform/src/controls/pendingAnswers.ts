/**
 * Text that stands in a field but is not an answer yet. Whoever saves, moves on or checks the answers flushes it first,
 * so that nothing typed is lost.
 */

/** One function for each shown field that holds such text; shared by all forms and control sets. */
export const pendingTextCommits = new Set<() => void>();

export const flushPendingAnswers = (): void => {
  for (const commit of [...pendingTextCommits]) commit();
};
