/** What still needs fixing: looked for when somebody first asks, and from then on after every answer. */
import { useCallback, useDeferredValue, useEffect, useMemo, useState } from 'react';
import type { UiMessages } from '../engine/messages';
import { validateSubmission } from '../engine/rules';
import type { AnswerMap, InstrumentDefinition, ValidationIssue } from '../engine/types';
import { problemRows, standingServerProblems } from './problemRows';
import type { ServerProblem, WhoVaFormProps } from './types';

const NONE: readonly ServerProblem[] = [];

interface ProblemInputs extends Pick<WhoVaFormProps, 'serverProblems' | 'onProblemsChange'> {
  instrument: InstrumentDefinition;
  data: AnswerMap;
  /** Whether the stored draft is back: until then the answers aren't the ones that were sent. */
  ready: boolean;
  draftIssues: ReadonlyMap<string, ValidationIssue>;
  locale: string;
  messages: UiMessages;
}

export function useProblems(inputs: ProblemInputs) {
  const { instrument, ready, draftIssues, locale, messages, serverProblems = NONE, onProblemsChange } = inputs;
  const [asked, setAsked] = useState(false);
  const [open, setOpen] = useState(false);
  // The answer shows first; what it means for the whole interview may follow a moment later.
  const data = useDeferredValue(inputs.data);
  /** The answers of which the server spoke. */
  const [sent, setSent] = useState({ problems: serverProblems, ready, data: inputs.data });
  if (sent.problems !== serverProblems || sent.ready !== ready) {
    setSent({ problems: serverProblems, ready, data: inputs.data });
  }

  const validation = useMemo(
    () => (asked ? validateSubmission(instrument, data, locale, messages).issues : []),
    [asked, instrument, data, locale, messages],
  );
  const rows = useMemo(() => {
    const server = standingServerProblems(serverProblems, sent.data, data);
    const draft = [...draftIssues.values()];
    return problemRows(instrument, { validation, draft, server }, data, locale, messages);
  }, [instrument, validation, draftIssues, serverProblems, sent, data, locale, messages]);

  const count = rows.length;
  useEffect(() => {
    onProblemsChange?.(count);
  }, [count, onProblemsChange]);

  return {
    rows,
    open,
    show: useCallback(() => {
      setAsked(true);
      setOpen(true);
    }, []),
    close: useCallback(() => setOpen(false), []),
  };
}
