import { type ReactNode, useEffect, useLayoutEffect } from 'react';
import type { WorkspaceIdentity, WorkspaceRecord } from '../../coding/contracts/workspace';
import type { CaseApi } from '../../coding/workspaceApi';
import { errorText } from '../../kit/errorText';
import { useAction } from '../../kit/useAction';
import { useLatest } from '../../lib/useLatest';
import { useStableCallback } from '../../lib/useStableCallback';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import type { Ending, SentStep } from '../../store/drafts/caseEntries';
import { isAllocationLost } from '../allocationLost';
import { useCaseMemory, useKeptState } from '../keptEntries';
import { outcomeOf, saveStep1, sendLastWord, unsavedQuality } from '../stepRequests';
import { type Outcome, useOutcomeToast } from '../useOutcomeToast';
import {
  blockedMessages,
  type FormKind,
  formOf,
  type SimpleCodForm,
  saveBody,
  shownAssessment,
  unchosenCondition,
} from './simpleCodForm';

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
  const saved = formOf(shownAssessment(workspace, mode));
  // By content: every reload brings new objects, as when SmartVA ends, and must not wipe what was just entered. Their ids
  // and times don't count: a server may make the prefilled causes anew for each reply.
  const source = JSON.stringify([vaSid, mode, workspace.step, saved]);
  const { value, restored, change } = useKeptState('causes', { form: saved, taken: false }, source);
  const { form, taken } = value;
  const memory = useCaseMemory();

  const action = useAction();
  const latest = useLatest();
  // biome-ignore lint/correctness/useExhaustiveDependencies: an outcome belongs to the API, case and mode that asked
  useEffect(() => latest.cancel, [latest, api, vaSid, mode]);

  const announce = useOutcomeToast();
  function leave(outcome: Outcome) {
    announce(outcome);
    onDone();
  }

  const awaitReply = (send: () => SentStep) =>
    action.run(async () => {
      const isCurrent = latest.start();
      action.setMessage('');
      const sent = send();
      memory.requests.sent = sent;
      try {
        await sent.reply.finally(() => isCurrent() && delete memory.requests.sent);
        if (!isCurrent()) return;
        if (sent.outcome) return leave(sent.outcome);
        change((before) => ({ ...before, taken: true }));
        await onSaved();
      } catch (error) {
        if (!isCurrent()) return;
        if (isAllocationLost(error)) return leave(outcomeOf(memory) ?? 'lost');
        const blocked = blockedMessages(error);
        if (!(error instanceof ApiError && error.status === 422 && error.code === ErrorCode.FINAL_BLOCKED))
          return action.setMessage(blocked || errorText(error));
        await onSaved(blocked);
        if (isCurrent())
          action.setMessage(blocked || 'Complete the required assessments before the final cause of death.');
      }
    });

  const takeUp = useStableCallback(() => {
    const { sent } = memory.requests;
    if (sent?.step === workspace.step) void awaitReply(() => sent);
  });
  useLayoutEffect(takeUp, [takeUp]);

  const send = (request: () => Promise<unknown>, outcome?: Ending) =>
    awaitReply(() => ({ step: workspace.step, reply: request(), outcome }));

  /** The case ends with this request, also for a coder who has left it meanwhile. */
  const sendLast = (outcome: Ending, body: object, request: () => Promise<unknown>) =>
    send(
      () => sendLastWord(memory, { outcome, body, api, vaSid, mode, assessments: workspace.assessments }, request),
      outcome,
    );

  return {
    form,
    /** Changes whenever the form starts afresh. */
    source,
    /** The server has this very form as Step 1, and the next step is not here yet. */
    taken,
    restored: restored && !taken,
    busy: action.busy,
    error: action.message,
    clearError: () => action.setMessage(''),
    change: (changes: Partial<SimpleCodForm>) =>
      change((before) => ({ form: { ...before.form, ...changes }, taken: false })),
    save(kind: FormKind) {
      const body = saveBody(form, kind);
      const left = kind === 'step1' && unchosenCondition(form);
      if (left) return action.setMessage(`"${left}" is not among the conditions yet. Choose it, or empty the field.`);
      if (kind === 'step1') return send(() => saveStep1({ api, vaSid, mode }, body));
      const unsaved = unsavedQuality(memory, workspace);
      if (unsaved) return action.setMessage(unsaved);
      return sendLast('saved', body, () => api.saveFinal(vaSid, body, mode));
    },
    report(reason: string, other: string) {
      const body = { reason, other: reason === 'others' ? other : '' };
      return sendLast('reported', body, () => api.saveNotCodeable(vaSid, body));
    },
  };
}
