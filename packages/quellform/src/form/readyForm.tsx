/** A mounted form over its questionnaire: the interview's session, its draft, and the way through its sections. */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { finishRecordings, flushPendingAnswers, isRecording } from '../controls/pendingAnswers';
import { createDraftId } from '../engine/drafts';
import { resolveUiMessages, WHO_VA_BUILT_IN_UI_TRANSLATIONS } from '../engine/messages';
import { getQuestion, withoutRefusedAnswers } from '../engine/rules';
import { createWhoVaSession, type UniversalWhoVaSession } from '../engine/session';
import { localeFromLanguageName } from '../engine/translations';
import type { AnswerValue, InstrumentDefinition, ValidationIssue } from '../engine/types';
import { useDraft } from './draftController';
import { useElements } from './elements';
import { useHandler } from './handlers';
import { FormPage } from './pageFlow';
import { AnswerPreview } from './preview';
import { ProblemsDialog } from './problems';
import { choiceWordsIn, plainLabelOf } from './questionTexts';
import type { DraftController, FormNavigationState, FormView, WhoVaFormProps } from './types';
import { useAssists } from './useAssists';
import { usePlace } from './usePlace';
import { useProblems } from './useProblems';

type ReadyFormProps = WhoVaFormProps & { instrument: InstrumentDefinition };

interface Opened {
  session: UniversalWhoVaSession;
  draftId: string;
  /** The position in the host's history, where it belongs to this interview. */
  position: FormNavigationState | undefined;
}

const openSession = (
  { instrument, session, initialData, lockedQuestionNames, draftId, uiTranslations }: ReadyFormProps,
  locale: string,
  found: FormNavigationState | undefined,
): Opened => {
  if (session && initialData) throw new Error('WhoVaForm cannot combine a caller-owned session with initialData');
  const isOurs = found?.instrumentId === instrument.id && (draftId === undefined || found.draftId === draftId);
  const position = isOurs ? found : undefined;
  const id = draftId ?? position?.draftId ?? createDraftId();
  if (session) {
    if (position?.data) session.replaceData(position.data);
    if (position) session.goToSection(position.currentSection);
    return { session, draftId: id, position };
  }
  const known = initialData ?? position?.data;
  const created = createWhoVaSession(instrument, {
    initialData: known && withoutRefusedAnswers(instrument, known),
    lockedQuestionNames,
    initialSection: position?.currentSection,
    locale,
    uiTranslations,
  });
  return { session: created, draftId: id, position };
};

/** Keeps the session in step with the form's props, and the form and its host with the session. */
function useSessionBinding(
  session: UniversalWhoVaSession,
  locale: string,
  { instrument, session: given, uiTranslations, lockedQuestionNames, onReady, onChange }: ReadyFormProps,
) {
  const [snapshot, setSnapshot] = useState(() => session.getSnapshot());
  useEffect(() => session.subscribe(setSnapshot), [session]);
  useEffect(() => {
    onReady?.(session);
    return session.subscribe((changed) => onChange?.(changed.data, changed));
  }, [session, onReady, onChange]);
  useEffect(() => session.setLocale(locale, uiTranslations), [session, locale, uiTranslations]);
  // By content, since a host may well make a new list each time it draws.
  const locks = lockedQuestionNames?.join(' ');
  const applied = useRef(given ? undefined : locks);
  useEffect(() => {
    if (locks === undefined || locks === applied.current) return;
    applied.current = locks;
    session.setLockedQuestionNames(locks.split(' '));
  }, [session, locks]);
  useEffect(() => session.setInstrument(instrument), [session, instrument]);
  return snapshot;
}

function useDraftIssues() {
  const [draftIssues, setDraftIssues] = useState<ReadonlyMap<string, ValidationIssue>>(new Map());
  const onDraftIssue = useCallback((question: string, issue?: ValidationIssue) => {
    setDraftIssues((before) => {
      if (before.get(question) === issue) return before;
      const after = new Map(before);
      if (issue) after.set(question, issue);
      else after.delete(question);
      return after;
    });
  }, []);
  return { draftIssues, onDraftIssue };
}

