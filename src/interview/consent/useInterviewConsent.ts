import type { RestoreStatus, UniversalWhoVaSession } from '@corvelle/quellform/native';
import { WHO_VA_FORM_VERSION } from '@corvelle/quellform/surface';
import { useEffect, useRef, useState } from 'react';
import { useToast } from '../../kit/toasts';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import type { ConsentEnvelope } from '../../model/consent';
import type { Answers, DraftEnvelope } from '../../model/draft';
import { agreeConsentOnPage, CONSENT_QUESTION, refusalAnswers } from '../../store/consent/consentAnswers';
import { withoutCovered } from '../../store/consent/consentStore';
import { selectActiveNoticeVersion } from '../../store/consent/noticeDigest';
import { completeRefusal } from '../../store/drafts/draftLifecycle';
import { deleteCoveredAttachments } from '../../store/media/attachmentStore';
import type { SendErrorNote } from '../../store/sendErrors';
import type { LoadedInterview } from '../loading/loadedInterview';
import type { InterviewSaving } from '../saving/useInterviewSaving';
import { type ConsentGateState, checkConsent, recordDecision, reopenAfterWhoNo } from './consentSteps';
import { useRespondentConsent } from './useRespondentConsent';
import { useWhoNoConfirm } from './useWhoNoConfirm';

interface ConsentInputs {
  userId: string;
  draftId: string;
  interview: LoadedInterview;
  setInterview: (interview: LoadedInterview) => void;
  saving: InterviewSaving;
  setNote: (note: SendErrorNote | undefined) => void;
}

const NOTHING_COVERED: readonly string[] = [];

