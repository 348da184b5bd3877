/** What the queue and the open case need of the browser: its transport, and their addresses. */
import type { Href } from 'expo-router';
import { useMemo } from 'react';
import type { WorkspaceIdentity, WorkspaceMode } from '../../coding/contracts/workspace';
import { createWorkspaceApi } from '../../coding/workspaceApi';
import type { CsrfContext } from '../../model/errors';
import { createWebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { TRAINING_CODING_CASE_ROUTE, TRAINING_REVIEWING_CASE_ROUTE, TRAINING_ROUTES } from '../../server/training';

export function caseHref({ vaSid, mode }: WorkspaceIdentity, training: boolean, section?: string): Href {
  const inTraining = mode === 'reviewing' ? TRAINING_REVIEWING_CASE_ROUTE : TRAINING_CODING_CASE_ROUTE;
  return { pathname: training ? inTraining : '/workspace', params: { vaSid, mode, ...(section && { section }) } };
}

export function exitPath(mode: WorkspaceMode, training: boolean): Href {
  if (mode === 'view') return '/workspace';
  if (training) return mode === 'reviewing' ? TRAINING_ROUTES.review : TRAINING_ROUTES.coding;
  return mode === 'reviewing' ? '/reviewing' : '/coding';
}

export function useCodingClient(csrf: CsrfContext, training: boolean, queue = 'standard') {
  const transport = useMemo(
    () => createWebWorkspaceTransport(training ? { ...csrf, training } : csrf),
    [csrf, training],
  );
  const api = useMemo(
    () => createWorkspaceApi(transport, training ? { training, queue } : {}),
    [transport, training, queue],
  );
  return { transport, api };
}
