import { useRouter } from 'expo-router';
import { useMemo } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useStableCallback } from '../../lib/useStableCallback';
import { SUPERVISION_ROLES } from '../../server/accessSummary';
import { createWebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { trainingRequester } from '../../server/training';
import { SUPERVISOR_EDIT } from '../../shell/navigation';
import type { SupervisionHost } from '../../supervision/supervisionHost';
import { intakeHref } from '../deaths/intakeRoutes';
import { AddIdentifierAction } from '../identifiers/AddIdentifierAction';
import { useAppState } from '../session/appState';

/** None while nobody is signed in. */
export function useWebSupervisionHost(): SupervisionHost | undefined {
  const { bootstrap } = useAppState();
  const push = useStableCallback(useRouter().push);
  return useMemo<SupervisionHost | undefined>(() => {
    if (!bootstrap) return undefined;
    const transport = createWebWorkspaceTransport(bootstrap.csrf);
    const training = bootstrap.scope === 'training';
    return {
      request: training ? trainingRequester(transport) : transport,
      errorText: browserErrorText,
      openDeathEdit: (deathId) => push(intakeHref('registration', training, { deathId, from: SUPERVISOR_EDIT })),
      openInterviewEdit: ({ draft_id, project_id, site_id, va_sid }) =>
        push(
          intakeHref('interview', training, {
            revisionDraftId: draft_id,
            revisionProjectId: project_id,
            revisionSiteId: site_id,
            revisionVaSid: va_sid,
            revisionBy: SUPERVISOR_EDIT,
          }),
        ),
      consentWithdrawal: true,
      identifierAction: (row, onChanged) => <AddIdentifierAction row={row} onChanged={onChanged} />,
    };
  }, [bootstrap, push]);
}

export const useCanSupervise = (): boolean =>
  useAppState().bootstrap?.access.roles.some((role) => SUPERVISION_ROLES.includes(role)) ?? false;
