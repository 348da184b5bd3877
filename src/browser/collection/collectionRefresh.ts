/** Orders the refreshes of the collection page: a burst of notifications costs one running and one more. */
import { singleFlight } from '../../lib/singleFlight';
import { runAsBackground } from '../../server/api';

export interface RefreshHost {
  /** Loads and shows the lists; false when one of them failed. Never rejects. `asked`: by the user. */
  load(asked: boolean): Promise<boolean>;
  /** The latest notification generation. */
  generation(): number;
  acknowledge(generation: number): void;
  /** False once the page was left or has another session. */
  isCurrent(): boolean;
}

export function createCollectionRefresh(host: RefreshHost) {
  const flights = singleFlight<boolean>();
  let acknowledged = 0;
  let pending = 0;
  let loop: Promise<void> | undefined;

  /** Joins a refresh in flight, which covers only the notifications that had arrived when it began. */
  const refresh = (asked = true): Promise<boolean> =>
    flights.run(async () => {
      const revision = host.generation();
      if (!(await host.load(asked)) || !host.isCurrent()) return false;
      acknowledged = Math.max(acknowledged, revision);
      host.acknowledge(revision);
      return true;
    });

  async function catchUp(): Promise<void> {
    while (pending > acknowledged && host.isCurrent()) {
      pending = 0;
      // A refresh that is joined stays the user's own. One that fails waits for the next notification.
      const flight = flights.running() ?? runAsBackground(() => refresh(false));
      if (await flight) pending = Math.max(pending, host.generation());
    }
    loop = undefined;
  }

  async function notified(generation: number): Promise<void> {
    if (generation <= acknowledged || !host.isCurrent()) return;
    pending = Math.max(pending, generation);
    loop ??= catchUp();
    await loop;
  }

  return { refresh, notified };
}
