import { useEffect, useMemo } from 'react';
import type { WorkspaceIdentity } from '../../coding/contracts/workspace';
import { useStore } from '../../lib/createStore';
import { useStableCallback } from '../../lib/useStableCallback';
import { createSmartvaFollower, type KnownSmartva, type SmartvaApi, type SmartvaState } from './smartvaFollower';

export interface SmartvaInput extends Partial<KnownSmartva> {
  api: SmartvaApi;
  identity: WorkspaceIdentity;
  /** A run has ended: the workspace is out of date. */
  onChanged: () => void;
}

export interface SmartvaLifecycleState extends SmartvaState {
  run(regenerate?: boolean): void;
}

interface SmartvaLifecycleInput extends SmartvaInput {
  active?: boolean | undefined;
  /** A change asks again where the last request has failed. */
  version?: unknown;
}

/** Keeps a case's SmartVA state current while it is being coded; in the other modes nothing is requested. */
export function useSmartvaLifecycle(input: SmartvaLifecycleInput): SmartvaLifecycleState {
  const { api, identity, status, canRun, active = true, version } = input;
  const { vaSid, mode } = identity;
  const onChanged = useStableCallback(input.onChanged);
  const known = useStableCallback(() => ({ status, canRun }));
  const { follower, coding } = useMemo(
    () => ({ follower: createSmartvaFollower(api, vaSid, onChanged), coding: mode === 'coding' }),
    [api, vaSid, mode, onChanged],
  );

  useEffect(() => follower.start(known(), active && coding), [follower, known, active, coding]);
  useEffect(() => follower.learn({ status }), [follower, status]);
  useEffect(() => {
    if (canRun !== undefined) follower.learn({ canRun });
  }, [follower, canRun]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `version` only triggers
  useEffect(follower.retry, [follower, version]);

  return { ...useStore(follower.store), run: follower.run };
}
