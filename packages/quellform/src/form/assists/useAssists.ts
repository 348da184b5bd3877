/**
 * Fills in ages and the narrative's language where the answers justify it, and hands each question what there is to say
 * about its answer. What the interviewer answered is never overwritten.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { chosenText } from '../../controls/questionReading';
import { getInstrumentRuntimeIndex } from '../../engine/definition';
import type { UiMessages } from '../../engine/messages';
import type { SessionSnapshot, UniversalWhoVaSession } from '../../engine/session';
import type { AnswerValue, InstrumentDefinition } from '../../engine/types';
import { isEmpty } from '../../engine/values';
import { useHandler } from '../handlers';
import { boundaryFix, deriveAge } from './age';
import {
  type Assist,
  type AssistAction,
  assistsFor,
  hidesAnswers,
  NARRATIVE,
  NARRATIVE_LANGUAGE,
  narrativeLanguage,
  suggestionsFor,
} from './assistRules';

interface AssistInputs {
  session: UniversalWhoVaSession;
  snapshot: SessionSnapshot;
  instrument: InstrumentDefinition;
  locale: string;
  messages: UiMessages;
  /** Whether the form may write by itself. */
  active: boolean;
}

export interface Assists {
  assists: ReadonlyMap<string, Assist>;
  onAssist: (action: AssistAction, question: string) => void;
  /** To be told of each answer that the interviewer gives. */
  noteAnswered: (question: string) => void;
}

export function useAssists({ session, snapshot, instrument, locale, messages, active }: AssistInputs): Assists {
  const { data, questions, lockedQuestionNames } = snapshot;
  const [memory] = useState(() => ({
    applied: new Map<string, AnswerValue>(),
    kept: new Map<string, string>(),
    answered: new Set<string>(),
    isNarrativeNew: false,
  }));
  const [version, setVersion] = useState(0);

  const { asked, age, suggestions } = useMemo(() => {
    const asked = new Set(questions.map(({ name }) => name));
    const age = deriveAge(data);
    const languages = questions.find(({ name }) => name === NARRATIVE_LANGUAGE)?.choices;
    const language = languages && narrativeLanguage(data[NARRATIVE], locale);
    const offered = languages?.some(({ value }) => value === language) ? language : undefined;
    return { asked, age, suggestions: suggestionsFor(asked, age, data, offered) };
  }, [questions, data, locale]);

  const write = useCallback(
    (question: string, value: AnswerValue) => {
      try {
        session.setAnswer(question, value);
      } catch {
        // A refused suggestion leaves the answer as it is.
      }
    },
    [session],
  );

  useEffect(() => {
    if (!active) return;
    const locked = new Set(lockedQuestionNames);
    // An age that corrected dates no longer give is taken back. The group goes last,
    // or an age that it hides would stay marked as missing.
    const outdated = [...memory.applied.keys()]
      .filter((question) => asked.has(question) && !suggestions.has(question) && question !== NARRATIVE_LANGUAGE)
      .reverse();
    const own = outdated.filter(
      (question) =>
        session.data[question] === memory.applied.get(question) &&
        !memory.answered.has(question) &&
        !locked.has(question),
    );
    for (const question of outdated) memory.applied.delete(question);
    if (!hidesAnswers(instrument, session.data, own)) for (const question of own) write(question, undefined);
    for (const [question, { value }] of suggestions) {
      const answer = session.data[question];
      if (question === NARRATIVE_LANGUAGE) {
        // English was filled in when the interview was open before; a new narrative in an Indian script tells better.
        if (isEmpty(session.data[NARRATIVE])) memory.isNarrativeNew = true;
        else if (memory.isNarrativeNew && answer === 'english') memory.applied.set(question, answer);
      }
      const free = isEmpty(answer) || answer === memory.applied.get(question);
      if (!free || answer === value || locked.has(question) || memory.answered.has(question)) continue;
      memory.applied.set(question, value);
      write(question, value);
    }
  }, [active, asked, suggestions, lockedQuestionNames, instrument, session, memory, write]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for the memory's content
  const assists = useMemo(() => {
    const { questionsByName } = getInstrumentRuntimeIndex(instrument);
    const choiceLabelOf = (question: string, value: AnswerValue) =>
      chosenText(questionsByName.get(question), String(value), locale);
    return assistsFor({ ...memory, asked, age, suggestions, data, messages, choiceLabelOf });
  }, [asked, age, suggestions, data, messages, instrument, locale, memory, version]);

  const onAssist = useHandler((action: AssistAction, question: string) => {
    const suggestion = suggestions.get(question);
    if (action === 'keep' && suggestion) memory.kept.set(question, String(suggestion.value));
    if (action === 'use' && suggestion) {
      memory.answered.delete(question);
      memory.applied.set(question, suggestion.value);
      write(question, suggestion.value);
    }
    if (action === 'fix') {
      // Backwards: an age that is cleared only once it is hidden would stay marked as missing.
      for (const [name, value] of boundaryFix(question, data[question])?.set.reverse() ?? []) {
        memory.answered.add(name);
        write(name, value);
      }
    }
    setVersion((before) => before + 1);
  });

  const noteAnswered = useCallback((question: string) => void memory.answered.add(question), [memory]);
  return { assists, onAssist, noteAnswered };
}
