import { useLocalSearchParams, useRouter } from 'expo-router';
import { useRef, useState } from 'react';
import { useLoad } from '../../lib/useLoad';
import type { AccessSummary } from '../../model/access';
import { isTrainingProject, TRAINING_INTERVIEW_HOME } from '../../server/training';
import { routeParam } from '../../shell/navigation';
import { useAppState } from '../session/appState';
import { loadWhoCoreRuntime, loadWhoWebRuntime } from '../whoRuntimeLoader';
import { OPENING_PARAMS, type OpeningParams } from './draftOpening';
import { loadInterview } from './interviewLoading';
import { interviewErrorText, revisionErrorText } from './interviewTexts';

/** Saves what an interview that is no longer shown still holds. */
export interface FinalSave {
  userId: string;
  run(): Promise<unknown>;
}

const returnRouteOf = (bySupervisor: boolean, access: AccessSummary | undefined, projectId: string | undefined) =>
  access && isTrainingProject(access, projectId)
    ? TRAINING_INTERVIEW_HOME
    : bySupervisor
      ? '/supervision'
      : '/collection';

/** Opens the interview that the route names, and again whenever the route or the session changes. */
export function useInterviewOpening() {
  const services = useAppState();
  const { bootstrap, sessionGeneration } = services;
  const router = useRouter();
  const route = useLocalSearchParams();
  const params: OpeningParams = Object.fromEntries(OPENING_PARAMS.map((name) => [name, routeParam(route, name)]));
  const bySupervisor = routeParam(route, 'revisionBy') === 'supervisor';

  // A direct interview puts its draft into the address, or a reload would start another. That is no new opening.
  const [started, setStarted] = useState<{ draftId: string; asked: string }>();
  const asked = started && started.draftId === params.draftId ? started.asked : JSON.stringify(params);
  function rememberDraft(draftId: string): void {
    if (params.deathId || params.revisionDraftId) return;
    setStarted({ draftId, asked });
    router.setParams({ draftId, projectId: undefined, siteId: undefined, orgUnitId: undefined });
  }

  const finalSave = useRef<FinalSave>(undefined);
  const saving = useRef<Promise<unknown>>(undefined);
  const runtime = useLoad([], async () => (await Promise.all([loadWhoCoreRuntime(), loadWhoWebRuntime()]))[1]);
  const interview = useLoad(
    bootstrap && runtime.data ? [bootstrap, sessionGeneration, asked] : null,
    async (isCurrent) => {
      if (!bootstrap || !runtime.data) return undefined;
      if (finalSave.current?.userId === bootstrap.user.user_id)
        saving.current = finalSave.current.run().catch(() => {});
      finalSave.current = undefined;
      await saving.current;
      return loadInterview({ runtime: runtime.data, bootstrap, services, params, isCurrent, onDraftId: rememberDraft });
    },
    { errorText: params.revisionDraftId ? revisionErrorText : interviewErrorText },
  );

  const projectId = interview.data?.detail.draft.project_id ?? params.revisionProjectId ?? params.projectId;
  return {
    runtime,
    interview,
    bySupervisor,
    returnRoute: returnRouteOf(bySupervisor, bootstrap?.access, projectId),
    onClosed: (save: FinalSave) => {
      finalSave.current = save;
    },
  };
}
