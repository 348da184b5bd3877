// One open interview: joins its form to saving, consent, attachments, language and submission.
import type {
  RestoreStatus,
  ServerProblem,
  UniversalWhoVaSession,
  ValidationResult,
} from '@corvelle/quellform/browser';
import { useRef, useState } from 'react';
import { systemAnswers } from '../../interview/revision/revisionRules';
import { browserErrorText } from '../../kit/browserErrorText';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import type { Answers } from '../../model/draft';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';
import { isOutOfReach } from '../../server/network';
import { agreeConsentOnPage, isRefused } from '../../store/consent/consentAnswers';
import { recallFromData, writeWebRecall } from '../../store/drafts/interviewerRecall';
import { attachmentIdOf } from '../attachments/attachmentPlatform';
import { useInterviewAttachments } from '../attachments/useInterviewAttachments';
import { useAppState } from '../session/appState';
import { summaryAnswers } from './caseSummary';
import { readFormOptions } from './draftOpening';
import { type OpenInterview, translatedResolvedInstrument } from './interviewLoading';
import { interviewErrorText, submissionProblems } from './interviewTexts';
import { questionsWithoutFile, submitInterview, submittedParams } from './submission';
import { useDraftConsent } from './useDraftConsent';
import { type DraftSaving, useDraftSaving } from './useDraftSaving';
import { useEarlyEnd } from './useEarlyEnd';
import type { FinalSave } from './useInterviewOpening';
import { useRevisionSending } from './useRevisionSending';

export interface InterviewProps {
  interview: OpenInterview;
  bySupervisor: boolean;
  returnRoute: string;
  onClosed(save: FinalSave): void;
}

function useQuestionnaireLanguage(interview: OpenInterview, saving: DraftSaving) {
  const { bootstrap, detail, resolved, server, store } = interview;
  const { chooseUiLocale } = useAppState();
  const [shown, setShown] = useState({ locale: interview.locale, ...interview.displayed });
  const [isForbidden, setForbidden] = useState(false);

  async function switchTo(locale: string, isCurrent: () => boolean): Promise<void> {
    if (locale === shown.locale) return chooseUiLocale(locale);
    await saving.saveAll();
    const options = await readFormOptions(detail.draft.project_id, bootstrap.csrf);
    const displayed = await translatedResolvedInstrument(resolved, locale, options, bootstrap.csrf);
    if (!isCurrent()) return;
    store.setLocaleMetadata(locale, options.translation_versions?.[locale] ?? 0);
    await saving.save();
    await server?.saveLanguage();
    if (!isCurrent()) return;
    await chooseUiLocale(locale);
    // The form has taken answers all this while, and is about to be rebuilt from the store.
    await saving.saveAll();
    setShown({ locale, ...displayed });
  }

  /** True when the language was switched. */
  async function select(locale: string): Promise<boolean> {
    let switched = false;
    await saving.attempt(async (isCurrent) => {
      const before = server?.getLocaleMetadata();
      try {
        await switchTo(locale, isCurrent);
        switched = true;
      } catch (error) {
        if (before) server?.restoreLocaleMetadata(before);
        // Unsaved answers and a revision live only in the form: it stays for them, until new terms are accepted, and through
        // the server's maintenance.
        const isSaved = server !== undefined && !interview.saveState.get().saveFailed;
        const isGate = isOutOfReach(error) || (error instanceof ApiError && error.code === ErrorCode.TERMS_REQUIRED);
        const isRefused = error instanceof ApiError && error.status === 403 && !isGate;
        if (isSaved && isRefused) setForbidden(true);
        throw error;
      }
    }, browserErrorText);
    return switched;
  }

  return { ...shown, isForbidden, select };
}

