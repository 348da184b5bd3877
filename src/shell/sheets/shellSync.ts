/** The selected account's unsent work, and the two runs that a user starts by hand: Send now and Refresh. */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { refreshAccessSummaryForAction } from '../../accounts/accessRefresh';
import { readNotificationState } from '../../accounts/notificationState';
import { useAppState } from '../../app-state/appState';
import { errorText } from '../../kit/errorText';
import type { SyncSummary } from '../../kit/shellContext';
import { useToast } from '../../kit/toasts';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { ApiError, OfflineError, SignInRequiredError } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { isOffline } from '../../server/network';
import { isUnlocked, openInterviewerDb, unsentWork } from '../../store/db/interviewerDb';
import { refreshCases } from '../../sync/reference/caseList';
import { refreshAuthorizedProjectDefinitions } from '../../sync/reference/projectDefinitions';
import { refreshReferenceData } from '../../sync/reference/referenceData';

/**
 * The text becomes the last result and the toast. failed marks a run that finished but had items
 * refused; a run that breaks off throws instead.
 */
type Run = (userId: string, db: StoreHandle) => Promise<{ text: string; failed?: boolean }>;
type Summary = Pick<SyncSummary, 'work' | 'lastAt' | 'result'>;

const NOTHING_KNOWN: Summary = { work: null, lastAt: null, result: null };

/** Changing between these screens changes nothing on the phone. */
const WORK_LISTS: readonly string[] = ['/worklist', '/coding', '/reviewing'];

/** What is known of one user is gone at once when another is selected, and what arrives late for the first is dropped. */
function useSummary(userId: string | null) {
  const [{ owner, summary }, setState] = useState({ owner: userId, summary: NOTHING_KNOWN });
  // Setting state during render makes React render again at once with the new owner, before
  // anything is painted. The comparison stops it from looping.
  if (owner !== userId) setState({ owner: userId, summary: NOTHING_KNOWN });
  // Bound to the user it was created for. If A's count arrives after B was selected, state.owner
  // is B, the state is returned unchanged and the late answer is lost, as it should be.
  const change = useCallback(
    (next: (summary: Summary) => Partial<Summary>) =>
      setState((state) =>
        state.owner === userId ? { ...state, summary: { ...state.summary, ...next(state.summary) } } : state,
      ),
    [userId],
  );
  // Covers the render pass in which the owner is still the previous user.
  return [owner === userId ? summary : NOTHING_KNOWN, change] as const;
}

