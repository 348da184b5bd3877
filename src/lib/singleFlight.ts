export interface SingleFlight<Result> {
  /** Starts the task, or joins the one that is running under the same key. */
  run(task: () => Promise<Result>, key?: unknown): Promise<Result>;
  running(key?: unknown): Promise<Result> | undefined;
}

/** Concurrent callers share one promise. Nothing is cached: once it has settled, the next call starts anew. */
export function singleFlight<Result>(): SingleFlight<Result> {
  const flights = new Map<unknown, Promise<Result>>();
  return {
    run(task, key) {
      const flight = flights.get(key) ?? task().finally(() => flights.delete(key));
      flights.set(key, flight);
      return flight;
    },
    running: (key) => flights.get(key),
  };
}
