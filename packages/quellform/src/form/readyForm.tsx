/** A mounted form over its questionnaire: what it shows, its draft, and the way through its sections. */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import {
  finishAttachments,
  flushPendingAnswers,
  halfEntries,
  hasUnfinishedAttachments,
} from '../controls/pendingAnswers';
import { resolveUiMessages, WHO_VA_BUILT_IN_UI_TRANSLATIONS } from '../engine/messages';
import { getQuestion } from '../engine/rules';
import { localeFromLanguageName } from '../engine/translations';
import type { ValidationIssue } from '../engine/types';
import { useAssists } from './assists/useAssists';
import { useDraft } from './draftController';
import { useElements } from './elements';
import { openSession, type ReadyFormProps, useAnswers, useSessionBinding } from './formSession';
import { useHandler } from './handlers';
import { FormPage } from './pageFlow';
import { AnswerPreview } from './preview';
import { ProblemsDialog } from './problems';
import { choiceWordsIn, plainLabelOf } from './questionTexts';
import type { DraftController, FormView } from './types';
import { usePlace } from './usePlace';
import { usePreview } from './usePreview';
import { useProblems } from './useProblems';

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
  const problems = useProblems({ ...props, data, ready: draft.ready, draftIssues, locale, messages });
  const assists = useAssists({
    session,
    snapshot,
    instrument,
    locale,
    messages,
    active: view === 'form' && draft.ready,
  });
  const { save } = draft;

  const showProblems = useHandler(() => {
    flushPendingAnswers();
    problems.show();
  });

  const leaving = useRef(false);
  /** A recording or new picture goes with its page, so it becomes the answer first; one that cannot be kept holds it. */
  const leavePage = useHandler(async (move: () => void) => {
    if (leaving.current) return;
    if (hasUnfinishedAttachments()) {
      leaving.current = true;
      const question = await finishAttachments();
      leaving.current = false;
      if (question !== undefined) {
        place.reveal(question);
        return;
      }
    }
    move();
  });

  /** Back to where the interviewer was at work, after a look at the preview or when the interview is opened again. */
  const returnToWork = useHandler(() => {
    const question = host.atWork.get(draftId);
    if (question !== undefined && questions.some(({ name }) => name === question)) place.goTo(question);
  });
  /** Whoever has begun to read or type before the stored draft came is left there. */
  const isTouched = useRef(false);
  useEffect(() => {
    if (draft.ready && !isTouched.current) returnToWork();
  }, [draft.ready, returnToWork]);
  const preview = usePreview({
    position: { instrumentId: instrument.id, draftId, currentSection: currentSection.name, view, data },
    navigation,
    setView,
    save,
    onReturn: returnToWork,
  });
  const { open: showPreview, leave: leavePreview, close: closePreview } = preview;
  const openPreview = useCallback(() => void leavePage(() => void showPreview()), [leavePage, showPreview]);

  const hidingQuestion = (name: string) =>
    plainLabelOf(getQuestion(instrument, name), locale, data, choiceWordsIn(instrument, locale));
  const goToQuestion = useHandler((name: string) => {
    flushPendingAnswers();
    const result = session.goToQuestion(name);
    if (result.status === 'unavailable') return result;
    setView('form');
    setDrawerOpen(false);
    place.setNotice(result.status === 'hidden' ? messages.problemHiddenBy(hidingQuestion(result.question)) : undefined);
    host.atWork.set(draftId, result.question);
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
    const unfinished = questions.flatMap(({ name }) => draftIssues.get(name) ?? halfEntries.get(name) ?? []);
    if (unfinished.length > 0) {
      for (const issue of unfinished) onDraftIssue(issue.question, issue);
      void save();
      refuse(unfinished, isLast);
      return;
    }
    const step = session.next({ keepHidden: true });
    void save();
    if (step.issues.length > 0) refuse(step.issues, isLast);
    if (step.status === 'completed') props.onComplete?.(step.result);
  });
  const advance = useCallback(() => void leavePage(goForward), [leavePage, goForward]);

  const answerOf = useAnswers(session, (question) => {
    assists.noteAnswered(question);
    host.atWork.set(draftId, question);
  });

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
          onTouch={() => {
            isTouched.current = true;
          }}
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
