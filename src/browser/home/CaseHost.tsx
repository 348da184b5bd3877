/*
 * Shows one case and keeps its place in the address. The open section is read from the route
 * parameters and written back to them, so no state here holds it. When the address still carries
 * queue parameters, an effect replaces it with the case's own. The case's API and the transport
 * for the certificate panel come from one client, and the training flag reaches the attachments
 * through a context.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useMemo } from 'react';
import type { WorkspaceIdentity } from '../../coding/contracts/workspace';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { routeParam } from '../../shell/navigation';
import { losesWithPage } from '../../store/drafts/caseEntries';
import { CaseWorkspaceScreen } from '../../workspace/CaseWorkspaceScreen';
import { DorisPanel } from '../../workspace/certificate/DorisPanel';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { AttachmentMedia } from '../../workspace/media/AttachmentMedia';
import { AttachmentTrainingContext } from '../../workspace/media/browserMedia';
import { hasQueueParams } from '../../workspace/queueParams';
import { caseHref, exitPath, useCodingClient } from './codingClient';

const HELP_SCREENS = { coding: 'caseCoding', reviewing: 'caseReviewing', view: 'caseView' };

/**
 * One function for the whole module: the browser ignores a listener that it already has, so
 * opening further cases doesn't add a second question.
 */
function askBeforeUnload(event: BeforeUnloadEvent): void {
  // Cancelling the event is what makes the browser ask, so with nothing to lose the page closes at
  // once.
  if (!losesWithPage()) return;
  event.preventDefault();
  event.returnValue = '';
}

interface CaseHostProps extends WorkspaceIdentity {
  session: ClientBootstrap;
  training: boolean;
}

/** One open case, with its section kept in the address. */
export function CaseHost({ session, vaSid, mode, training }: CaseHostProps) {
  const { api, transport } = useCodingClient(session.csrf, training);
  const router = useRouter();
  const params = useLocalSearchParams();
  const section = routeParam(params, 'section');
  // The same object as long as its values stay the same; a new one at each render would run the
  // effect below each time.
  const identity = useMemo(() => ({ vaSid, mode }), [vaSid, mode]);

  // It stays: what was entered waits for the user also while they look at other pages.
  useEffect(() => window.addEventListener('beforeunload', askBeforeUnload), []);

  const carriesQueue = hasQueueParams(params);
  // `replace` adds no history entry, so Back doesn't return to the address with the queue
  // parameters. The section is passed along so that it stays open.
  useEffect(() => {
    if (carriesQueue) router.replace(caseHref(identity, training, section));
  }, [carriesQueue, identity, training, section, router]);

  return (
    <AttachmentTrainingContext value={training}>
      <CaseWorkspaceScreen
        identity={identity}
        api={api}
        owner={{ userId: session.user.user_id, role: training ? `training ${mode}` : mode }}
        help={<ContextualHelpBanner screen={HELP_SCREENS[mode]} />}
        section={section}
        onSectionChange={(code) => router.setParams({ section: code })}
        onExit={() => router.replace(exitPath(mode, training))}
        renderDoris={(workspace, onSaved, onDone, editorApi) => (
          <DorisPanel {...{ workspace, identity, onSaved, onDone }} api={editorApi} request={transport} />
        )}
        renderMedia={(path) => <AttachmentMedia identity={identity} attachmentPath={path} />}
      />
    </AttachmentTrainingContext>
  );
}
