import { browserErrorText } from '../../kit/browserErrorText';
import { useFailureRetry, useLoad } from '../../lib/useLoad';
import type { WebWorkspaceTransport } from '../../server/browser/workspaceTransport';

type Params = Readonly<Record<string, string>>;

/** The outcome for these parameters. Unlike in `useLoad`, a failure too stays until a reload has replaced it. */
export function useFetched<Reply>(
  request: WebWorkspaceTransport,
  fetch: (request: WebWorkspaceTransport, params: Params) => Promise<Reply>,
  params: Params,
  reload: number,
  errorText: (error: unknown) => string = browserErrorText,
) {
  const { data: outcome, reload: retry } = useLoad<{ data?: Reply; error?: string }>(
    [request, JSON.stringify(params)],
    (isCurrent) =>
      fetch(request, params).then(
        (data) => ({ data }),
        (error) => (isCurrent() ? { error: errorText(error) } : {}),
      ),
    { version: reload },
  );
  useFailureRetry(!!outcome?.error, retry);
  return { data: outcome?.data, error: outcome?.error, failed: !!outcome?.error, loading: !outcome };
}
