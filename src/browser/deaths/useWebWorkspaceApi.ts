/*
 * Builds the workspace API on the browser's transport, once for each `csrf` object, and gives
 * undefined for as long as there is none.
 */
import { useMemo } from 'react';
import { createWorkspaceApi, type WorkspaceApi } from '../../coding/workspaceApi';
import type { CsrfContext } from '../../model/errors';
import { createWebWorkspaceTransport } from '../../server/browser/workspaceTransport';

export const useWebWorkspaceApi = (csrf: CsrfContext | undefined): WorkspaceApi | undefined =>
  useMemo(() => csrf && createWorkspaceApi(createWebWorkspaceTransport(csrf)), [csrf]);
