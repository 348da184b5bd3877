import { useRef } from 'react';
import type { WorkspaceRecord } from '../coding/contracts/workspace';
import type { CaseApi } from '../coding/workspaceApi';
import { errorText } from '../kit/errorText';
import type { IsCurrent } from '../lib/useLatest';
import { useLoad } from '../lib/useLoad';
import type { WorkflowHistoryProps } from './panels/WorkflowHistory';
import type { CaseWorkspace } from './useCaseWorkspace';

const PAGE_SIZE = 50;

const hasHistory = (workspace: WorkspaceRecord | undefined) =>
  workspace?.step === 'view' && workspace.case.history_available !== false;

/** The workflow history of a case that is only read; undefined for any other. A reload returns to the latest page. */
export function useWorkflowHistory(
  api: CaseApi,
  vaSid: string,
  { workspace, watched }: CaseWorkspace,
): WorkflowHistoryProps | undefined {
  const lastCursor = useRef<string>(undefined);
  const pageAt = (cursor: string | undefined) => async (isCurrent: IsCurrent) => {
    lastCursor.current = cursor;
    return { cursor, page: await watched(isCurrent, () => api.getWorkflowEvents(vaSid, { limit: PAGE_SIZE, cursor })) };
  };
  const history = useLoad(hasHistory(workspace) ? [workspace] : null, pageAt(undefined), { errorText });
  if (!hasHistory(workspace)) return undefined;

  const { page, cursor } = history.data ?? {};
  const load = (at: string | undefined) => {
    if (!history.loading) void history.loadWith(pageAt(at));
  };
  return {
    events: page,
    cursor,
    loading: history.loading,
    error: history.error?.text ?? '',
    onOlder: () => load(page?.next_cursor ?? undefined),
    onLatest: () => load(undefined),
    onRetry: () => load(lastCursor.current),
  };
}
