/** The reported deaths, page by page. Its owner says when to load, since a refresh is part of a larger one. */
import { useMemo } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { createStore, useStore } from '../../lib/createStore';
import { createLatest } from '../../lib/useLatest';
import { type ClientBootstrap, getCases } from '../../server/browser/intakeRequests';
import type { CaseListRow } from './deathRows';
import { rememberCasePreviews } from './newCasePreview';

export interface CaseListPage {
  cases?: CaseListRow[];
  counts?: Record<string, number>;
  next_cursor?: string | null;
}

interface ListState {
  cases: readonly CaseListRow[];
  /** Per state, over all pages. */
  counts: Readonly<Record<string, number>>;
  nextCursor: string | null;
  busy: boolean;
  message: string;
  /** Whether it was a further page that failed. */
  moreFailed: boolean;
  /** None: all projects. */
  project: string | undefined;
}

export type DeathCaseList = ListState & ReturnType<typeof createDeathCases>['operations'];

type PageRequest = (cursor: string | null, project: string | undefined) => Promise<CaseListPage>;

const EMPTY = { cases: [], counts: {}, nextCursor: null };

export function createDeathCases(request: PageRequest | undefined) {
  const store = createStore<ListState>({ ...EMPTY, busy: false, message: '', moreFailed: false, project: undefined });
  const change = (changes: Partial<ListState>) => store.set({ ...store.get(), ...changes });
  const firstPages = createLatest();
  let loadedOnce = false;
  let running = 0;

  /** `inPlace` also loads the further pages that are shown. */
  async function load(cursor: string | null, apply: (page: CaseListPage) => void, inPlace = false): Promise<boolean> {
    if (!request) return false;
    const { project } = store.get();
    loadedOnce = true;
    running += 1;
    change({ busy: true, message: '' });
    try {
      let page = await request(cursor, project);
      while (inPlace && page.next_cursor && (page.cases ?? []).length < store.get().cases.length) {
        const { cases = [], next_cursor = null } = await request(page.next_cursor, project);
        page = { ...page, cases: [...(page.cases ?? []), ...cases], next_cursor };
      }
      if (project === store.get().project) apply(page);
      return true;
    } catch (error) {
      // The list that is shown now has not failed.
      if (project === store.get().project) change({ message: browserErrorText(error), moreFailed: cursor !== null });
      return false;
    } finally {
      running -= 1;
      change({ busy: running > 0 });
    }
  }

  function loadFirst(inPlace: boolean): Promise<boolean> {
    const isLatest = firstPages.start();
    const apply = ({ cases, counts, next_cursor }: CaseListPage) => {
      // The first of several pages can be older than what another refresh has brought meanwhile.
      if (inPlace && !isLatest()) return;
      change({ cases: cases ?? [], counts: counts ?? {}, nextCursor: next_cursor ?? null });
    };
    return load(null, apply, inPlace);
  }

  /** False when the load failed. */
  const refresh = (): Promise<boolean> => loadFirst(false);

  /** For a refresh that the user didn't ask for: no row vanishes, nor what is typed in it. */
  const refreshInPlace = (): Promise<boolean> => loadFirst(true);

  async function loadMore(): Promise<void> {
    const cursor = store.get().nextCursor;
    if (!cursor) return;
    const noRefreshSince = firstPages.watch();
    await load(cursor, (page) => {
      const { cases, nextCursor } = store.get();
      // A page that does not follow the rows now shown would leave a gap or repeat some.
      if (!noRefreshSince() || nextCursor !== cursor) return;
      change({ cases: [...cases, ...(page.cases ?? [])], nextCursor: page.next_cursor ?? null });
    });
  }

  /** Loads what failed. */
  const retry = (): Promise<unknown> => (store.get().moreFailed ? loadMore() : refreshInPlace());

  function changeProject(project: string | undefined): void {
    if (!request || project === store.get().project) return;
    change({ ...EMPTY, project });
    if (loadedOnce) void refresh();
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    operations: { refresh, refreshInPlace, loadMore, retry, changeProject },
  };
}

const requestFor =
  (bootstrap: ClientBootstrap): PageRequest =>
  async (cursor, project) => {
    const { links, csrf, scope } = bootstrap;
    const page: CaseListPage = (await getCases(links.intakeCases, csrf, cursor, project, scope === 'training')) ?? {};
    rememberCasePreviews(bootstrap, page.cases ?? []);
    return page;
  };

/** Another session object starts an empty list, which replies for the old one never reach. */
export function useDeathCases(bootstrap: ClientBootstrap | undefined): DeathCaseList {
  const list = useMemo(() => createDeathCases(bootstrap && requestFor(bootstrap)), [bootstrap]);
  return { ...useStore(list), ...list.operations };
}
