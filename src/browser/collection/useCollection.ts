/*
 * Loads the user's interviews and reported deaths and reloads them as notifications arrive. When
 * the bootstrap or the training flag changes, an effect opens a session, builds a refresher around
 * load and starts the first refresh; a later effect passes it new notification generations. The
 * deaths live in useDeathCases, while contexts, interviews and the error live in the state here,
 * which a session that is no longer current cannot change.
 */
import { useEffect, useRef, useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useLatest } from '../../lib/useLatest';
import { useFailureRetry } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import type { IntakeContext } from '../../model/access';
import { type ClientBootstrap, getDrafts, getIntakeContext } from '../../server/browser/intakeRequests';
import { getSubmittedRevisions } from '../../server/browser/revisionRequests';
import { useDeathCases } from '../deaths/useDeathCases';
import { useAppState } from '../session/appState';
import { createCollectionRefresh } from './collectionRefresh';
import type { InterviewItem } from './InterviewList';

interface CollectionState {
  /** None until the first refresh has ended. */
  lists: { contexts: IntakeContext[]; items: InterviewItem[] } | undefined;
  refreshing: boolean;
  error: string;
}

/** The user's interviews and the reported deaths, kept in step with the server. */
export function useCollection(bootstrap: ClientBootstrap, training: boolean, project: string | undefined) {
  const { notificationGeneration, acknowledgeAuthoritativeRefresh } = useAppState();
  const deaths = useDeathCases(bootstrap);
  const { changeProject, refresh: refreshDeaths, refreshInPlace } = deaths;
  const [state, setState] = useState<CollectionState>({ lists: undefined, refreshing: true, error: '' });
  const sessions = useLatest();
  const refresher = useRef<ReturnType<typeof createCollectionRefresh>>(undefined);
  // The session effect depends on this callback, so its identity must hold while notifications
  // come in; otherwise each one would start the page over.
  const generation = useStableCallback(() => notificationGeneration);
  const acknowledge = useStableCallback((revision: number) => acknowledgeAuthoritativeRefresh?.(revision));

  useEffect(() => changeProject(project), [changeProject, project]);

  useEffect(() => {
    const isCurrent = sessions.start();
    // A partial change leaves the other fields alone, so lists already shown survive a failed
    // refresh.
    const change = (changes: Partial<CollectionState>) => isCurrent() && setState((now) => ({ ...now, ...changes }));
    const { csrf, links } = bootstrap;
    async function load(asked: boolean): Promise<boolean> {
      change({ refreshing: true, error: '' });
      try {
        const { context: contexts } = await getIntakeContext(training ? { ...csrf, training } : csrf);
        const [deathsLoaded, open, submitted] = await Promise.all([
          asked ? refreshDeaths() : refreshInPlace(),
          getDrafts(links.intakeDrafts, csrf),
          getSubmittedRevisions(csrf),
        ]);
        // An answer without an array of drafts counts as no drafts.
        const drafts: Omit<InterviewItem, 'kind'>[] = Array.isArray(open?.drafts) ? open.drafts : [];
        const items: InterviewItem[] = [
          ...drafts.map((draft) => ({ ...draft, kind: 'draft' as const })),
          ...submitted.map((interview) => ({ ...interview, kind: 'submitted' as const })),
        ];
        change({ lists: { contexts, items }, refreshing: false });
        // The interviews are shown even when the deaths failed, but false keeps the refresher from
        // acknowledging the notification.
        return deathsLoaded;
      } catch (error) {
        change({ error: browserErrorText(error), refreshing: false });
        return false;
      }
    }
    refresher.current = createCollectionRefresh({ load, generation, acknowledge, isCurrent });
    void refresher.current.refresh();
  }, [bootstrap, training, refreshDeaths, refreshInPlace, sessions, generation, acknowledge]);

  // Placed after the session effect, since effects run in order and the refresher must exist on
  // the first run.
  useEffect(() => void refresher.current?.notified(notificationGeneration), [notificationGeneration]);

  const refresh = () => void refresher.current?.refresh();
  // A failure to load more deaths is retried by itself; other failures repeat the whole refresh,
  // as one the user did not ask for.
  useFailureRetry(Boolean(state.error || deaths.message), () =>
    state.error || !deaths.moreFailed ? refresher.current?.refresh(false) : deaths.retry(),
  );

  return { ...state, deaths, refresh };
}
