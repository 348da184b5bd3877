/** The state of the overview tab. The screen holds it, so that it outlasts a visit to the causes tab. */
import { useEffect, useMemo, useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { browserErrorText } from '../../kit/browserErrorText';
import { useLoad } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import type { WebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { caseViewPath, dataAccess, openServerPage } from '../../shell/roles';
import { readColumnChoices, writeColumnChoices } from './columnChoices';
import {
  applyCard,
  type ColumnKey,
  countApiParams,
  exportApiParams,
  isStaleResult,
  listApiParams,
  visibleColumns,
  withCoder,
  withFilters,
} from './dataQuery';
import { getDmKpi, getDmSubmissions } from './dataRequests';
import type { DataCard, DataFilters } from './dataVocabulary';
import type { QueryProps } from './FilterPanel';
import { useDataActions } from './useDataActions';

const NARROW_BELOW = 768;
const SUMMARIES_FROM = 900;
/** Time for the router to write the selected row into the address that the back button returns to. */
const LEAVING_MS = 60;

/** Loads whenever the parameters change, and holds the last reply meanwhile and after a failure. */
function useHeld<Reply>(
  request: WebWorkspaceTransport,
  fetch: (request: WebWorkspaceTransport, params: Record<string, string>) => Promise<Reply>,
  params: Record<string, string>,
  { reload, paused }: { reload: number; paused: boolean },
) {
  const key = JSON.stringify(params);
  const { data, loading, error } = useLoad(
    [request],
    async () => ({ key, reply: await fetch(request, params), at: new Date() }),
    { version: `${reload} ${key}`, paused, errorText: browserErrorText },
  );
  const errorText = error?.text ?? '';
  return {
    reply: data?.reply,
    loadedAt: data?.at,
    busy: loading,
    error: errorText,
    current: data?.key === key,
    stale: isStaleResult(data?.key, key, errorText),
  };
}

interface OverviewInputs extends QueryProps {
  bootstrap: ClientBootstrap;
  request: WebWorkspaceTransport;
  paused: boolean;
}

export type OverviewState = ReturnType<typeof useOverview>;

export function useOverview({ bootstrap, request, query, onQuery, paused }: OverviewInputs) {
  const access = dataAccess(bootstrap);
  const { manage, redacted } = access;
  const { width } = useWindowDimensions();
  const [reload, setReload] = useState(0);
  const onReload = () => setReload((count) => count + 1);
  /** Replaces the search in the list and the exports, but not in the counts, the summaries or the address. */
  const [coder, setCoder] = useState('');
  const [choices, setChoices] = useState(readColumnChoices);
  const [shown, setShown] = useState({
    filters: false,
    columns: false,
    exports: false,
    summaries: width >= SUMMARIES_FROM,
  });

  const listed = withCoder(query, coder);
  const list = useHeld(request, getDmSubmissions, listApiParams(listed), { reload, paused });
  const counts = useHeld(request, getDmKpi, countApiParams(query.filters), { reload, paused });
  const rows = list.reply?.data ?? [];
  const lastPage = list.reply?.last_page ?? 1;

  // A filter has shrunk the result, or the link was old.
  const isBeyondEnd = list.current && rows.length === 0 && query.page > Math.max(1, lastPage);
  useEffect(() => {
    if (isBeyondEnd) onQuery({ ...query, page: Math.max(1, lastPage) });
  }, [isBeyondEnd, onQuery, query, lastPage]);

  const hasNotes = rows.some(({ visit_note }) => visit_note);
  const columns = useMemo(
    () => visibleColumns(redacted, choices).filter(({ key }) => key !== 'visit_note' || hasNotes),
    [redacted, choices, hasNotes],
  );

  const actions = useDataActions({
    request,
    onReload,
    onView(selectedSid) {
      onQuery({ ...query, selectedSid });
      setTimeout(() => openServerPage(bootstrap.user.user_id, caseViewPath(access, selectedSid)), LEAVING_MS);
    },
  });
  const { onAction } = actions;
  const handlers = useMemo(() => ({ manage, onAction }), [manage, onAction]);

  // The counts and summaries are memoised, so that a new page of the list doesn't wait for them: each page brings a new
  // query, but these filters stay the same object while they are equal.
  const filterText = JSON.stringify(query.filters);
  const filters = useMemo<DataFilters>(() => JSON.parse(filterText), [filterText]);
  const pickCard = useStableCallback((card: DataCard) => onQuery(applyCard(query, card)));
  const filterTo = useStableCallback((patch: Partial<DataFilters>) => onQuery(withFilters(query, patch)));
  /** An empty name lifts the override. */
  const pickCoder = useStableCallback((name: string) => {
    setCoder(name);
    filterTo({});
  });
  const chooseColumn = useStableCallback((key: ColumnKey, visible: boolean) => {
    const next = { ...choices, [key]: visible };
    setChoices(next);
    writeColumnChoices(next);
  });
  const { projects } = bootstrap.access;
  const treeProjects = useMemo(
    () => projects.filter(({ has_tree }) => has_tree).map(({ project_id }) => project_id),
    [projects],
  );

  return {
    ...{ request, query, onQuery, manage, redacted, list, counts, rows, lastPage, columns, handlers },
    ...{ actions, coder, choices, shown, reload, onReload, filters, filterTo, pickCard, pickCoder, treeProjects },
    narrow: width < NARROW_BELOW,
    exportParams: exportApiParams(listed.filters),
    toggle: (panel: keyof typeof shown) => setShown({ ...shown, [panel]: !shown[panel] }),
    chooseColumn,
    submitSearch(text: string) {
      setCoder('');
      filterTo({ search: text.trim() });
    },
  };
}
