import { useEffect, useRef, useState } from 'react';
import { errorText } from '../kit/errorText';
import { t } from '../language/i18n';
import type { JsonObject } from '../lib/guards';
import { useInFront } from '../lib/useInFront';
import { useLoad } from '../lib/useLoad';
import { ApiError } from '../model/errors';
import { ErrorCode } from '../server/errorCodes';
import { ALLOCATION_LOST } from '../workspace/allocationLost';
import { availabilityKey, loadPage, queueAvailability } from './queueLoads';
import {
  codingStatsOf,
  hasCasesToPick,
  modesOf,
  prefersHistory,
  QUEUE_MAX_OFFSET,
  QUEUE_PAGE_SIZE,
  type QueuePosition,
  type TrainingQueue,
} from './queueRules';
import { type PositionProps, useQueuePosition } from './useQueuePosition';

export interface QueueProps extends PositionProps {
  /** Every change reloads the page. */
  reloadKey?: unknown;
  trainingQueue?: TrainingQueue | undefined;
}

export interface QueueMessage {
  text: string;
  success?: true;
}

export type Queue = ReturnType<typeof useQueue>;

const FIRST_AVAILABLE = { showHistory: false, offset: 0 };
const FIRST_HISTORY = { showHistory: true, offset: 0 };

function queueErrorText(error: unknown, trainingQueue: TrainingQueue | undefined): string {
  if (error instanceof ApiError && error.code === ErrorCode.HELD_BY_ANOTHER) return t('codeNowHeldByAnother');
  if (error instanceof Error && error.message === ALLOCATION_LOST) return error.message;
  const isClosed =
    error instanceof ApiError &&
    [400, 403].includes(error.status) &&
    (error.code === ErrorCode.FORBIDDEN || error.code === ErrorCode.INVALID_REQUEST);
  return isClosed && trainingQueue === 'own' ? t('errTrainingQueue') : errorText(error);
}

/** The last value that was there, for as long as `owner` stays the same. */
function useRemembered<Value>(owner: readonly unknown[], value: Value | undefined): Value | undefined {
  const [kept, setKept] = useState({ owner, value });
  const remembered = value ?? (kept.owner.every((part, at) => part === owner[at]) ? kept.value : undefined);
  if (remembered !== kept.value) setKept({ owner, value: remembered });
  return remembered;
}

/** What the queue shows. A page and the check of the held case always load together. */
export function useQueue(props: QueueProps) {
  const { api, mode, historyCache, historyIdentity, reloadKey, trainingQueue, initialView } = props;
  const { projects, renewProjects, position, move } = useQueuePosition(props);
  const { projectId, showHistory, offset } = position;
  const isCoding = mode === 'coding';
  const [reloads, setReloads] = useState(0);
  const [outcome, setOutcome] = useState<QueueMessage & { api: unknown; projectId: string | undefined }>();
  const textOf = (error: unknown) => queueErrorText(error, trainingQueue);

  const inFront = useInFront();

  /** Changes whenever what is in flight becomes stale. */
  const round = [api, mode, position, historyCache, historyIdentity, reloadKey, reloads, inFront];
  const key = projects && inFront ? round : null;
  const page = useLoad(key, (isCurrent) => loadPage(props, position, isCurrent), { errorText: textOf });
  const allocation = useLoad(key, isCoding ? api.getCodingAllocation : api.getReviewerAllocation, {
    errorText: textOf,
  });
  // Else a coder who began without a network could choose only among the projects on the phone, or none.
  const isReached = page.data?.stats !== undefined;
  useEffect(() => {
    if (isReached && projects?.isStandIn) void renewProjects();
  }, [isReached, projects, renewProjects]);

  const held = allocation.data ?? undefined;
  const lastHeld = useRemembered([api, mode], held?.va_sid);
  const details = useLoad(lastHeld ? [api, mode, lastHeld] : null, async () => {
    return (await api.getWorkspace(lastHeld ?? '', mode)).case;
  });

  const stats = useRemembered<JsonObject>([api, mode, projectId], page.data?.stats);
  // Of either training queue: one that fails to load must still let its user go back to the other.
  const trainingStats = useRemembered<JsonObject>([mode], page.data?.stats);
  const codingStats = isCoding ? codingStatsOf(stats) : undefined;
  const known = queueAvailability.get(availabilityKey(mode, projectId));
  const modes = codingStats
    ? modesOf(codingStats)
    : { pick: !projects?.fromCache && (known?.pick ?? false), random: known?.random ?? true };

  const couldPick = useRef(modes.pick || showHistory);
  useEffect(() => {
    if (!codingStats) return;
    queueAvailability.set(availabilityKey(mode, projectId), modesOf(codingStats));
    const canPick = hasCasesToPick(codingStats);
    if (!showHistory && prefersHistory(codingStats)) move(FIRST_HISTORY);
    else if (showHistory && canPick && !couldPick.current) move(FIRST_AVAILABLE);
    couldPick.current = canPick;
  }, [codingStats, mode, projectId, showHistory, move]);

  const cachedAt = page.data?.cachedHistoryAt;
  const wasInFront = useRef(false);
  const showedCache = useRef(false);
  useEffect(() => {
    if (inFront) {
      wasInFront.current = true;
      if (!page.loading) showedCache.current = cachedAt !== undefined;
    } else if (wasInFront.current) {
      setOutcome(undefined);
      // Offline the available tab drops the cached history, and "Copy details" on that history leaves the app.
      if (isCoding && !showedCache.current) move(FIRST_AVAILABLE);
    }
  }, [inFront, isCoding, move, page.loading, cachedAt]);

  // Not bound to the tab: the counts that follow an action may turn it, and the user's own moves clear the message.
  const told = outcome?.api === api && outcome.projectId === projectId ? outcome : undefined;
  const loadFailure = page.error ?? (page.loading || cachedAt ? undefined : allocation.error);
  // A failed action's message outlasts the reload that follows it; a success gives way to that reload's failure.
  const message: QueueMessage | undefined = told && !told.success ? told : (loadFailure ?? told);

  const go = (change: Partial<QueuePosition>) => {
    setOutcome(undefined);
    move(change);
  };
  const reload = () => setReloads((count) => count + 1);

  return {
    ...position,
    position,
    mode,
    round,
    projects,
    stats,
    trainingStats,
    codingStats,
    modes,
    rows: page.data?.rows,
    cachedAt,
    message,
    loading: inFront && (!projects || page.loading),
    held,
    heldCase: held && details.data,
    /** The server has said which case the user holds, if any. */
    verified: allocation.data !== undefined,
    hasNext: page.data?.hasMore === true && offset < QUEUE_MAX_OFFSET,

    previous: () => go({ offset: Math.max(0, offset - QUEUE_PAGE_SIZE) }),
    next: () => go({ offset: Math.min(QUEUE_MAX_OFFSET, offset + QUEUE_PAGE_SIZE) }),
    chooseTab(isHistory: boolean) {
      // The first counts must not undo a choice that was made before they came.
      couldPick.current ||= isHistory;
      go({ showHistory: isHistory, offset: 0 });
    },
    chooseProject: (id: string | undefined) =>
      go({ projectId: id, offset: 0, showHistory: initialView?.showHistory === true }),
    refreshCases() {
      go(FIRST_AVAILABLE);
      reload();
    },
    clearMessage: () => setOutcome(undefined),
    succeed(text: string) {
      setOutcome({ api, projectId, text, success: true });
      reload();
    },
    failAction(error: unknown) {
      setOutcome({ api, projectId, text: textOf(error) });
      if (isCoding) move(FIRST_AVAILABLE);
      reload();
    },
  };
}
