/** The session of a mounted form: opened or taken over from the host, kept in step with it, and given its answers. */
import { useCallback, useEffect, useRef, useState } from 'react';
import { createDraftId } from '../engine/drafts';
import { getQuestion, withoutRefusedAnswers } from '../engine/rules';
import { createWhoVaSession, type UniversalWhoVaSession } from '../engine/session';
import type { AnswerValue, InstrumentDefinition } from '../engine/types';
import { useHandler } from './handlers';
import type { FormNavigationState, WhoVaFormProps } from './types';

export type ReadyFormProps = WhoVaFormProps & { instrument: InstrumentDefinition };

interface Opened {
  session: UniversalWhoVaSession;
  draftId: string;
  /** The position in the host's history, where it belongs to this interview. */
  position: FormNavigationState | undefined;
}

export const openSession = (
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
export function useSessionBinding(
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
  // By content, since a host may well make a new list each time it renders.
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

/**
 * Gives the function that takes a question's answers: the same one each time, so that only a question whose answer
 * changes is rendered again.
 */
export function useAnswers(session: UniversalWhoVaSession, onAnswered: (question: string) => void) {
  const [answers] = useState(() => new Map<string, (value?: AnswerValue) => void>());
  const answer = useHandler((question: string, value: AnswerValue) => {
    onAnswered(question);
    try {
      session.setAnswer(question, value);
    } catch (refusal) {
      // What takes attachments in deals with a refusal itself; anywhere else it would end the app.
      if (getQuestion(session.instrument, question).dataType === 'attachment') throw refusal;
      session.raiseIssue({
        question,
        code: 'type',
        message: refusal instanceof Error ? refusal.message : String(refusal),
      });
    }
  });
  return useCallback(
    (question: string) => {
      const known = answers.get(question) ?? ((value?: AnswerValue) => answer(question, value));
      answers.set(question, known);
      return known;
    },
    [answers, answer],
  );
}
