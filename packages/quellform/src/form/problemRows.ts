/** What still needs fixing, as one list: the questionnaire's own rules, unfinished entries and the server's refusals. */
import { getInstrumentRuntimeIndex } from '../engine/definition';
import type { UiMessages } from '../engine/messages';
import type { AnswerMap, InstrumentDefinition, ValidationIssue } from '../engine/types';
import { choiceWordsIn, inlineIssueMessage, plainLabelOf } from './questionTexts';
import { sectionTitle } from './sections/sections';
import type { ServerProblem } from './types';

export interface ProblemRow {
  key: string;
  /** Only of a question that the questionnaire has. */
  name?: string | undefined;
  section: string;
  question: string;
  reason: string;
}

interface Problems {
  validation: readonly ValidationIssue[];
  draft: readonly ValidationIssue[];
  server: readonly ServerProblem[];
}

export const problemRows = (
  instrument: InstrumentDefinition,
  { validation, draft, server }: Problems,
  data: AnswerMap,
  locale: string,
  messages: UiMessages,
): ProblemRow[] => {
  const { questionsByName, sectionsByName } = getInstrumentRuntimeIndex(instrument);
  const choiceWords = choiceWordsIn(instrument, locale);
  const rows = new Map<string, ProblemRow & { order: number }>();
  const add = (kind: string, name: string | undefined, reasonFor: (label: string) => string) => {
    const question = name === undefined ? undefined : questionsByName.get(name);
    const label = question ? plainLabelOf(question, locale, data, choiceWords) : '';
    const reason = reasonFor(label);
    const key = `${kind}:${name ?? ''}:${reason}`;
    if (rows.has(key)) return;
    const section = sectionsByName.get(question?.sectionPath.at(-1) ?? '');
    rows.set(key, {
      key,
      name: question?.name,
      section: section ? sectionTitle(section, locale) : '',
      question: question ? label : messages.problemGeneral,
      reason,
      order: question?.order ?? Number.POSITIVE_INFINITY,
    });
  };
  for (const issue of validation) add('v', issue.question, (label) => inlineIssueMessage(issue, label, messages));
  for (const issue of draft) add('d', issue.question, (label) => inlineIssueMessage(issue, label, messages));
  for (const problem of server) add('s', problem.question, () => problem.message);
  return [...rows.values()]
    .sort((a, b) => (a.order === b.order ? 0 : a.order - b.order))
    .map(({ order: _, ...row }) => row);
};

/** The server spoke of the answer that it was sent; once that has changed, its word no longer holds. */
export const standingServerProblems = (problems: readonly ServerProblem[], sent: AnswerMap, data: AnswerMap) => {
  const text = (answers: AnswerMap, name: string) => JSON.stringify(answers[name] ?? null);
  return problems.filter(({ question }) => question === undefined || text(sent, question) === text(data, question));
};
