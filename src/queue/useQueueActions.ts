import { useEffect, useRef, useState } from 'react';
import type { WorkspaceIdentity } from '../coding/contracts/workspace';
import type { WorkspaceApi } from '../coding/workspaceApi';
import { t } from '../language/i18n';
import { useLatest } from '../lib/useLatest';
import { ApiError } from '../model/errors';
import { forgetEntries } from '../store/drafts/caseEntries';
import { ALLOCATION_LOST } from '../workspace/allocationLost';
import type { Queue } from './useQueue';
import { useReleaseQuestion } from './useReleaseQuestion';

export type QueueActions = ReturnType<typeof useQueueActions>;

const RELEASED = {
  coding: 'Coding case released.',
  reviewing: 'Review case released. Step 1 is kept; NQA and Social Autopsy are cleared.',
};

/** Taking, opening and releasing cases, one action at a time. Another page or a reload drops the one under way. */
export function useQueueActions(api: WorkspaceApi, queue: Queue, onOpen: (identity: WorkspaceIdentity) => void) {
  const { mode, projectId, held, heldCase } = queue;
  const latest = useLatest();
  const [busy, setBusy] = useState(false);
  const inFlight = useRef(false);
  const { ask, dialog } = useReleaseQuestion();

  const markBusy = (isBusy: boolean) => {
    inFlight.current = isBusy;
    setBusy(isBusy);
  };
  useEffect(
    () => () => {
      latest.cancel();
      markBusy(false);
    },
    // biome-ignore lint/correctness/useExhaustiveDependencies: the round is a dependency list
    queue.round,
  );

  async function run<Result>(request: () => Promise<Result>, then: (result: Result) => void): Promise<void> {
    if (inFlight.current) return;
    const isCurrent = latest.watch();
    markBusy(true);
    queue.clearMessage();
    try {
      const result = await request();
      if (isCurrent()) then(result);
    } catch (error) {
      if (isCurrent()) queue.failAction(error);
    }
    if (isCurrent()) markBusy(false);
  }

  const take = (request: () => Promise<{ va_sid: string }>, wanted?: string) =>
    void run(request, ({ va_sid }) => {
      if (wanted !== undefined && va_sid !== wanted) throw new Error('allocation_case_mismatch');
      onOpen({ vaSid: va_sid, mode });
    });

  function askRelease(): void {
    const isCurrent = latest.watch();
    const warning = t(mode === 'coding' ? 'releaseCodingWarning' : 'releaseReviewWarning');
    const getAllocation = mode === 'coding' ? api.getCodingAllocation : api.getReviewerAllocation;
    async function release(): Promise<void> {
      // The server releases whichever case the user holds, which may be one that was taken on another device since.
      const now = await getAllocation();
      if (now && now.va_sid !== held?.va_sid) throw new Error(ALLOCATION_LOST);
      try {
        await (mode === 'coding' ? api.releaseCoding() : api.releaseReviewer());
      } catch (error) {
        // A request whose connection broke may be sent again, also by the browser itself, after the case was released.
        const isRefused = error instanceof ApiError && error.status === 409;
        if (!isRefused || (await getAllocation())) throw error;
      }
      forgetEntries({ vaSid: held?.va_sid ?? '' });
    }
    ask({
      title: t('releaseCaseTitle'),
      message: heldCase ? `${t('releaseCaseNamed', { name: heldCase.instance_name })} ${warning}` : warning,
      confirmLabel: t('releaseCaseAction'),
      onRelease: () => void (isCurrent() && run(release, () => queue.succeed(RELEASED[mode]))),
    });
  }

  /** A message about an earlier action would stand beside the news of this case. */
  function open(identity: WorkspaceIdentity): void {
    queue.clearMessage();
    onOpen(identity);
  }

  const locked = busy || queue.loading;
  return {
    busy,
    locked,
    canTake: !locked && queue.verified && !held,
    dialog,
    allocateRandom: () => take(() => api.allocateCoding(undefined, projectId)),
    allocatePicked: (vaSid: string) => take(() => api.allocateCoding(vaSid, projectId), vaSid),
    allocateReviewer: (vaSid: string) => take(() => api.allocateReviewer(vaSid), vaSid),
    recodeCase: (vaSid: string) => take(() => api.recode(vaSid), vaSid),
    resume: () => held && open({ vaSid: held.va_sid, mode }),
    view: (vaSid: string) => open({ vaSid, mode: 'view' }),
    askRelease,
  };
}