export function ReadyForm(given: ReadyFormProps) {
  const host = useElements();
  const { uiTranslations = WHO_VA_BUILT_IN_UI_TRANSLATIONS, ...rest } = given;
  const props = { ...rest, uiTranslations };
  const { instrument, draftStore = host.draftStore, onDraftController } = props;
  const { navigation } = host;
  const locale = props.locale ?? localeFromLanguageName(instrument.defaultLanguage ?? '') ?? 'en';
  const messages = useMemo(() => resolveUiMessages(locale, uiTranslations), [locale, uiTranslations]);
  const [{ session, draftId, position }] = useState(() => openSession(props, locale, navigation?.read()));
  const snapshot = useSessionBinding(session, locale, props);
  const { data, currentSection, questions } = snapshot;
  const [view, setView] = useState<FormView>(position?.view ?? 'form');
  const [drawerOpen, setDrawerOpen] = useState(false);
  const { draftIssues, onDraftIssue } = useDraftIssues();
  const place = usePlace(view, currentSection.name);
  const draft = useDraft({
    ...props,
    session,
    draftId,
    store: draftStore,
    navigation,
    openedAt: position,
    data,
    setView,
  });
  const problems = useProblems({ ...props, data, draftIssues, locale, messages });
  const assists = useAssists({
    session,
    snapshot,
    instrument,
    locale,
    messages,
    active: view === 'form' && draft.ready,
  });
  const { save } = draft;

  const here = { instrumentId: instrument.id, draftId, currentSection: currentSection.name };
  const leavingPreview = useRef(false);
  const keepPosition = useHandler(() => {
    // The entry that is being left stays the preview, so that the way forward leads there again.
    if (!leavingPreview.current) navigation?.replace({ ...here, view, data });
    leavingPreview.current = false;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these changes the position
  useEffect(keepPosition, [keepPosition, instrument.id, draftId, currentSection.name, data, view]);

  const showProblems = useHandler(() => {
    flushPendingAnswers();
    problems.show();
  });

  const leaving = useRef(false);
  /** A recording goes with its page, so it becomes the answer first; one that cannot be kept holds the page. */
  const leavePage = useHandler(async (move: () => void) => {
    if (leaving.current) return;
    if (isRecording()) {
      leaving.current = true;
      const kept = await finishRecordings().catch(() => false);
      leaving.current = false;
      if (!kept) return;
    }
    move();
  });

  const opening = useRef(false);
  const showPreview = useHandler(async () => {
    if (opening.current || view === 'preview') return;
    opening.current = true;
    await save();
    opening.current = false;
    navigation?.push({ ...here, view: 'preview' });
    setView('preview');
  });
  const openPreview = useCallback(() => void leavePage(() => void showPreview()), [leavePage, showPreview]);
  /** Where the interviewer was at work, and gets back to after a look at the preview. */
  const atWork = useRef<string>(undefined);
  const wasPreview = useRef(false);
  const returnToWork = useHandler(() => {
    const { current: question } = atWork;
    const isBack = wasPreview.current && view === 'form';
    wasPreview.current = view === 'preview';
    if (isBack && question !== undefined && questions.some(({ name }) => name === question)) place.goTo(question);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a change of view leads back
  useEffect(returnToWork, [returnToWork, view]);
  const leavePreview = useHandler(() => {
    leavingPreview.current = navigation !== undefined;
    setView('form');
    navigation?.back();
  });

  const closePreview = useHandler(() => {
    if (view !== 'preview') return false;
    leavePreview();
    return true;
  });

  const hidingQuestion = (name: string) =>
    plainLabelOf(getQuestion(instrument, name), locale, data, choiceWordsIn(instrument, locale));
  const goToQuestion = useHandler((name: string) => {
    flushPendingAnswers();
    const result = session.goToQuestion(name);
    if (result.status === 'unavailable') return result;
    setView('form');
    setDrawerOpen(false);
    place.setNotice(result.status === 'hidden' ? messages.problemHiddenBy(hidingQuestion(result.question)) : undefined);
    atWork.current = result.question;
    place.goTo(result.question);
    void save();
    return result;
  });
  const openDrawer = useCallback(() => setDrawerOpen(true), []);
  const closeDrawer = useCallback(() => setDrawerOpen(false), []);
  const goToProblem = useHandler((name: string) => {
    problems.close();
    void leavePage(() => void goToQuestion(name));
  });

  const selectSection = useHandler((name: string) => {
    setDrawerOpen(false);
    if (name === session.currentSection().name) return;
    void leavePage(() => {
      flushPendingAnswers();
      if (session.goToSection(name)) void save();
    });
  });
  const goBack = useHandler(() => {
    void leavePage(() => {
      flushPendingAnswers();
      session.previous();
      void save();
    });
  });

  const refuse = (issues: ValidationIssue[], isLast: boolean) => {
    if (props.onValidation?.(issues, isLast) === true) return;
    if (isLast) showProblems();
    if (issues[0]) place.reveal(issues[0].question);
  };
  const goForward = useHandler(() => {
    flushPendingAnswers();
    const isLast = !session.getSnapshot().canGoForward;
    const unfinished = questions.flatMap(({ name }) => draftIssues.get(name) ?? []);
    if (unfinished.length > 0) {
      void save();
      refuse(unfinished, isLast);
      return;
    }
    const step = session.next();
    void save();
    if (step.issues.length > 0) refuse(step.issues, isLast);
    if (step.status === 'completed') props.onComplete?.(step.result);
  });
  const advance = useCallback(() => void leavePage(goForward), [leavePage, goForward]);

  const [answers] = useState(() => new Map<string, (value?: AnswerValue) => void>());
  const { noteAnswered } = assists;
  const answerOf = useCallback(
    (question: string) => {
      let answer = answers.get(question);
      if (!answer) {
        // What takes attachments in deals with a refusal itself; anywhere else it would end the app.
        const { dataType } = getQuestion(session.instrument, question);
        answer = (value) => {
          noteAnswered(question);
          atWork.current = question;
          try {
            session.setAnswer(question, value);
          } catch (refusal) {
            if (dataType === 'attachment') throw refusal;
            const message = refusal instanceof Error ? refusal.message : String(refusal);
            const others = session.issues.filter((issue) => issue.question !== question);
            session.issues = [...others, { question, code: 'type', message }];
            session.notify();
          }
        };
        answers.set(question, answer);
      }
      return answer;
    },
    [answers, noteAnswered, session],
  );

  useEffect(() => {
    if (!onDraftController) return;
    const controller: DraftController = {
      draftId,
      saveDraft: save,
      goToQuestion,
      openPreview,
      closePreview,
      showProblems,
    };
    onDraftController(controller);
    return () => onDraftController();
  }, [onDraftController, draftId, save, goToQuestion, openPreview, closePreview, showProblems]);

  return (
    <>
      {view === 'preview' ? (
        <AnswerPreview
          {...{ instrument, data, locale, messages }}
          showQuestionCodes={props.showQuestionCodes ?? true}
          compact={props.compactFooter ?? false}
          onBack={leavePreview}
        />
      ) : (
        <FormPage
          {...props}
          {...{ snapshot, draftIssues, locale, messages, draftId, place, assists, answerOf, onDraftIssue, drawerOpen }}
          draftStatus={draft.status}
          canSave={draftStore !== undefined && draft.ready}
          onOpenDrawer={openDrawer}
          onCloseDrawer={closeDrawer}
          onSelectSection={selectSection}
          onBack={goBack}
          onNext={advance}
          onPreview={openPreview}
          onSave={save}
        />
      )}
      <ProblemsDialog
        rows={problems.rows}
        open={problems.open}
        onClose={problems.close}
        onGo={goToProblem}
        messages={messages}
        portalThemeStyle={props.portalThemeStyle}
        safeInsets={props.safeInsets}
      />
    </>
  );
}
