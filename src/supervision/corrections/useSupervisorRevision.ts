import type { ValidationResult } from '@corvelle/quellform/native';
import { useRouter } from 'expo-router';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import { answersToRevise, createRevisionBase, type SubmittedVersion } from '../../interview/revision/revisionBase';
import { translateRevision } from '../../interview/revision/revisionDisplay';
import { resolveRevisionInstrument } from '../../interview/revision/revisionInstrument';
import { RevisionMemoryStore } from '../../interview/revision/revisionMemoryStore';
import { attentionMessage, loadFailureMessage } from '../../interview/revision/revisionMessages';
import { finishesInterview, revisionOutcome } from '../../interview/revision/revisionReasons';
import {
  configForRevision,
  isPrefill,
  normalizeEnvelope,
  systemAnswers,
  withOwnTimes,
} from '../../interview/revision/revisionRules';
import { createRevisionSnapshot } from '../../interview/revision/revisionSnapshot';
import { useRevisionForm } from '../../interview/revision/useRevisionForm';
import { useToast } from '../../kit/toasts';
import { useAction } from '../../kit/useAction';
import { useLeaveGuard } from '../../kit/useLeaveGuard';
import { t } from '../../language/i18n';
import { useLatest } from '../../lib/useLatest';
import { useLoad } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import { ApiError, unlessMissing } from '../../model/errors';
import type { RevisionRow, RevisionSnapshot } from '../../model/revision';
import { showAlert } from '../../platform/dialogs';
import { ErrorCode } from '../../server/errorCodes';
import { isOffline, useIsOffline } from '../../server/network';
import { isUnlocked, openInterviewerDb } from '../../store/db/interviewerDb';
import { revisionName } from '../../store/drafts/prefill';
import { fetchProjectFormOptions } from '../../sync/reference/referenceData';
import { isRefusal } from '../../sync/upload/uploadErrors';
import type { EditableInterview } from '../supervisionApi';
import { leavesScreen, loadSupervisorDraft, sendFailureMessage, sendSupervisorRevision } from './interviewRevision';

/** The submitted interview itself is damaged; the message is the refusal code. */
class DamagedInterview extends Error {}

const versionOf = ({ envelope, prefill, original_answers_sha256 }: RevisionRow): SubmittedVersion => ({
  answers: envelope.data,
  prefill,
  sha256: original_answers_sha256,
});

async function loadCorrection(userId: string, interview: EditableInterview) {
  const row = await loadSupervisorDraft(userId, interview);
  if (row.refusal_code) throw new DamagedInterview(row.refusal_code);
  if (!isPrefill(row.prefill)) throw new Error('revision_prefill_invalid');
  const { project_id } = interview;
  const project = { project_id, form_options: await fetchProjectFormOptions(userId, project_id) };
  const config = configForRevision(row, project);
  const db = await openInterviewerDb(userId);
  const { instrument } = await resolveRevisionInstrument(userId, db, row, project);
  const envelope = normalizeEnvelope(row.envelope, instrument);
  const submitted = versionOf(row);
  const data = answersToRevise(submitted);
  return {
    interview,
    display: await translateRevision(userId, { db, project, config, instrument }),
    store: new RevisionMemoryStore({ ...envelope, data }),
    submitted,
    initialData: systemAnswers(data, instrument),
    name: revisionName(row),
  };
}

type Correction = Awaited<ReturnType<typeof loadCorrection>>;

/** Loads the submitted interview, as soon as the phone is online. */
export function useCorrectionLoading(userId: string, interview: EditableInterview | undefined) {
  const { reload, chooseUiLocale } = useAppState();
  // Not the app's flag: that stays set until the next refresh after one has failed, which can be minutes away.
  const offline = useIsOffline();
  const router = useRouter();
  const [wasOnline, setWasOnline] = useState(!offline);
  if (!offline && !wasOnline) setWasOnline(true);
  return useLoad(
    interview && wasOnline ? [userId, ...Object.values(interview)] : null,
    async (isCurrent) => {
      try {
        const correction = interview && (await loadCorrection(userId, interview));
        if (correction && isCurrent()) await chooseUiLocale(correction.display.locale).catch(() => {});
        return correction;
      } catch (error) {
        if (leavesScreen(error) && isCurrent()) {
          await reload();
          goHome(router);
        }
        throw error;
      }
    },
    {
      errorText: (error) =>
        error instanceof DamagedInterview ? attentionMessage(error.message) : loadFailureMessage(error),
    },
  );
}

export interface CorrectionInput {
  userId: string;
  correction: Correction;
  onLeave: () => void;
  onUnreadable: (error: Error) => void;
}

