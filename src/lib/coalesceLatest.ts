/**
 * Runs one write at a time and keeps only the latest value waiting. Everybody is told the outcome of the write that
 * carried their value or a later one.
 */
export function coalesceLatest<Value>(write: (value: Value) => Promise<unknown>): (value: Value) => Promise<void> {
  interface Run {
    value: Value;
    callers: { resolve: () => void; reject: (error: unknown) => void }[];
  }
  let running = false;
  let waiting: Run | undefined;

  async function start({ value, callers }: Run): Promise<void> {
    running = true;
    try {
      await write(value);
      for (const { resolve } of callers) resolve();
    } catch (error) {
      for (const { reject } of callers) reject(error);
    }
    running = false;
    const next = waiting;
    waiting = undefined;
    if (next) void start(next);
  }

  return (value) =>
    new Promise((resolve, reject) => {
      const caller = { resolve, reject };
      if (!running) void start({ value, callers: [caller] });
      else waiting = { value, callers: [...(waiting?.callers ?? []), caller] };
    });
}
