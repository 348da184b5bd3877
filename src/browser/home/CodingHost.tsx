/** Gives the queue and the case workspace, which the phone has too, the browser's transport, frame and address. */
import { type Href, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useMemo } from 'react';
import type { WorkspaceIdentity, WorkspaceMode } from '../../coding/contracts/workspace';
import { createWorkspaceApi } from '../../coding/workspaceApi';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { createWebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { TRAINING_CODING_CASE_ROUTE, TRAINING_REVIEWING_CASE_ROUTE, TRAINING_ROUTES } from '../../server/training';
import { routeParam } from '../../shell/navigation';
import { CaseWorkspaceScreen } from '../../workspace/CaseWorkspaceScreen';
import { AttachmentMedia } from '../../workspace/media/AttachmentMedia';
import { AttachmentTrainingContext } from '../../workspace/media/browserMedia';
import { hasQueueParams } from '../../workspace/queueParams';

interface HostProps {
  session: ClientBootstrap;
  mode: WorkspaceMode;
  training: boolean;
}

/**
 * Only reviewing has a training page of its own; coding and viewing share the other. Outside
 * training all three modes use `/workspace` and differ by the `mode` parameter.
 */
function caseHref({ vaSid, mode }: WorkspaceIdentity, training: boolean, section?: string): Href {
  const inTraining = mode === 'reviewing' ? TRAINING_REVIEWING_CASE_ROUTE : TRAINING_CODING_CASE_ROUTE;
  // Spreading a missing section adds nothing, so the address gets no empty `section` parameter.
  return { pathname: training ? inTraining : '/workspace', params: { vaSid, mode, ...(section && { section }) } };
}

/**
 * Viewing is tested first, so its exit is the same with and without training.
 */
function exitPath(mode: WorkspaceMode, training: boolean): Href {
  if (mode === 'view') return '/workspace';
  if (training) return mode === 'reviewing' ? TRAINING_ROUTES.review : TRAINING_ROUTES.coding;
  return mode === 'reviewing' ? '/reviewing' : '/coding';
}

/**
 * The API is built on the transport, so a new transport also brings a new API. The training flag
 * has to go into both: through the copied `csrf` into the transport, and through the options into
 * the API.
 */
function useClient({ session: { csrf }, training }: HostProps, queue?: string) {
  // The copy of `csrf` is made inside the memo. Made outside, it would be a new object at each
  // render and the transport would never be kept.
  const transport = useMemo(
    () => createWebWorkspaceTransport(training ? { ...csrf, training } : csrf),
    [csrf, training],
  );
  // `queue` is used only in training. Outside it the options are empty, whatever queue is passed.
  const api = useMemo(
    () => createWorkspaceApi(transport, training ? { training, queue } : {}),
    [transport, training, queue],
  );
  return { transport, api };
}

/**
 * The check for an identifier stands in a component of its own because hooks can't follow an early
 * return. `CaseHost` can therefore count on having one.
 */
export const CodingHost = ({ vaSid, ...host }: HostProps & { vaSid: string | undefined }) =>
  vaSid ? <CaseHost {...host} vaSid={vaSid} /> : null;

function CaseHost({ vaSid, ...host }: HostProps & { vaSid: string }) {
  const { mode, training } = host;
  const { api } = useClient(host);
  const router = useRouter();
  const params = useLocalSearchParams();
  const section = routeParam(params, 'section');
  // Kept between renders because the effect below depends on it and would otherwise run after each
  // of them.
  const identity = useMemo(() => ({ vaSid, mode }), [vaSid, mode]);

  const carriesQueue = hasQueueParams(params);
  // Takes the queue parameters out of the address once the case is open. It replaces the history
  // entry, so Back doesn't bring them back, and it keeps the section.
  useEffect(() => {
    if (carriesQueue) router.replace(caseHref(identity, training, section));
  }, [carriesQueue, identity, training, section, router]);

  return (
    <AttachmentTrainingContext value={training}>
      <CaseWorkspaceScreen
        identity={identity}
        api={api}
        section={section}
        onSectionChange={(code) => router.setParams({ section: code })}
        onExit={() => router.replace(exitPath(mode, training))}
        renderMedia={(path) => <AttachmentMedia identity={identity} attachmentPath={path} />}
      />
    </AttachmentTrainingContext>
  );
}