export function useShellSync(account: AccountRecord | undefined, route: string) {
  const userId = account?.user_id ?? null;
  const standalone = account?.standalone === true;
  const collects = account?.collection_access === true;
  const { lockVersion, offline, dataChanged, syncAccount, reload } = useAppState();
  const { show } = useToast();
  const [summary, change] = useSummary(userId);
  const [busy, setBusy] = useState(false);
  // A ref beside the busy state, because state changes only with the next render: a second tap
  // before that would still see busy as false.
  const running = useRef(false);
  const latestCount = useRef(0);
  // Infinity means that no failure is waiting to be cleared, as no sync time is greater. The
  // result of a successful run therefore stays.
  const failedAt = useRef(Number.POSITIVE_INFINITY);

  // Several recounts can overlap. Each takes a number, and only the holder of the latest may set
  // the work: if turn 1 answers after turn 2 has started, its count is dropped. No account, a
  // locked store or a failed read all give null, which means unknown and not zero.
  const recount = useCallback(async () => {
    latestCount.current += 1;
    const turn = latestCount.current;
    const counted = (work: Summary['work']) => {
      if (turn === latestCount.current) change(() => ({ work }));
    };
    try {
      if (!userId || !isUnlocked(userId)) return counted(null);
      counted((await unsentWork(userId)) ?? null);
      const synced = (await readNotificationState(userId))?.lastSuccessfulFullSyncAt;
      // Takes the later of the two times, so an older stored sync time cannot replace the one that
      // a run by hand has just set.
      if (synced) change(({ lastAt }) => ({ lastAt: Math.max(lastAt ?? 0, synced) }));
      // The app has synced by itself since: the failure is over.
      if (synced && synced > failedAt.current) change(() => ({ result: null }));
    } catch {
      counted(null);
    }
  }, [userId, change]);

  // The work lists share one value, so moving from '/worklist' to '/coding' starts no recount,
  // while moving to '/case' does.
  const place = WORK_LISTS.includes(route) ? 'work lists' : route;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these can have changed what is unsent
  useEffect(() => {
    // As busy is among the dependencies, each run recounts when it starts and again when it ends.
    void recount();
  }, [recount, place, lockVersion, busy]);

  // The frame around both runs: one at a time, with the store opened, the outcome recorded and
  // shown, and the data announced as changed however it ends. It does not throw for a failed run;
  // the user is told by toast.
  const run = useCallback(
    async (work: Run) => {
      if (!userId || running.current) return;
      running.current = true;
      setBusy(true);
      try {
        const { text, failed = false } = await work(userId, await openInterviewerDb(userId));
        failedAt.current = Number.POSITIVE_INFINITY;
        change(() => ({ result: text, lastAt: Date.now() }));
        show({ kind: failed ? 'error' : 'success', text });
      } catch (error) {
        // Lack of network is no failure: the last result and failedAt stay as they were. The
        // return still passes through finally, so busy is released.
        if (error instanceof OfflineError) {
          show({ kind: 'info', text: t('offlineSendNow') });
          return;
        }
        const text = errorText(error);
        failedAt.current = Date.now();
        // The sheet keeps only the first line, while the toast shows the whole text.
        change(() => ({ result: text.split('\n', 1)[0] ?? text }));
        show({ kind: 'error', text });
        await reload().catch(() => {});
      } finally {
        // Also after a failure: a part may have been sent before it.
        dataChanged();
        running.current = false;
        setBusy(false);
      }
    },
    [userId, change, show, dataChanged, reload],
  );

  const sendNow = useCallback(async () => {
    if (standalone) return show({ kind: 'info', text: t('standaloneWarning') });
    // Asks for the network at the moment of the tap, so the answer does not depend on the last
    // render.
    if (isOffline()) return show({ kind: 'info', text: t('offlineSendNow') });
    await run(async (user, db) => {
      // With sent 3, failed 1 and remaining 1 the run counts as completed, but its toast has the
      // error kind because failed is above 0.
      const { sent, failed, remaining } = (await syncAccount(user, db)).sync;
      return { text: t('syncResult', { sent, failed, remaining }), failed: failed > 0 };
    });
  }, [standalone, show, run, syncAccount]);

  const refreshNow = useCallback(async () => {
    if (standalone) return show({ kind: 'info', text: t('standaloneWarning') });
    await run(async (user, db) => {
      if (collects) {
        // The order matters: the pack that this returns is needed for the project definitions. If
        // a step throws, the later ones do not run and run() reports the error.
        const pack = await refreshReferenceData(user, db, { force: true });
        await refreshAuthorizedProjectDefinitions(user, db, pack);
        await refreshCases(user, db);
      } else {
        // Without interviews the phone keeps nothing of the server but what the account may do.
        await refreshAccessSummaryForAction(user).catch((error: unknown) => {
          // Nobody typed a password here: the session has ended.
          throw error instanceof ApiError && error.status === 401 ? new SignInRequiredError() : error;
        });
      }
      return { text: t('refreshed') };
    });
  }, [standalone, collects, show, run]);

  // Memoised so that users of the context get a new object only when the summary, busy or offline
  // has changed.
  const sync = useMemo<SyncSummary>(() => ({ ...summary, busy, offline }), [summary, busy, offline]);
  return { sync, recount, sendNow, refreshNow };
}
