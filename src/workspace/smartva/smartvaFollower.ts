// Follows the server's SmartVA run for one case: asks for it once where nobody has, and polls until it has ended.
import type { SmartvaRunState } from '../../coding/contracts/smartva';
import type { CaseApi } from '../../coding/workspaceApi';
import { errorText } from '../../kit/errorText';
import { createStore } from '../../lib/createStore';
import { createLatest } from '../../lib/useLatest';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';

export const SMARTVA_POLL_MS = 3000;

export type SmartvaApi = Pick<CaseApi, 'getSmartvaStatus' | 'runSmartva'>;

export interface KnownSmartva {
  status: SmartvaRunState | undefined;
  canRun: boolean | undefined;
}

export interface SmartvaState extends KnownSmartva {
  /** A run request is out. */
  busy: boolean;
  error: string;
  message: string;
}

const QUIET = { busy: false, error: '', message: '' };

const isPending = (status: SmartvaRunState | undefined) => status === 'queued' || status === 'running';
const isFinished = (status: SmartvaRunState | undefined) => status === 'done' || status === 'failed';
const isAlreadyDone = (error: unknown) =>
  error instanceof ApiError && error.status === 409 && error.code === ErrorCode.ALREADY_DONE;

export function createSmartvaFollower(api: SmartvaApi, vaSid: string, onFinished: () => void) {
  const store = createStore<SmartvaState>({ status: undefined, canRun: undefined, ...QUIET });
  const change = (changes: Partial<SmartvaState>) => store.set({ ...store.get(), ...changes });
  const latest = createLatest();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let following = false;
  let inFlight = false;
  let autoRunTried = false;
  let notified = false;

  /** One request at a time. Its flag is cleared before the answer is handled, so a handler may send the next. */
  function send<Reply>(
    request: () => Promise<Reply>,
    onReply: (reply: Reply) => void,
    onError: (error: unknown) => void,
  ) {
    if (!following || inFlight) return;
    const isCurrent = latest.watch();
    const settle =
      <Value>(handle: (value: Value) => void) =>
      (value: Value) => {
        if (!isCurrent()) return;
        inFlight = false;
        handle(value);
      };
    inFlight = true;
    request().then(settle(onReply), settle(onError));
  }

  function follow(status: SmartvaRunState, isNews: boolean) {
    clearTimeout(timer);
    if (isPending(status)) {
      notified = false;
      timer = setTimeout(read, SMARTVA_POLL_MS);
    } else if (isFinished(status) && isNews && !notified) {
      notified = true;
      onFinished();
    }
  }

  function read() {
    send(
      () => api.getSmartvaStatus(vaSid),
      ({ status, can_run }) => {
        const before = store.get().status;
        change({ status, canRun: can_run, error: '' });
        // A run may also start and end between two looks at it.
        follow(status, before !== undefined && !isFinished(before));
        if (status !== 'not_requested' || !can_run || autoRunTried) return;
        autoRunTried = true;
        run(false);
      },
      (error) => change({ error: errorText(error) }),
    );
  }

  function run(regenerate = store.get().status === 'done'): void {
    if (isPending(store.get().status) || !store.get().canRun) return;
    send(
      () => {
        change({ ...QUIET, busy: true });
        return api.runSmartva(vaSid, regenerate);
      },
      ({ status }) => {
        change({ status, busy: false, message: 'SmartVA has been queued.' });
        follow(status, true);
      },
      (error) => {
        change({ busy: false, error: isAlreadyDone(error) ? '' : errorText(error) });
        if (isAlreadyDone(error)) read();
      },
    );
  }

  /** Starts from what the workspace says, and returns the function that stops it. */
  function start(known: KnownSmartva, askServer: boolean): () => void {
    change({ ...known, ...QUIET });
    following = askServer;
    read();
    return () => {
      latest.cancel();
      clearTimeout(timer);
      following = false;
      inFlight = false;
    };
  }

  /** A failed request has ended the polling. */
  function retry(): void {
    if (store.get().error) read();
  }

  return { store, start, run, retry, learn: (known: Partial<KnownSmartva>) => change(known) };
}
