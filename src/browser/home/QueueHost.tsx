import { type Href, useLocalSearchParams, usePathname, useRouter } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { CodingLanguagesModal } from '../../queue/CodingLanguagesModal';
import { QueueScreen, type QueueScreenProps } from '../../queue/QueueScreen';
import type { TrainingQueue } from '../../queue/queueRules';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { hasTypedTrainingSession } from '../../server/training';
import { ownsQueueParams, parseQueueParams, queueUrlStep, serializeQueueParams } from '../../workspace/queueParams';
import { WebShell } from '../shell/WebShell';
import { TrainingShell } from '../training/TrainingChecklist';
import { caseHref, useCodingClient } from './codingClient';

const TRAINING_SHELLS = { coding: TrainingShell('coding'), reviewing: TrainingShell('review') };

/** Where the open training case was taken from: the way back from it mounts the queue anew. */
let queueOfOpenCase: TrainingQueue = 'standard';

interface QueueHostProps {
  session: ClientBootstrap;
  mode: 'coding' | 'reviewing';
  training: boolean;
}

/** The coder's or reviewer's queue, with its project, tab and page kept in the address. */
export function QueueHost({ session, mode, training }: QueueHostProps) {
  const choosesQueue = training && mode === 'coding' && hasTypedTrainingSession(session.access);
  const [trainingQueue, setTrainingQueue] = useState(choosesQueue ? queueOfOpenCase : 'standard');
  useEffect(() => {
    queueOfOpenCase = 'standard';
  }, []);
  const { api, transport } = useCodingClient(session.csrf, training, trainingQueue);
  const router = useRouter();
  const pathname = usePathname();
  const params = useLocalSearchParams();
  const [editsLanguages, setEditsLanguages] = useState(false);
  const [reloadKey, setReloadKey] = useState(0);
  const hasReported = useRef(false);

  const onViewChange: QueueScreenProps['onViewChange'] = (view) => {
    const { search } = window.location;
    if (!ownsQueueParams(search)) return;
    const step = queueUrlStep(search, view);
    // "Back" was pressed while this page loaded, and the router is about to replace it.
    const isLeft = !hasReported.current && new URLSearchParams(search).get('project') !== (params.project ?? null);
    // The first view only completes the address; a later change of project is a step that "back" undoes.
    if (step.push && hasReported.current) router.push({ pathname, params: step.params } as Href);
    else if (!isLeft) router.setParams({ tab: undefined, offset: undefined, ...serializeQueueParams(view) });
    hasReported.current = true;
  };

  return (
    <>
      <QueueScreen
        api={api}
        mode={mode}
        Shell={training ? TRAINING_SHELLS[mode] : WebShell}
        initialView={parseQueueParams(params)}
        reloadKey={reloadKey}
        {...(choosesQueue && { trainingQueue, onTrainingQueue: setTrainingQueue })}
        onEditLanguages={training ? undefined : () => setEditsLanguages(true)}
        onOpen={(identity) => {
          queueOfOpenCase = trainingQueue;
          router.push(caseHref(identity, training));
        }}
        onViewChange={onViewChange}
      />
      {editsLanguages && (
        <CodingLanguagesModal
          request={transport}
          onClose={() => setEditsLanguages(false)}
          onSaved={() => {
            setEditsLanguages(false);
            setReloadKey(reloadKey + 1);
          }}
        />
      )}
    </>
  );
}
