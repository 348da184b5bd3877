export type TaskChain = <T>(task: () => Promise<T>) => Promise<T>;

/** Runs tasks one after another in the order they come; one that fails holds up none behind it. */
export function createTaskChain(): TaskChain {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const run = last.then(task, task);
    last = run.catch(() => {});
    return run;
  };
}
