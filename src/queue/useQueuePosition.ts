/*
 * Keeps the project, tab and page offset that a queue shows, and loads the projects to choose
 * from. The position starts from initialView; when the projects arrive it is fitted to them, and
 * from then on each change of it is reported through onViewChange. A project that initialView
 * names later is taken over during render, with that view's offset but without its tab.
 */
import { useEffect, useState } from 'react';
import { useLoad } from '../lib/useLoad';
import { useStableCallback } from '../lib/useStableCallback';
import { loadProjects, type QueueProjects, type QueueSource } from './queueLoads';
import type { QueuePosition } from './queueRules';

interface InitialQueueView {
  projectId?: string | undefined;
  allProjects?: boolean | undefined;
  showHistory?: boolean | undefined;
  offset?: number | undefined;
}

export interface PositionProps extends QueueSource {
  /** The view to start with. Its project is followed later too, as when the browser's address changes. */
  initialView?: InitialQueueView | undefined;
  onViewChange?: ((view: QueuePosition) => void) | undefined;
}

/**
 * Gives the ID back if the projects include it, else undefined.
 */
const offered = ({ project_options }: QueueProjects, projectId: string | undefined) =>
  project_options.find((option) => option.project_id === projectId)?.project_id;

/** The projects, and which project, tab and page the queue shows. */
export function useQueuePosition(props: PositionProps) {
  const { api, mode, historyCache, historyIdentity, initialView = {} } = props;
  const { showHistory = false, offset = 0 } = initialView;
  const [position, setPosition] = useState<QueuePosition>({ projectId: initialView.projectId, showHistory, offset });
  // State without a setter: later loads repeat the request of the first render, whatever
  // initialView has become.
  const [requested] = useState({ all: initialView.allProjects === true, one: initialView.projectId !== undefined });

  /** Keeps the object when nothing changes: its identity says whether a page has to load. */
  const move = useStableCallback((change: Partial<QueuePosition> | ((now: QueuePosition) => Partial<QueuePosition>)) =>
    setPosition((now) => {
      const next = { ...now, ...(typeof change === 'function' ? change(now) : change) };
      const isSame = next.projectId === now.projectId && next.showHistory === now.showHistory;
      return isSame && next.offset === now.offset ? now : next;
    }),
  );

  const { data: projects, loadWith } = useLoad([api, mode, historyCache, historyIdentity], async (isCurrent) => {
    const loaded = await loadProjects(props, requested);
    // A load that was overtaken must not move the queue.
    if (!isCurrent()) return loaded;
    // From the cache, the history tab is forced and an ID that isn't offered gives way to the
    // preferred project. Otherwise only a missing ID does; one that isn't offered becomes
    // undefined.
    move(({ projectId }) =>
      loaded.fromCache
        ? { projectId: offered(loaded, projectId) ?? loaded.preferred, showHistory: true }
        : { projectId: projectId === undefined ? loaded.preferred : offered(loaded, projectId) },
    );
    return loaded;
  });
  /** Leaves the queue where it is, but chooses an only project: a coder can't. */
  const renewProjects = useStableCallback(() =>
    loadWith(async (isCurrent) => {
      const loaded = await loadProjects(props, { ...requested, one: true });
      if (loaded.isStandIn && projects) return projects;
      // The default applies only where no project is chosen, so a choice stays.
      if (isCurrent() && loaded.project_options.length === 1)
        move(({ projectId = loaded.preferred }) => ({ projectId }));
      return loaded;
    }),
  );

  const named = initialView.allProjects ? 'all' : initialView.projectId;
  const [followed, setFollowed] = useState(named);
  const isBehind = projects !== undefined && named !== followed;
  // Setting followed makes the next render find nothing to do, which ends the loop.
  if (isBehind) {
    setFollowed(named);
    const projectId = offered(projects, named);
    if (projectId !== position.projectId) setPosition({ ...position, projectId, offset });
  }

  const report = useStableCallback((view: QueuePosition) => props.onViewChange?.(view));
  const isLoaded = projects !== undefined;
  useEffect(() => {
    // Before the projects are there, the position is still unchecked.
    if (isLoaded) report(position);
  }, [isLoaded, position, report]);

  return { projects, renewProjects, position, move };
}
