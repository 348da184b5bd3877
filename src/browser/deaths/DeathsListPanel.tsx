/*
 * Puts the toolbar and the list over one useDeathCases state. It refreshes on mounting, retries
 * after a failure message, and gives the toolbar the choice of project, which is why the list's
 * own is switched off.
 */
import { type ReactNode, useEffect } from 'react';
import { useFailureRetry } from '../../lib/useLoad';
import { useAppState } from '../session/appState';
import { CaseToolbar, projectChoicesOf } from './CaseToolbar';
import { DeathsList } from './DeathsList';
import { deathListContext, projectOptionsOf } from './deathRows';
import { useDeathCases } from './useDeathCases';

/** The reported deaths under their toolbar, loading by themselves. */
export function DeathsListPanel({ headerAction }: { headerAction?: ReactNode }) {
  const { bootstrap } = useAppState();
  const list = useDeathCases(bootstrap);
  const { refresh } = list;
  // Runs again when refresh gets a new identity, not on each render.
  useEffect(() => void refresh(), [refresh]);
  useFailureRetry(Boolean(list.message), list.retry);
  return (
    <>
      <CaseToolbar
        actions={headerAction}
        projects={projectChoicesOf(projectOptionsOf(deathListContext(bootstrap)))}
        project={list.project}
        onProject={list.changeProject}
        refreshing={list.busy}
        onRefresh={refresh}
      />
      <DeathsList list={list} showProject={false} />
    </>
  );
}
