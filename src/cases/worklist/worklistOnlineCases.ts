/** The cases of the chosen project as the server lists them, page by page. */
import { useCallback, useMemo, useRef, useState } from 'react';
import { isRecord } from '../../lib/guards';
import type { AccountRecord } from '../../model/account';
import { type CasePage, fetchCasePage } from '../../sync/reference/caseList';
import type { OnlineCase } from './interviewListItems';

export const ONLINE_PAGE_SIZE = 50;

const NAMES = ['death_id', 'unique_id', 'project_id', 'state'] as const;

/** Lines without these could neither be told apart nor opened. */
const isOnlineCase = (line: unknown): line is OnlineCase =>
  isRecord(line) && NAMES.every((name) => typeof line[name] === 'string');

export const onlineCasesOf = ({ cases }: CasePage): OnlineCase[] => cases.filter(isOnlineCase);

interface LoadMoreRequest {
  account: AccountRecord | undefined;
  selectedProjectId: string | undefined;
  /** The project chosen by the time the page arrives. */
  selectedProjectRef: { readonly current: string | undefined };
  isCurrent: () => boolean;
  /** Knows by itself whether the user is still to hear of it. */
  handleError: (error: unknown) => void;
}

export function useOnlineCases(initial: OnlineCase[]) {
  const [onlineCases, setOnlineCases] = useState(initial);
  const [onlineCursor, setOnlineCursor] = useState<string | null>(null);
  const [onlineBusy, setOnlineBusy] = useState(false);
  /** Increased by whoever makes the requests under way obsolete. */
  const onlineRequestGenerationRef = useRef(0);
  const running = useRef(false);

  const loadMore = useCallback(
    async (request: LoadMoreRequest): Promise<void> => {
      const { account, selectedProjectId: projectId, selectedProjectRef, isCurrent, handleError } = request;
      if (!account || !projectId || running.current) return;
      const generation = onlineRequestGenerationRef.current;
      running.current = true;
      setOnlineBusy(true);
      try {
        const page = await fetchCasePage(account.user_id, projectId, { limit: ONLINE_PAGE_SIZE, cursor: onlineCursor });
        const isWanted = generation === onlineRequestGenerationRef.current && selectedProjectRef.current === projectId;
        if (!isWanted || !isCurrent()) return;
        setOnlineCases((cases) => (onlineCursor ? [...cases, ...onlineCasesOf(page)] : onlineCasesOf(page)));
        setOnlineCursor(page.next_cursor);
      } catch (error) {
        handleError(error);
      } finally {
        running.current = false;
        setOnlineBusy(false);
      }
    },
    [onlineCursor],
  );

  return useMemo(
    () => ({
      onlineCases,
      setOnlineCases,
      onlineCursor,
      setOnlineCursor,
      onlineBusy,
      onlineRequestGenerationRef,
      loadMore,
    }),
    [onlineCases, onlineCursor, onlineBusy, loadMore],
  );
}
