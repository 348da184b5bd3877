// Turns the refusal of a submission, by the server or by the checks before sending, into what the questionnaire shows.
import type { InstrumentDefinition, LocalizedText, QuestionRecord } from '@corvelle/quellform/surface';
import type { SendErrorNote } from '../../store/sendErrors';

interface RefusalProblem {
  question?: string | undefined;
  message: string;
}

/** The reference of problems that the phone found itself: nobody could look it up. */
export const PRECHECK_REF = 'precheck';

const MAX_NAMED_QUESTIONS = 5;
const MAX_LABEL = 80;
const SEPARATOR = ' · ';

const distinctTexts = (list: unknown): string[] =>
  Array.isArray(list) ? [...new Set(list.filter((entry) => typeof entry === 'string'))] : [];

function referenceText({ ref, at }: Partial<SendErrorNote>): string {
  if (!ref || ref === PRECHECK_REF) return '';
  return `Ref: ${ref}${at ? `${SEPARATOR}${at.slice(11, 16)}Z` : ''}`;
}

/** One problem for each question that the refusal names, or a general one. */
export function refusalProblems(
  refusal: Partial<SendErrorNote> | null | undefined,
  fallback = '',
): RefusalProblem[] | undefined {
  if (!refusal) return undefined;
  const text = refusal.message?.trim() || fallback;
  const message = [text, referenceText(refusal)].filter(Boolean).join(SEPARATOR);
  if (!message) return undefined;
  const questions = distinctTexts(refusal.fields);
  return questions.length > 0 ? questions.map((question) => ({ question, message })) : [{ message }];
}

/** One line of plain text, in the wanted language where there is one. */
export function plainLabel({ label, name }: { label: LocalizedText; name: string }, locale: string): string {
  const code = locale.trim().replaceAll('_', '-').toLowerCase();
  const wanted = [code, code.split('-', 1)[0], 'en'].map((key) => (key ? label[key] : undefined));
  const text = [...wanted, ...Object.values(label)].find((candidate) => candidate) ?? name;
  const line = text
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  return line.length > MAX_LABEL ? `${line.slice(0, MAX_LABEL - 1)}…` : line;
}

function namedQuestions(names: unknown, instrument: InstrumentDefinition | null | undefined): QuestionRecord[] {
  const found: QuestionRecord[] = [];
  for (const name of distinctTexts(names)) {
    const question = instrument?.questions.find((candidate) => candidate.name === name);
    if (question) found.push(question);
    if (found.length === MAX_NAMED_QUESTIONS) break;
  }
  return found;
}

/** Where to find the named questions, for a message about them. */
export function refusalFieldsText(
  names: unknown,
  instrument: InstrumentDefinition | null | undefined,
  locale: string,
): string {
  return namedQuestions(names, instrument)
    .map((question) => {
      const section = instrument?.sections.find(({ name }) => name === question.sectionPath[0]);
      const place = section ? `${plainLabel(section, locale)} › ` : '';
      return `${place}${plainLabel(question, locale)} (${question.name})`;
    })
    .join('; ');
}

export const refusalFirstSection = (
  names: unknown,
  instrument: InstrumentDefinition | null | undefined,
): string | undefined => namedQuestions(names, instrument)[0]?.sectionPath[0];
