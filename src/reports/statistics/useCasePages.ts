import { useEffect, useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useLatest } from '../../lib/useLatest';
import { useFailureRetry } from '../../lib/useLoad';
import { followStats, peekStats } from '../../server/browser/statsCache';
import { type CaseListPage, casesEntry, listCases, type Query, type Transport } from './areaRequests';

/** The cases of a query: the first page through the cache, further ones on request. `query` needs no memoising. */
export function useCasePages(transport: Transport, query: Query) {
  const entry = casesEntry(transport, query);
  const { key } = entry;
  const [held, setHeld] = useState<{ key: string; page: CaseListPage }>();
  const [error, setError] = useState('');
  const [moreError, setMoreError] = useState('');
  // Not shared with the first page, whose refresh may arrive meanwhile and must not free the button.
  const [loadingMore, setLoadingMore] = useState(false);
  const [retries, setRetries] = useState(0);
  const latest = useLatest();
  const page = held?.key === key ? held.page : peekStats(entry);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the entry; `retries` only triggers
  useEffect(() => {
    const isCurrent = latest.start();
    let delivered: CaseListPage | undefined;
    setError('');
    setMoreError('');
    setLoadingMore(false);
    const deliver = (first: CaseListPage) => {
      const stale = delivered;
      delivered = first;
      // A refresh does not take away the pages that the user has added.
      setHeld((before) =>
        stale && before && before.page.cases.length > stale.cases.length ? before : { key, page: first },
      );
    };
    void followStats(
      entry,
      (first) => isCurrent() && deliver(first),
      (cause) => isCurrent() && setError(browserErrorText(cause)),
    );
    return latest.cancel;
  }, [transport, key, retries]);

  async function loadMore(): Promise<void> {
    const cursor = page?.next_cursor;
    if (!cursor || loadingMore) return;
    const isCurrent = latest.watch();
    setLoadingMore(true);
    setMoreError('');
    try {
      const { cases, next_cursor } = await listCases(transport, { ...query, cursor });
      if (!isCurrent()) return;
      setHeld((before) => {
        const shown = before?.key === key ? before.page : page;
        if (shown.next_cursor !== cursor) return before;
        return { key, page: { ...shown, cases: [...shown.cases, ...cases], next_cursor } };
      });
    } catch (cause) {
      if (isCurrent()) setMoreError(browserErrorText(cause));
    } finally {
      if (isCurrent()) setLoadingMore(false);
    }
  }

  const retry = () => setRetries(retries + 1);
  useFailureRetry(Boolean(error), retry);
  useFailureRetry(Boolean(moreError), loadMore);
  return { page, error, moreError, loadingMore, loadMore, retry };
}
