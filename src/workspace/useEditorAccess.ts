import { useEffect, useMemo, useRef } from 'react';
import type { CaseApi } from '../coding/workspaceApi';
import { useStableCallback } from '../lib/useStableCallback';
import type { CaseWorkspace } from './useCaseWorkspace';
import { withGuard } from './withGuard';

export type EditorAccess = ReturnType<typeof useEditorAccess>;

/**
 * What a cause-of-death editor may call. It is made for one version of the case: once the step or the interview has
 * changed, or the case has left the screen, an editor that still holds it can neither save nor end the case.
 */
export function useEditorAccess(
  api: CaseApi,
  { workspace, finish, loseCase }: CaseWorkspace,
  assertIcd11DorisEnabled: (() => void | Promise<void>) | undefined,
) {
  const version =
    workspace &&
    JSON.stringify([workspace.step, workspace.case.payload_version_id, workspace.case.doris_draft_context]);
  const mounted = useRef(true);
  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);
  const isShown = useStableCallback(
    (ownApi: CaseApi, ownVersion: string | undefined) =>
      mounted.current && version !== undefined && ownVersion === version && ownApi === api,
  );
  const assertEnabled = useStableCallback(() =>
    workspace?.case.icd_classification === 'icd11' ? assertIcd11DorisEnabled?.() : undefined,
  );
  const guarded = assertIcd11DorisEnabled !== undefined;

  return useMemo(() => {
    const whileShown = (action: () => void) => () => {
      if (isShown(api, version)) action();
    };
    function assertCurrentEditorAllowed() {
      if (!isShown(api, version)) throw new Error('workspace_stale');
      return assertEnabled();
    }
    return {
      api: guarded ? withGuard(api, assertCurrentEditorAllowed) : api,
      onDone: whileShown(finish),
      onAllocationLost: whileShown(loseCase),
    };
  }, [api, version, guarded, isShown, assertEnabled, finish, loseCase]);
}
