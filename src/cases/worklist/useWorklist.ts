/** Joins the worklist's store to its screen: focus, the app's own state, and the lists as they are rendered. */
import { useFocusEffect, useLocalSearchParams, useNavigation, useRouter } from 'expo-router';
import { useCallback, useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import { useAccount } from '../../app-state/useAccount';
import { heldWorklist, holdWorklist } from '../../app-state/worklistCache';
import { useShell } from '../../kit/shellContext';
import { useToast } from '../../kit/toasts';
import { usePush } from '../../kit/usePush';
import { uiTextsKey } from '../../language/i18n';
import { onLifecycle } from '../../platform/lifecycle';
import { chainLookup } from '../fields/sitePicker';
import { interviewCounts } from './interviewList';
import { buildInterviewItems } from './interviewListItems';
import { createWorklistActions } from './worklistActions';
import { useOnlineCases } from './worklistOnlineCases';
import { homeSummary, interviewSources, placesOf, snapshotOf, type WorklistSnapshot } from './worklistState';
import { createWorklistStore, type WorklistHost } from './worklistStore';

/** The screen as the store sees it: always the latest one. */
function useHost(userId: string): WorklistHost {
  const router = useRouter();
  const push = usePush();
  const toast = useToast();
  const account = useAccount(userId);
  const { device, reload, syncAccount } = useAppState();
  const { recount } = useShell();
  const host: WorklistHost = {
    account: () => account,
    homeProjectId: () => device?.project_id,
    open: (pathname, params) => push({ pathname, params }),
    show: toast.show,
    reload,
    goHome: () => goHome(router),
    syncAccount,
    recount,
  };
  const [latest] = useState(() => ({ ...host }));
  useEffect(() => void Object.assign(latest, host));
  return latest;
}

export type WorklistView = ReturnType<typeof useWorklist>;

export function useWorklist(userId: string) {
  const { accounts, lockVersion, offline } = useAppState();
  const { sync } = useShell();
  const { refresh, ...otherParams } = useLocalSearchParams();
  const { replaceParams } = useNavigation<{ replaceParams: (params: object) => void }>();
  const host = useHost(userId);
  const online = useOnlineCases(heldWorklist<WorklistSnapshot>(userId)?.onlineCases ?? []);
  const [worklist] = useState(() => createWorklistStore(userId, host, online));
  const [actions] = useState(() => createWorklistActions(worklist, host));
  const state = useSyncExternalStore(worklist.subscribe, worklist.state, worklist.state);
  const { db, loaded, drafts, registrations, cases, revisions, submittedRevisions, refusals } = state;
  const { referenceData, selectedProjectId } = state;
  const { onlineCases } = online;

  useEffect(() => {
    if (refresh !== '1') return;
    worklist.wantRefresh();
    // Without the member: set to undefined, it would make the router take other parameters for these.
    replaceParams(otherParams);
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: other rights mean other lists
  useFocusEffect(useCallback(() => worklist.focus(), [worklist, accounts]));
  useEffect(() => worklist.resetScreen, [worklist]);
  useEffect(() => onLifecycle((now) => void (now === 'active' && worklist.returned())), [worklist]);

  const seenVersion = useRef(lockVersion);
  useEffect(() => {
    if (seenVersion.current === lockVersion) return;
    seenVersion.current = lockVersion;
    void worklist.dataChanged();
  }, [lockVersion, worklist]);

  useEffect(() => {
    if (db && loaded) holdWorklist(userId, db, snapshotOf(state, onlineCases));
  }, [userId, db, loaded, state, onlineCases]);

  const places = useMemo(() => placesOf(referenceData, selectedProjectId), [referenceData, selectedProjectId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these can open or close a place
  useEffect(() => void actions.checkGates(places), [actions, places, db, drafts, lockVersion, offline]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: read anew with the projects
  useEffect(() => void actions.loadTrainingProject(), [actions, db, referenceData]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each project has its own
  useEffect(() => void actions.loadRecentTarget(), [actions, db, selectedProjectId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only what the list is made of, and the language of its texts
  const items = useMemo(
    () => buildInterviewItems({ ...interviewSources(state, onlineCases), sync }),
    [
      ...[drafts, registrations, cases, revisions, submittedRevisions, refusals, onlineCases],
      ...[referenceData, selectedProjectId, sync.lastAt, uiTextsKey()],
    ],
  );
  const summary = useMemo(() => homeSummary(items, interviewCounts(items)), [items]);
  const chainOf = useMemo(
    () =>
      chainLookup(
        referenceData?.projects.map(({ project, units }) => ({ projectId: project.project_id, units: units.units })) ??
          [],
      ),
    [referenceData],
  );

  return { worklist, actions, state, online, places, items, summary, chainOf, host };
}