export function useInterview({ interview, bySupervisor, returnRoute, onClosed }: InterviewProps) {
  const { bootstrap, detail, draftId, runtime, server } = interview;
  const [summary, setSummary] = useState(() => summaryAnswers(interview.answers));
  const [welcomeNote, setWelcomeNote] = useState(interview.welcomeNote);
  const [serverProblems, setServerProblems] = useState<ServerProblem[]>();
  const [isSubmitting, setSubmitting] = useState(false);
  const form = useRef<UniversalWhoVaSession>(undefined);
  /** The form's answers as last seen, once it has loaded the draft. */
  const seen = useRef<Answers>(undefined);

  const attachments = useInterviewAttachments({
    web: runtime,
    userId: bootstrap.user.user_id,
    draftId: server && draftId,
    draftsEndpoint: bootstrap.links.intakeDrafts,
    csrf: bootstrap.csrf,
    labelFor,
  });
  const saving = useDraftSaving({ interview, returnRoute, onClosed, sendAttachments: attachments.send });
  const consent = useDraftConsent(interview, saving, attachments.discard);
  const revision = useRevisionSending({ interview, saving, form, bySupervisor });
  const language = useQuestionnaireLanguage(interview, saving);

  const [attempts, setAttempts] = useState(0);
  const [restore, setRestore] = useState<{ formKey: string; status: RestoreStatus }>();
  const formKey = [language.locale, consent.reverts, attempts].join(':');

  function labelFor(id: string): string | undefined {
    const answers = saving.latestAnswers() ?? detail.envelope.data ?? {};
    return labelOf(({ name }) => attachmentIdOf(answers[name]) === id);
  }

  function labelOf(isAsked: (question: { name: string }) => boolean): string | undefined {
    const question = language.instrument.questions.find(isAsked);
    const label = question && runtime.localizeText(question.label, language.locale, question.name);
    return label?.replace(/<[^>]*>/g, '').trim() || undefined;
  }

  const onReady = useStableCallback((session: UniversalWhoVaSession) => {
    form.current = session;
    seen.current = undefined;
    consent.whoNo.onReady(session);
  });

  const onDraftRestored = useStableCallback(({ status }: { status: RestoreStatus }) => {
    setRestore({ formKey, status });
    if (status === 'error') return;
    if (restore?.status === 'error') interview.saveState.change({ saveFailed: false, error: '' });
    seen.current = form.current?.data;
    if (server) agreeConsentOnPage(form.current, consent.status?.decision);
    if (form.current) saving.noteOpened(form.current.data);
  });

  const onChange = useStableCallback((answers: Answers) => {
    if (server) {
      // Before the dialog opens, or the next automatic save would send the "no".
      if (isRefused(answers)) server.holdNo(true);
      if (!consent.whoNo.onChange(answers)) return;
      saving.noteChange(answers);
      writeWebRecall(bootstrap.user.user_id, recallFromData(answers));
    } else if (seen.current && seen.current !== answers) {
      // The form also reports loading its draft and moving between sections; neither is an edit.
      revision.noteChange();
      saving.noteChange(answers);
    }
    setSummary((held) => summaryAnswers(answers, held));
    if (!seen.current) return;
    seen.current = answers;
    if (server) agreeConsentOnPage(form.current, consent.status?.decision);
  });

  async function submit(completion: ValidationResult, isCurrent: () => boolean): Promise<void> {
    setServerProblems(undefined);
    if (!server) {
      // What is sent are the answers as saved; a submission brings its own.
      if (completion.valid) form.current?.complete();
      await saving.save();
      return revision.send(completion, isCurrent);
    }
    setSubmitting(true);
    try {
      const submission = { bootstrap, draftId, server, save: saving.save, sendAttachments: attachments.send };
      const outcome = await submitInterview(submission, completion);
      if ('waiting' in outcome) saving.showError(t('webAttachmentsSubmitWaiting', { count: outcome.waiting }));
      else if (isCurrent()) saving.finish(submittedParams(outcome.reply));
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      if (error.code === ErrorCode.CONSENT_REQUIRED) void consent.reload();
      if (error.code === ErrorCode.ATTACHMENTS_PENDING) {
        // Nothing waits in this browser any more, so what the server lacks is elsewhere or gone.
        const missing = await questionsWithoutFile(bootstrap, draftId, completion.data);
        const labels = missing.map((asked) => labelOf(({ name }) => name === asked) ?? asked);
        if (labels.length > 0) return saving.showError(t('webAttachmentsElsewhere', { questions: labels.join('; ') }));
      }
      if (error.status !== 422) throw error;
      setServerProblems(submissionProblems(error));
      saving.controller.current?.showProblems();
    } finally {
      setSubmitting(false);
    }
  }
  const submitErrorText =
    server && ((error: unknown) => interviewErrorText(error, language.instrument, language.locale));
  const complete = (completion: ValidationResult) =>
    void saving.attempt((isCurrent) => submit(completion, isCurrent), submitErrorText);
  const earlyEnd = useEarlyEnd(form, complete);

  return {
    attachments,
    saving,
    consent,
    revision,
    language,
    earlyEnd,
    summary,
    welcomeNote,
    dismissWelcome: () => setWelcomeNote(''),
    /** Another key rebuilds the form, which then reads its draft again. */
    formKey,
    /** Nothing until the form has read its draft, or failed to. */
    restored: restore?.formKey === formKey ? restore.status : undefined,
    retryRestore: () => setAttempts(attempts + 1),
    /** Its files can take minutes, and the submission lacks whatever is answered meanwhile. */
    isSubmitting,
    formProps: {
      // The form takes no end of the interview from a draft, and would drop that of a revised one.
      initialData: systemAnswers(saving.latestAnswers() ?? interview.answers, language.instrument),
      serverProblems,
      onReady,
      onChange,
      onDraftRestored,
      onDraftController: saving.onDraftController,
      onDraftSaved: saving.onDraftSaved,
      onDraftError: saving.onDraftError,
      onValidation: earlyEnd.onValidation,
      onComplete: complete,
    },
  };
}