/** Holds the questionnaire back until the respondent's consent is known, and takes every later decision. */
export function useInterviewConsent({ userId, draftId, interview, setInterview, saving, setNote }: ConsentInputs) {
  const { show } = useToast();
  const [state, setState] = useState<ConsentGateState>({ kind: 'checking' });
  const [failure, setFailure] = useState<unknown>();
  const [attempt, setAttempt] = useState(0);
  const [heldRefusal, setHeldRefusal] = useState(false);
  const [refusalFetched, setRefusalFetched] = useState(false);
  const [busy, setBusy] = useState(false);
  const respondent = useRespondentConsent();
  const { db, projectId } = interview;
  const { session, report } = saving;

  // biome-ignore lint/correctness/useExhaustiveDependencies: consent belongs to the draft, whatever else changes
  useEffect(() => {
    let current = true;
    setState({ kind: 'checking' });
    setFailure(undefined);
    setNote(undefined);
    checkConsent(userId, interview, draftId)
      .then((found) => {
        if (!current) return;
        setInterview(found.interview);
        setNote(found.note);
        setHeldRefusal(found.heldRefusal);
        setRefusalFetched(found.refusalFetched);
        respondent.restoreFrom(found.answers);
        setState(found.state);
      })
      .catch((error) => current && setFailure(error));
    return () => {
      current = false;
    };
  }, [db, projectId, draftId, attempt]);

  const ready = state.kind === 'ready' ? state : undefined;
  const decision = ready?.decision;
  const covered = ready?.covered ?? NOTHING_COVERED;
  const config = state.kind === 'ask' || state.kind === 'ready' ? state.config : undefined;

  /** One step at a time: a second press must not record a second decision. */
  const isWorking = useRef(false);
  async function step(work: () => Promise<void>): Promise<void> {
    if (isWorking.current) return;
    isWorking.current = true;
    setBusy(true);
    try {
      await work();
    } catch (error) {
      report(error);
    } finally {
      isWorking.current = false;
      setBusy(false);
    }
  }

  async function storeRefusal(makeAnswers: (answers: Answers) => Answers): Promise<void> {
    const { instrument } = interview.definition;
    const now = new Date().toISOString();
    const stored = await saving.store.load(draftId);
    const blank: Omit<DraftEnvelope, 'data' | 'updatedAt'> = {
      schemaVersion: 1,
      formVersion: WHO_VA_FORM_VERSION,
      id: draftId,
      instrumentId: instrument.id,
      instrumentVersion: instrument.version,
      currentSection: instrument.sections[0]?.name ?? '',
      createdAt: now,
    };
    await saving.store.save({ ...(stored ?? blank), updatedAt: now, data: makeAnswers(stored?.data ?? {}) });
  }

  const recordConsent = (envelope: ConsentEnvelope) =>
    step(async () => {
      if (!config) return;
      const resumes = heldRefusal || decision === 'refused';
      const recorded = await recordDecision(userId, interview, draftId, envelope, config, resumes);
      const agreed = recorded.state.decision === 'granted';
      // It waits among the drafts until it is saved: who is called away before that must not ask the family again.
      if (!agreed && !(await saving.store.load(draftId))) await storeRefusal(refusalAnswers);
      setInterview(recorded.interview);
      setState(recorded.state);
      respondent.setChangingConsent(false);
      if (agreed && heldRefusal) {
        setHeldRefusal(false);
        respondent.setWhoRefused(true);
      }
      const texts = ready
        ? { agreed: 'consentChangedAgreed', refused: 'consentChangedRefused' }
        : { agreed: 'consentRecordedForInterview', refused: 'consentRefusedInterview' };
      const text = t(agreed ? texts.agreed : texts.refused);
      // What a refusal changes is longer than a message shows at first: a tap opens the rest.
      show(agreed ? { kind: 'success', text } : { kind: 'info', text, detail: text });
    });

  /** From the questionnaire: nothing typed may be left behind in a form that is about to go. */
  const changeConsent = () =>
    step(async () => {
      await saving.finishForm();
      respondent.setChangingConsent(true);
    });

  async function confirmNo(): Promise<void> {
    saving.isNoPending.current = false;
    try {
      await saving.finishForm();
      respondent.setWhoRefused(true);
    } catch (error) {
      // The store still holds every answer: the question stays open until they are removed or the "no" is taken back.
      saving.isNoPending.current = true;
      report(error);
      whoNo.onChange(session.current?.data ?? {});
    }
  }
  const whoNo = useWhoNoConfirm({
    onConfirmed: () => void confirmNo(),
    onReverted: () => void saving.controller.current?.saveDraft(),
  });

  /** True when the form held answers that must stay empty; its change is then reported anew. */
  function removeCovered(form: UniversalWhoVaSession): boolean {
    const allowed = withoutCovered(form.data, covered);
    if (allowed === form.data) return false;
    form.replaceData(allowed);
    deleteCoveredAttachments(db, draftId, covered).catch(() => {});
    void saving.controller.current?.saveDraft();
    return true;
  }

  const onReady = useStableCallback((form: UniversalWhoVaSession) => {
    session.current = form;
    whoNo.onReady(form);
    removeCovered(form);
    agreeConsentOnPage(form, decision);
  });
  const onRestored = useStableCallback(({ status }: { status: RestoreStatus }) => {
    saving.onRestored(status);
    if (session.current) removeCovered(session.current);
  });
  const onChange = useStableCallback((answers: Answers) => {
    const form = session.current;
    if (!form || removeCovered(form)) return;
    saving.isNoPending.current = answers[CONSENT_QUESTION] === 'no';
    if (whoNo.onChange(answers)) agreeConsentOnPage(form, decision);
  });

  const saveRefusal = (makeAnswers: (answers: Answers) => Answers) =>
    step(async () => {
      await storeRefusal(makeAnswers);
      await completeRefusal(db, draftId);
      saving.exit();
      show({ kind: 'success', text: t('draftSaved') });
    });

  const reopenConsent = () => {
    if (!ready?.config) show({ kind: 'error', text: t('consentUnavailableInterview') });
    else if (decision === 'refused' || selectActiveNoticeVersion(ready.config)) respondent.setChangingConsent(true);
    // A project without a notice has only the questionnaire's own question to ask again.
    else respondent.setConfirmWhoGrant(true);
  };

  const grantWhoConsent = () =>
    step(async () => {
      setInterview(await reopenAfterWhoNo(interview, draftId, covered));
      setHeldRefusal(false);
      respondent.setWhoRefused(false);
      respondent.setConfirmWhoGrant(false);
    });

  const consentRefused = heldRefusal || decision === 'refused';
  return {
    state,
    failure,
    retry: () => setAttempt(attempt + 1),
    config,
    covered,
    decision,
    busy,
    respondent,
    refusalFetched,
    isRefused: consentRefused || respondent.whoRefused,
    isAsking: state.kind === 'ask' || (respondent.changingConsent && ready?.config !== undefined),
    /** The decision can be changed from the questionnaire. */
    canChange: Boolean(ready?.required && ready.config),
    recordConsent,
    changeConsent,
    grantWhoConsent,
    refusal: respondent.refusalHandlers({ consentRefused, saveRefusal, reopenConsent, grantWhoConsent }),
    whoNoDialog: whoNo.dialog,
    onReady,
    onRestored,
    onChange,
  };
}

export type InterviewConsent = ReturnType<typeof useInterviewConsent>;
