/** The interview itself: the questionnaire form under its bar, with the questions that some menu entries ask first. */
import { type PlatformServices, type ValidationResult, WhoVaForm } from '@corvelle/quellform/native';
import {
  ENGLISH_UI_MESSAGE_TEMPLATES,
  type InstrumentDefinition,
  WHO_VA_BUILT_IN_UI_TRANSLATIONS,
} from '@corvelle/quellform/surface';
import { useEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAttachmentServices } from '../capture/nativeAttachmentServices';
import { ConfirmDialog } from '../kit/ConfirmDialog';
import { platformServices } from '../kit/phone/datePicker';
import { Screen } from '../kit/phone/ui';
import { useShell } from '../kit/shellContext';
import { useWhoFormTheme } from '../kit/theme/formTheme';
import { spacing, useTheme } from '../kit/theme/theme';
import { useToast, useToastClearance } from '../kit/toasts';
import { t } from '../language/i18n';
import type { AccountRecord } from '../model/account';
import type { Answers } from '../model/draft';
import { formUiTranslations, useFormPackRevision } from '../server/uiPacks';
import { lockedNames, nameFromPrefill } from '../store/drafts/prefill';
import type { SendErrorNote } from '../store/sendErrors';
import { isUploadable } from '../sync/upload/submission';
import type { InterviewConsent } from './consent/useInterviewConsent';
import { type FormMenuItem, FormTopBar, Sheet } from './FormTopBar';
import type { LoadedInterview } from './loading/loadedInterview';
import { startAnswers } from './loading/resumedPrefill';
import type { DisplayInstrument } from './loading/useDisplayInstrument';
import { completeInterview, completionErrorText, startLocalSmartVa } from './saving/completion';
import { withUnseen } from './saving/interviewStore';
import { refusalProblems } from './saving/refusalTexts';
import type { InterviewSaving } from './saving/useInterviewSaving';

/**
 * The caller loads the interview and works out its display, saving and consent. This component
 * joins them around the form and keeps for itself just the open question, the number of problems
 * and two refs used while completing.
 */
interface QuestionnaireProps {
  account: AccountRecord;
  draftId: string;
  interview: LoadedInterview;
  display: DisplayInstrument;
  saving: InterviewSaving;
  consent: InterviewConsent;
  /** Why the interview was refused, by the server or by the checks before sending. */
  note: SendErrorNote | undefined;
  /**
   * Called when completing ends in problems. The note is expected back through the prop above,
   * from which the problems shown in the form are made.
   */
  setNote: (note: SendErrorNote) => void;
  switchLocale: (locale: string) => void;
  isTraining: boolean;
}

/** Of the form's own bar at the bottom, with the way to the next section. */
const FOOTER_HEIGHT = 56;

/**
 * The form is sent to this question when completing ends neither as completed nor with problems,
 * so it has to be the name of a question in the instrument.
 */
const OUTCOME_QUESTION = 'interview_outcome';

/**
 * One value serves both the language sheet and the finish dialog, so the two can't be open
 * together. Undefined means that neither is.
 */
type Question = 'finish' | 'language' | undefined;

/** What has to stay empty can't be required. */
function withOptional(instrument: InstrumentDefinition, names: readonly string[]): InstrumentDefinition {
  // The same object goes back when there is nothing to change, so the form sees no new instrument.
  if (names.length === 0) return instrument;
  const questions = instrument.questions.map((question) => {
    if (!names.includes(question.name)) return question;
    // The flag and the validation rules both go, since either could hold up a question that stays
    // empty. The question is copied, which leaves the display's own instrument as it was.
    const { validation: _, ...optional } = { ...question, required: false };
    return optional;
  });
  return { ...instrument, questions };
}

/**
 * An answer takes one of two ways out of here. The form's own completion and the menu's early
 * finish both end in complete(), which differs between them by the save step it is given and by
 * whether the local Smart VA run may start.
 */
