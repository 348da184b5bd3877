/** The area summaries of the projects in view, and the two corrections of the view that a summary can ask for. */
import { useEffect, useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useLatest } from '../../lib/useLatest';
import { useFailureRetry } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import { isMissing } from '../../model/errors';
import { followStats, peekStats } from '../../server/browser/statsCache';
import { type Area, type AreaSummary, NO_AREA, summaryEntry, type Transport } from './areaRequests';
import { soleOpenUnit } from './areas';
import type { Period } from './statsView';

export const MAX_SUMMARY_REQUESTS = 4;

export interface SummaryLoad {
  summary: AreaSummary | null;
  error: string;
  fetching: boolean;
}
export type SummaryLoads = Readonly<Record<string, SummaryLoad>>;

const NO_LOAD: SummaryLoad = { summary: null, error: '', fetching: false };

export const loadedSummaries = (ids: readonly string[], loads: SummaryLoads): AreaSummary[] =>
  ids.flatMap((id) => loads[id]?.summary ?? []);

export function loadCounts(ids: readonly string[], loads: SummaryLoads) {
  const missing = ids.filter((id) => !loads[id]?.summary);
  const failedIds = missing.filter((id) => loads[id]?.error);
  return { pending: missing.length - failedIds.length, failedIds };
}

export async function runLimited<Item>(items: readonly Item[], limit: number, worker: (item: Item) => Promise<void>) {
  const queue = items.values();
  const work = async () => {
    for (const item of queue) await worker(item);
  };
  await Promise.all(items.slice(0, limit).map(work));
}

export interface SummaryRequest {
  ids: readonly string[];
  /** The area of the only project; null for projects side by side, which are loaded whole. */
  area: Area | null;
  period: Period;
  /** A change loads again. */
  version: number;
  /** The view is to show this area instead. */
  onCorrect: (area: Area) => void;
}

export function useSummaries(transport: Transport, { ids, area, period, version, onCorrect }: SummaryRequest) {
  const loadKey = ids.join(',');
  const [table, setTable] = useState<{ key: string; loads: SummaryLoads }>();
  const [opened, setOpened] = useState<{ project: string; unit: string } | null>(null);
  // A unit that opens by itself and is then refused would otherwise open again, for ever.
  const [refused] = useState(() => new Set<string>());
  const latest = useLatest();
  const correct = useStableCallback(onCorrect);
  const entryOf = (project: string) => summaryEntry(transport, { project, ...area, period });

  const change = (project: string, changes: Partial<SummaryLoad>) =>
    setTable((before) => {
      const loads = before?.key === loadKey ? before.loads : {};
      return { key: loadKey, loads: { ...loads, [project]: { ...NO_LOAD, ...loads[project], ...changes } } };
    });

  function moveTo(project: string, other: Area): void {
    change(project, { fetching: false });
    correct(other);
  }

  const hasArea = Boolean(area?.unit || area?.site);

  function land(project: string, summary: AreaSummary): void {
    const sole = area && soleOpenUnit(summary, area);
    const unit = sole && !refused.has(`${project} ${sole}`) ? sole : null;
    if (area && !hasArea) setOpened(unit ? { project, unit } : null);
    if (unit) moveTo(project, { unit, site: null });
    else change(project, { summary, error: '', fetching: false });
  }

  function fail(project: string, error: unknown): void {
    if (hasArea && isMissing(error)) {
      refused.add(`${project} ${area?.unit}`);
      moveTo(project, NO_AREA);
    } else {
      change(project, { summary: null, error: browserErrorText(error), fetching: false });
    }
  }

  const load = useStableCallback((projects: readonly string[]) => {
    const isCurrent = latest.watch();
    for (const project of projects) change(project, { error: '', fetching: true });
    void runLimited(projects, MAX_SUMMARY_REQUESTS, async (project) => {
      if (!isCurrent()) return;
      await followStats(
        entryOf(project),
        (summary) => isCurrent() && land(project, summary),
        (error) => isCurrent() && fail(project, error),
      );
    });
  });

  const inputs = JSON.stringify([loadKey, area, period, version]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `inputs` stands for what `load` reads
  useEffect(() => {
    load(ids);
    return latest.cancel;
  }, [transport, inputs]);

  const loads: SummaryLoads =
    table?.key === loadKey
      ? table.loads
      : Object.fromEntries(ids.map((id) => [id, { ...NO_LOAD, summary: peekStats(entryOf(id)) ?? null }]));
  const { failedIds } = loadCounts(ids, loads);
  useFailureRetry(failedIds.length > 0, () => load(failedIds));
  return { loads, soleRoot: opened?.project === loadKey ? opened.unit : null, retry: load };
}