/** Sends the corrected answers at once, and asks before they would be lost. */
export function useCorrection({ userId, correction, onLeave, onUnreadable }: CorrectionInput) {
  const { store, interview, display } = correction;
  const { reload } = useAppState();
  const router = useRouter();
  const { show } = useToast();
  const action = useAction();
  const latest = useLatest();
  const [isUnsent, setUnsent] = useState(false);
  const form = useRevisionForm({ onUnreadable, onCompared: setUnsent });
  const prepared = useRef<{ answers: string; snapshot: RevisionSnapshot }>(undefined);
  const submitted = useRef(correction.submitted);
  const [base] = useState(() => createRevisionBase(correction.submitted));

  // The tabs stay on this screen, and lead away just as the back key does.
  const guard = useLeaveGuard(true);
  const [leaving, setLeaving] = useState<{ proceed: () => void }>();
  useEffect(() => {
    guard.holds.current = () => isUnlocked(userId);
    guard.handler.current = (proceed, leadsBack) => {
      // From the preview of the answers, the way back leads to the questions.
      if (leadsBack && form.controller.current?.closePreview()) return;
      if (form.isChanged()) setLeaving({ proceed });
      else proceed();
    };
  });

  const isSending = useRef(false);
  /** A toast would be gone by the time that somebody takes up the locked phone. */
  const tellLost = () => showAlert(t('supervisionEditInterview'), t('correctionLost'), [{ text: t('ok') }]);
  const noteLock = useStableCallback(() => {
    if (!isUnlocked(userId) && !isSending.current && form.isChanged()) tellLost();
  });
  // The form is still there at this moment.
  useLayoutEffect(() => () => noteLock(), [noteLock]);

  /** A tap opens what the toast cuts off; a reference line is opened that way by itself. */
  const refuse = (text: string) => show({ kind: 'error', text, ...(!text.includes('\nRef:') && { detail: text }) });

  /** The same snapshot while the answers are the same: the server may have taken one whose reply was lost. */
  async function prepare({ valid, issues, data }: ValidationResult): Promise<RevisionSnapshot> {
    if (valid) form.session.current?.complete();
    else form.session.current?.dropIgnoredAnswers();
    await form.save();
    const draft = store.getCurrent();
    if (!draft) throw new Error('revision_draft_missing');
    // Every completion stamps the interview's end anew, which is no change of the answers.
    const stamped = systemAnswers(draft.data, display.instrument);
    const answers = JSON.stringify(Object.entries(draft.data).filter(([name]) => !(name in stamped)));
    if (prepared.current?.answers !== answers) {
      prepared.current = undefined;
      const { answers: sent } = submitted.current;
      const isFinished = finishesInterview(String(sent.interview_outcome), revisionOutcome(data, valid));
      const snapshot = await createRevisionSnapshot({
        vaSid: interview.va_sid,
        reasonCode: 'supervisor_correction',
        data: withOwnTimes(draft.data, sent, display.instrument, isFinished),
        completion: { valid, issues },
        draft,
        generation: 0,
      });
      prepared.current = { answers, snapshot };
    }
    return prepared.current.snapshot;
  }

  /**
   * Whether somebody has corrected the interview meanwhile. Then the own changes are entered into that version, and
   * nothing is sent before the supervisor has seen it.
   */
  async function takeCorrections(isCurrent: () => boolean): Promise<boolean> {
    // A missing interview is left for the correction's own request, whose refusal says more.
    const row = await unlessMissing(loadSupervisorDraft(userId, interview));
    const newer = row && versionOf(row);
    if (!newer || !base.isOvertakenBy(newer)) return false;
    const { current: session } = form.session;
    if (!isCurrent() || !session) {
      if (!isUnlocked(userId)) tellLost();
      return true;
    }
    const text = base.takeOver(newer, session);
    submitted.current = newer;
    prepared.current = undefined;
    showAlert(t('supervisionEditInterview'), text, [{ text: t('ok') }]);
    return true;
  }

  async function send(result: ValidationResult): Promise<void> {
    if (isOffline()) return refuse(t('supervisionNeedsConnection'));
    if (!revisionOutcome(result.data, result.valid)) {
      return refuse(t(result.valid ? 'revisionConsentRequired' : 'serverValidation'));
    }
    const isCurrent = latest.watch();
    isSending.current = true;
    try {
      const snapshot = await prepare(result);
      if (await takeCorrections(isCurrent)) return;
      base.noteSending({ answers: JSON.parse(snapshot.answersJson), sha256: snapshot.answersSha256 });
      await sendSupervisorRevision(userId, interview.project_id, snapshot);
      prepared.current = undefined;
      show({ kind: 'success', text: t('revisionSaved') });
      if (!isCurrent()) return;
      guard.release();
      onLeave();
    } catch (error) {
      if (!isUnlocked(userId)) return tellLost();
      if (error instanceof ApiError) prepared.current = undefined;
      refuse(sendFailureMessage(error));
      // Maintenance passes, and the correction exists nowhere but here.
      if (!leavesScreen(error) || isRefusal(error, 403, ErrorCode.MAINTENANCE) || !isCurrent()) return;
      guard.release();
      await reload();
      goHome(router);
    } finally {
      isSending.current = false;
    }
  }

  return {
    form,
    isUnsent,
    busy: action.busy,
    complete: (result: ValidationResult) => void action.run(() => send(result)),
    back: () => form.controller.current?.closePreview() || onLeave(),
    leaveDialog: leaving && {
      onConfirm() {
        setLeaving(undefined);
        leaving.proceed();
      },
      onCancel: () => setLeaving(undefined),
    },
  };
}
