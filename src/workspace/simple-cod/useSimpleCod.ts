import { type ReactNode, useEffect, useState } from 'react';
import type { WorkspaceIdentity, WorkspaceRecord } from '../../coding/contracts/workspace';
import type { CaseApi } from '../../coding/workspaceApi';
import { errorText } from '../../kit/errorText';
import { useAction } from '../../kit/useAction';
import { useLatest } from '../../lib/useLatest';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import { isAllocationLost } from '../allocationLost';
import { type Outcome, useOutcomeToast } from '../useOutcomeToast';
import { blockedMessages, type FormKind, formOf, type SimpleCodForm, saveBody, shownAssessment } from './simpleCodForm';

export interface SimpleCodPanelProps {
  workspace: WorkspaceRecord;
  identity: WorkspaceIdentity;
  api: CaseApi;
  /** Reloads the workspace, and shows the message when there is one. */
  onSaved: (message?: string) => void | Promise<void>;
  onAllocationLost: () => void;
  /** The work on the case has ended here; the host leaves it. */
  onDone: () => void;
  /** The SmartVA card, when there is a result. */
  smartva?: ReactNode;
}

export type SimpleCod = ReturnType<typeof useSimpleCod>;

export function useSimpleCod({ workspace, identity: { vaSid, mode }, api, onSaved, onDone }: SimpleCodPanelProps) {
  const assessment = shownAssessment(workspace, mode) ?? null;
  // By content: every reload brings new objects, as when SmartVA ends, and must not wipe what was just entered.
  const source = JSON.stringify([vaSid, mode, workspace.step, assessment]);
  const fresh = () => ({ source, form: formOf(assessment) });
  const [held, setHeld] = useState(fresh);
  if (held.source !== source) setHeld(fresh());

  const action = useAction();
  const latest = useLatest();
  // biome-ignore lint/correctness/useExhaustiveDependencies: an outcome belongs to the API, case and mode that asked
  useEffect(() => latest.cancel, [latest, api, vaSid, mode]);

  const announce = useOutcomeToast();
  function leave(outcome: Outcome) {
    announce(outcome);
    onDone();
  }

  const send = (request: () => Promise<unknown>, after: () => void | Promise<void>) =>
    action.run(async () => {
      const isCurrent = latest.start();
      action.setMessage('');
      try {
        await request();
        if (isCurrent()) await after();
      } catch (error) {
        if (!isCurrent()) return;
        if (isAllocationLost(error)) return leave('lost');
        const blocked = blockedMessages(error);
        if (!(error instanceof ApiError && error.status === 422 && error.code === ErrorCode.FINAL_BLOCKED))
          return action.setMessage(blocked || errorText(error));
        await onSaved(blocked);
        if (isCurrent())
          action.setMessage(blocked || 'Complete the required assessments before the final cause of death.');
      }
    });

  return {
    form: held.form,
    /** Changes whenever the form starts afresh. */
    source: held.source,
    busy: action.busy,
    error: action.message,
    clearError: () => action.setMessage(''),
    change: (changes: Partial<SimpleCodForm>) =>
      setHeld((before) => ({ ...before, form: { ...before.form, ...changes } })),
    save(kind: FormKind) {
      const body = saveBody(held.form, kind);
      return kind === 'step1'
        ? send(
            () => api.saveInitial(vaSid, body, mode),
            () => onSaved(),
          )
        : send(
            () => api.saveFinal(vaSid, body, mode),
            () => leave('saved'),
          );
    },
    report: (reason: string, other: string) =>
      send(
        () => api.saveNotCodeable(vaSid, { reason, other: reason === 'others' ? other : '' }),
        () => leave('reported'),
      ),
  };
}