export function Questionnaire({
  account,
  draftId,
  interview,
  display,
  saving,
  consent,
  note,
  setNote,
  switchLocale,
  isTraining,
}: QuestionnaireProps) {
  const { show } = useToast();
  const { openSheet } = useShell();
  const insets = useSafeAreaInsets();
  // Messages have to clear the form's footer and the system's inset below it: an inset of 34 gives
  // a clearance of 90.
  useToastClearance(FOOTER_HEIGHT + insets.bottom);
  const theme = useWhoFormTheme();
  const packRevision = useFormPackRevision();
  const [asking, setAsking] = useState<Question>();
  // Set by the form through onProblemsChange and handed to the bar, which shows it.
  const [problemCount, setProblemCount] = useState(0);
  const { db, project, config, prefill, standalone } = interview;
  const { locale } = display;
  // Both are refs, so read their current value at the moment of use and allow for it being unset,
  // as the calls below do.
  const { controller, session } = saving;

  const { guardLeaving } = saving;
  // The function is the effect itself, so whatever it returns is run as the cleanup. It is set up
  // again when its identity changes and when the screen is mounted anew.
  useEffect(guardLeaving, [guardLeaving]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts change with the packs
  const uiTranslations = useMemo(
    () => formUiTranslations(WHO_VA_BUILT_IN_UI_TRANSLATIONS, ENGLISH_UI_MESSAGE_TEMPLATES),
    [packRevision],
  );
  const attachments = useAttachmentServices({ db, draftId, projectId: interview.projectId });
  // The watched attachment services are spread last, so they win over a phone service of the same
  // name. The memo keeps one object for the form between renders.
  const platform = useMemo<PlatformServices>(
    () => ({ ...platformServices, ...saving.recordings.watch(attachments) }),
    [attachments, saving.recordings],
  );
  // Made again when the note changes, so a refusal found while completing replaces the problems
  // that the form was opened with.
  const serverProblems = useMemo(() => refusalProblems(note, t('refusalNotAcceptedNoReason')), [note]);
  const lockedByPrefill = useMemo(() => lockedNames(prefill), [prefill]);
  const { covered } = consent;
  // A name can be locked by the prefill and by consent at once; the set keeps it once. Locked [a,
  // b] with covered [b, c] gives [a, b, c].
  const locked = [...new Set([...lockedByPrefill, ...covered])];
  // Covered questions are locked as well as optional. If one stayed required while locked and
  // empty, nobody could fill it in and the form could not become valid.
  const instrument = useMemo(() => withOptional(display.instrument, covered), [display.instrument, covered]);
  // Answers to covered questions that are kept out of the form. The store wrapper below is handed
  // this same ref, so emptying it here takes effect in the wrapper without a new render or a new
  // store.
  const unseen = useRef<Answers>({});
  // Without covered questions nothing has to be held back, and the plain store is used. The
  // wrapper is made anew when the covered names change; the ref and what it holds stay.
  const draftStore = useMemo(
    () => (covered.length > 0 ? withUnseen(saving.store, covered, unseen) : saving.store),
    [saving.store, covered],
  );

  /** These texts are longer than a message shows at first: a tap opens the rest. */
  const refuse = (text: string) => show({ kind: 'error', text, ...(!text.includes('\n') && { detail: text }) });
  /** Hidden answers are dropped only once nothing stands in the way of finishing. */
  function saveComplete(): Promise<void> {
    // Completing the session comes before the write, so that what is saved no longer has the
    // answers it drops. Without a session just the write is done.
    session.current?.complete();
    return saving.finishForm();
  }
  // A ref and not state: a second tap can come before the next render, and would still read the
  // old state.
  const isCompleting = useRef(false);
  // The defaults are those of a full finish from the form. The early finish passes its own save
  // step and turns the Smart VA run off.
  async function complete(result: ValidationResult, save = saveComplete, runSmartVa = true): Promise<void> {
    // A call made while another is still saving is dropped without a message.
    if (isCompleting.current) return;
    // A name that was given elsewhere would be lost, and is shown again once consent can be asked for.
    const wouldLose = result.valid && Object.values(unseen.current).some(Boolean);
    // The data is tested as if it were not valid. An interview that can be sent even so goes on,
    // although the held-back answers are then given up. Otherwise it stops here, before the busy
    // flag is set, so a later try is not blocked.
    if (wouldLose && !isUploadable(result.data, { valid: false })) return refuse(t('consentUnavailableInterview'));
    isCompleting.current = true;
    // Kept so that a failed save can put the held-back answers back in the catch below.
    const kept = unseen.current;
    try {
      // The save step is passed as a callback, so the held-back answers are emptied when
      // completeInterview gets to saving and not before. An outcome reached without saving leaves
      // them in place.
      const outcome = await completeInterview(interview, draftId, result, () => {
        // Without the respondent's consent the server would refuse the interview for them.
        unseen.current = {};
        return save();
      });
      if (outcome.kind === 'completed') {
        // Runs for a valid, full finish whose consent was not refused. It isn't awaited: closing
        // the draft and leaving the screen go on at once.
        if (runSmartVa && result.valid && !consent.isRefused) startLocalSmartVa(account, interview, draftId);
        saving.close();
        saving.exit();
        show({ kind: 'success', text: t('draftSaved') });
      } else if (outcome.kind === 'problems') {
        // The note is set before the form is told to open its problems, as the list is made from
        // the note.
        setNote(outcome.note);
        controller.current?.showProblems();
      } else {
        // What is still being recorded would go with its page.
        await saving.finishForm();
        // Done after the awaited write, so the page with a running recording is still there until
        // that has been saved.
        controller.current?.goToQuestion(OUTCOME_QUESTION);
        refuse(t('finishNeedsOutcome'));
      }
    } catch (error) {
      // The interview goes on.
      unseen.current = kept;
      // Reached when completeInterview fails, and also when the write in the branch above does.
      // The screen stays open in either case.
      refuse(completionErrorText(error));
    } finally {
      // Runs on success, problems and errors alike, so the interview can be completed again after
      // something was corrected.
      isCompleting.current = false;
    }
  }

  /** Hidden answers may be missed only for want of another one, so just those are dropped that would mislead. */
  function finishIncomplete(): void {
    // The dialog goes first, so it is closed even when there is no session to finish.
    setAsking(undefined);
    // Read once: the save step runs later and must work on the session that was validated here,
    // whatever the ref holds by then.
    const { current } = session;
    if (!current) return;
    // The order matters: misleading answers are dropped, the session is ended, and then the rest
    // is written. Writing first would store the dropped answers too.
    const save = () => {
      current.dropIgnoredAnswers();
      current.end();
      return saving.finishForm();
    };
    // Validation runs before the save step drops anything. Its result may well be invalid;
    // complete() takes it either way and leaves the decision to completeInterview.
    void complete(current.validate(), save, false);
  }

  /** Who has recorded that the interview ended early is asked whether that is all, not for every open answer. */
  const offerToFinish = (_: unknown, atEnd: boolean): boolean => {
    // Without a session the test runs on no answers. The result goes back to the form's
    // onValidation and is true exactly when the finish dialog was opened.
    const endedEarly = atEnd && isUploadable(session.current?.data ?? {}, { valid: false });
    if (endedEarly) setAsking('finish');
    return endedEarly;
  };

  const languages = project.form_options.available_locales ?? [];
  // Entries that don't apply stand as false and are filtered out before the bar gets them, which
  // keeps the order of the menu readable here.
  const menu: (FormMenuItem | false)[] = [
    { key: 'finish', label: t('finishIncomplete'), onPress: () => setAsking('finish') },
    languages.length > 1 && {
      key: 'language',
      label: t('questionnaireLanguage'),
      // Offered from two languages up, as one alone leaves nothing to switch to.
      onPress: () => setAsking('language'),
    },
    { key: 'help', label: t('formHelp'), onPress: () => openSheet('help') },
    { key: 'preview', label: t('formPreviewAnswers'), onPress: () => controller.current?.openPreview() },
    { key: 'save', label: t('saveNow'), onPress: () => void saving.saveNow() },
    consent.canChange && {
      key: 'consent',
      label: t('consentChangeDecision'),
      onPress: () => void consent.changeConsent(),
    },
    saving.canDelete && { key: 'delete', label: t('deleteDraft'), onPress: () => saving.setDialog('delete') },
  ];

  const { state } = consent;
  // Decides whether the bar has a consent chip. Until the state is ready there is neither a chip
  // nor the line about consent that can't be had.
  const isConsentAsked = state.kind === 'ready' && state.required;
  const isConsentUnknown = state.kind === 'ready' && state.unavailable === true;

  return (
    <Screen variant="immersive" title={t('appName')}>
      <FormTopBar
        title={nameFromPrefill(prefill) ?? t('appName')}
        saveState={saving.saveState}
        onBack={() => void saving.leave()}
        menuItems={menu.filter((item) => item !== false)}
        problemCount={problemCount}
        onProblems={() => controller.current?.showProblems()}
        consentChip={
          isConsentAsked
            ? {
                label: t(consent.decision === 'granted' ? 'consentChipAgreed' : 'consentChipNotRecorded'),
                decision: consent.decision ?? 'none',
                onPress: consent.canChange ? () => void consent.changeConsent() : undefined,
              }
            : undefined
        }
      />
      {isTraining && <Line text={`${t('trainingMode')} · ${t('trainingPractice')}`} short />}
      {display.fallsBack && (
        <Line text={t(standalone ? 'questionnairePartialEnglishFallback' : 'questionnaireEnglishFallback')} />
      )}
      {isConsentUnknown && <Line text={t('consentUnavailableInterview')} />}
      <View style={sheet.form}>
        <WhoVaForm
          key={`${locale}:${covered.length}`}
          theme={theme}
          instrument={instrument}
          locale={locale}
          uiTranslations={uiTranslations}
          showEnglish={locale !== 'en'}
          draftId={draftId}
          draftStore={draftStore}
          initialData={startAnswers(interview, consent)}
          {...(locked.length > 0 && { lockedQuestionNames: locked })}
          platform={platform}
          condensePrompts
          compactFooter
          autoSaveDraftOnChange
          safeInsets={{ top: insets.top, bottom: insets.bottom }}
          serverProblems={serverProblems}
          onProblemsChange={setProblemCount}
          onReady={consent.onReady}
          onChange={consent.onChange}
          onDraftController={saving.onDraftController}
          onDraftRestored={consent.onRestored}
          onDraftError={saving.onDraftError}
          onDraftSaved={saving.onDraftSaved}
          onValidation={offerToFinish}
          onComplete={(result) => void complete(result)}
        />
      </View>
      <Sheet
        visible={asking === 'language'}
        title={t('questionnaireLanguage')}
        items={languages.map(({ code, label }) => ({
          key: code,
          label,
          selected: code === config.locale,
          // The entry marked as selected goes by config.locale, while the form is drawn in the
          // display's locale, so the mark can differ from the language on screen.
          onPress: () => switchLocale(code),
        }))}
        onClose={() => setAsking(undefined)}
      />
      {consent.whoNoDialog}
      {saving.dialog === 'leave' && (
        <ConfirmDialog
          title={t('leaveUnsavedTitle')}
          message={t('leaveUnsavedMessage')}
          confirmLabel={t('leaveAnyway')}
          cancelLabel={t('stay')}
          onConfirm={() => {
            // The question is closed and the screen left directly. The bar's back button goes
            // through saving.leave() instead.
            saving.setDialog(undefined);
            saving.exit();
          }}
          onCancel={() => saving.setDialog(undefined)}
        />
      )}
      {saving.dialog === 'delete' && (
        <ConfirmDialog
          title={t('deleteDraftTitle')}
          message={t('deleteDraftMessage')}
          confirmLabel={t('deleteDraft')}
          destructive
          onConfirm={() => void saving.deleteThisDraft()}
          onCancel={() => saving.setDialog(undefined)}
        />
      )}
      {asking === 'finish' && (
        <ConfirmDialog
          title={t('finishIncompleteTitle')}
          message={t('finishIncompleteMessage')}
          confirmLabel={t('finishIncomplete')}
          cancelLabel={t('stay')}
          onConfirm={finishIncomplete}
          onCancel={() => setAsking(undefined)}
        />
      )}
    </Screen>
  );
}

/**
 * A muted line between the bar and the form. A short one is cut to a single line, as for the
 * training mode; the others wrap, so that their whole text can be read.
 */
function Line({ text, short = false }: { text: string; short?: boolean | undefined }) {
  const { ui, typography } = useTheme();
  return (
    <Text {...(short && { numberOfLines: 1 })} style={[typography.caption, sheet.line, { color: ui.mutedForeground }]}>
      {text}
    </Text>
  );
}

/**
 * The form takes the height that the bar and the lines above it leave over.
 */
const sheet = StyleSheet.create({
  form: { flex: 1 },
  line: { paddingHorizontal: spacing.md, paddingVertical: spacing.xxs },
});
