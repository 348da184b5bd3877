/**
 * One interview over one questionnaire: it holds the answers, keeps calculations, relevance and problems up to date,
 * guards locked answers, moves through the sections and ends in a validated submission.
 * Every change builds a new answer map; whoever holds the old one keeps it as it was.
 */
import { answersInForce } from './answersInForce';
import { ignoredAnswerNames, updateCalculations } from './calculations';
import { compileInstrumentDefinition, getCompiledExpressionAst, type RuntimeIndex } from './definition';
import { formatLocalDate } from './expression';
import { referencedNames } from './expressionParser';
import { resolveUiMessages, type UiMessages, type UiTranslations } from './messages';
import { reduceNationalIdData } from './nationalId';
import {
  applyCalculations,
  blocksDraftMutation,
  defaultAnswer,
  holds,
  relevanceExpressions,
  relevanceTest,
  validateAnswer,
  validateSubmission,
} from './rules';
import type {
  AnswerMap,
  AnswerRecord,
  AnswerValue,
  InstrumentDefinition,
  QuestionRecord,
  SectionRecord,
  ValidationIssue,
  ValidationResult,
} from './types';
import { isEmpty } from './values';

export interface SessionOptions {
  now?: (() => Date) | undefined;
  locale?: string | undefined;
  uiTranslations?: UiTranslations | undefined;
  initialData?: AnswerMap | undefined;
  lockedQuestionNames?: readonly string[] | undefined;
  initialSection?: string | undefined;
  /** The value for questions of source type "audit". */
  audit?: AnswerRecord | undefined;
}

/** What a subscriber sees after a change; every list and map in it is the receiver's own. */
export interface SessionSnapshot {
  data: AnswerMap;
  currentSection: SectionRecord;
  currentSectionIndex: number;
  visibleSectionCount: number;
  visibleSections: SectionRecord[];
  questions: QuestionRecord[];
  lockedQuestionNames: string[];
  issues: ValidationIssue[];
  canGoBack: boolean;
  canGoForward: boolean;
}

export type NextResult =
  | { status: 'blocked'; advanced: false; completed: false; issues: ValidationIssue[] }
  | { status: 'advanced'; advanced: true; completed: false; issues: ValidationIssue[] }
  | { status: 'completed'; advanced: true; completed: true; issues: ValidationIssue[]; result: ValidationResult };

export type GoToQuestionResult =
  | { status: 'shown'; question: string; section: string }
  /** `question` is the one whose answer hides the requested one. */
  | { status: 'hidden'; question: string; requested: string; section: string }
  | { status: 'unavailable'; requested: string };

type SessionListener = (snapshot: SessionSnapshot) => void;

/** How far a jump to a hidden question follows the questions that hide each other. */
const MAX_CONTROLLING_QUESTIONS = 6;

const isShown = ({ control }: QuestionRecord) => control !== 'calculated' && control !== 'system';
/** Whether the respondent can answer it, as far as its kind goes. */
export const isAnswerable = (question: QuestionRecord) => isShown(question) && question.control !== 'note';

const readOnlyCopies = new WeakMap<QuestionRecord, QuestionRecord>();

/** The same copy each time, so that a page need not render an unchanged question again. */
function readOnlyCopy(question: QuestionRecord): QuestionRecord {
  let copy = readOnlyCopies.get(question);
  if (!copy) {
    copy = Object.freeze({ ...question, readOnly: true });
    readOnlyCopies.set(question, copy);
  }
  return copy;
}

/** A cleared answer is left out of the copy, not deleted from it: deleting makes every later copy ten times slower. */
function withAnswer(answers: AnswerMap, name: string, value: AnswerValue): AnswerMap {
  if (!isEmpty(value)) return { ...answers, [name]: value };
  const { [name]: _cleared, ...others } = answers;
  return others;
}

function refuseBlocking(question: QuestionRecord, issues: readonly ValidationIssue[]): void {
  const blocking = issues.find(blocksDraftMutation);
  if (blocking) throw new Error(blocking.message || `${question.name} is invalid`);
}

/** The innermost listed section that holds the question of an issue. */
export function issueSection(
  instrument: InstrumentDefinition,
  sections: readonly SectionRecord[],
  issue: Pick<ValidationIssue, 'question'>,
): SectionRecord | undefined {
  const question = compileInstrumentDefinition(instrument).runtimeIndex.questionsByName.get(issue.question);
  return [...(question?.sectionPath ?? [])]
    .reverse()
    .map((name) => sections.find((section) => section.name === name))
    .find((section) => section !== undefined);
}

export class UniversalWhoVaSession {
  instrument: InstrumentDefinition;
  now: () => Date;
  locale: string;
  messages: UiMessages;
  data: AnswerMap;
  requestedLocks: Set<string>;
  lockedQuestionNames: Set<string>;
  currentSectionName: string;
  issues: ValidationIssue[] = [];
  listeners = new Set<SessionListener>();
  visibleSectionsCache: { instrument: InstrumentDefinition; data: AnswerMap; sections: SectionRecord[] } | undefined;
  /** The answer map that came out of the last calculations; most single changes to it need none of them again. */
  private calculatedData: AnswerMap | undefined;
  private inForceCache: { data: AnswerMap; answers: AnswerMap } | undefined;

  constructor(instrument: InstrumentDefinition, options: SessionOptions = {}) {
    this.instrument = instrument;
    this.now = options.now ?? (() => new Date());
    this.locale = options.locale ?? 'en';
    this.messages = resolveUiMessages(this.locale, options.uiTranslations);
    const index = this.index();
    const begun = this.now();
    const given = reduceNationalIdData(options.initialData ?? {});
    this.requestedLocks = this.knownNames(options.lockedQuestionNames ?? []);
    const data: AnswerMap = {};
    for (const [name, value] of Object.entries(given)) {
      const question = index.questionsByName.get(name);
      if (!question) continue;
      refuseBlocking(question, this.validateValue(question, value, given));
      data[name] = value;
    }
    const fill = (name: string, value: AnswerValue) => {
      data[name] ??= value;
    };
    for (const question of instrument.questions) {
      const { name, sourceType } = question;
      const initial = defaultAnswer(question);
      if (initial !== undefined) fill(name, initial);
      if (sourceType === 'today') fill(name, formatLocalDate(begun));
      else if (sourceType === 'start') fill(name, begun.toISOString());
      else if (sourceType === 'audit' && options.audit) fill(name, options.audit);
    }
    this.data = this.calculatedData = applyCalculations(instrument, data);
    this.lockedQuestionNames = this.enforcedLocks();
    const sections = this.visibleSections();
    const first = sections.find(({ name }) => name === options.initialSection) ?? sections[0];
    if (!first) throw new Error('Instrument has no visible sections');
    this.currentSectionName = first.name;
  }

  private index(): RuntimeIndex {
    return compileInstrumentDefinition(this.instrument).runtimeIndex;
  }

  private knownNames(names: readonly string[]): Set<string> {
    const { questionsByName } = this.index();
    return new Set(names.filter((name) => questionsByName.has(name)));
  }

  private validateValue(question: QuestionRecord, value: AnswerValue, answers: AnswerMap): ValidationIssue[] {
    const choices = this.index().choiceValuesByQuestionName.get(question.name);
    return validateAnswer(question, value, answers, this.locale, this.messages, choices);
  }

  private inForce(): AnswerMap {
    const { instrument, data } = this;
    if (this.inForceCache?.data !== data) this.inForceCache = { data, answers: answersInForce(instrument, data) };
    return this.inForceCache.answers;
  }

  visibleSections(): SectionRecord[] {
    const { instrument, data, visibleSectionsCache: cache } = this;
    if (cache?.instrument === instrument && cache.data === data) return cache.sections;
    const { sectionsByName, sectionsWithQuestions } = this.index();
    const known = new Map<SectionRecord, boolean>();
    const isVisible = (section: SectionRecord): boolean => {
      let visible = known.get(section);
      if (visible === undefined) {
        const parent = section.parent ? sectionsByName.get(section.parent) : undefined;
        visible = holds(section.relevant, this.inForce()) && (!parent || isVisible(parent));
        known.set(section, visible);
      }
      return visible;
    };
    const sections = sectionsWithQuestions.filter(isVisible);
    this.visibleSectionsCache = { instrument, data, sections };
    return sections;
  }

  /** While the current section is hidden, the first visible one stands in for it. */
  currentSection(sections: readonly SectionRecord[] = this.visibleSections()): SectionRecord {
    const current = sections.find(({ name }) => name === this.currentSectionName);
    return current ?? sections[0] ?? (this.instrument.sections[0] as SectionRecord);
  }

  presentQuestion(question: QuestionRecord): QuestionRecord {
    return this.lockedQuestionNames.has(question.name) && !question.readOnly ? readOnlyCopy(question) : question;
  }

  currentQuestions(section: SectionRecord = this.currentSection()): QuestionRecord[] {
    const isRelevant = relevanceTest(this.instrument, this.data, this.inForce());
    const questions = this.index().questionsBySection.get(section.name) ?? [];
    return questions
      .filter((question) => isShown(question) && isRelevant(question))
      .map((question) => this.presentQuestion(question));
  }

  notify(): void {
    if (this.listeners.size === 0) return;
    const snapshot = this.getSnapshot();
    for (const listener of [...this.listeners]) listener(snapshot);
  }

  getSnapshot(): SessionSnapshot {
    const visibleSections = this.visibleSections();
    const currentSection = this.currentSection(visibleSections);
    const currentSectionIndex = Math.max(0, visibleSections.indexOf(currentSection));
    return {
      data: { ...this.data },
      currentSection,
      currentSectionIndex,
      visibleSectionCount: visibleSections.length,
      visibleSections: [...visibleSections],
      questions: this.currentQuestions(currentSection),
      lockedQuestionNames: [...this.lockedQuestionNames],
      issues: [...this.issues],
      canGoBack: currentSectionIndex > 0,
      canGoForward: currentSectionIndex < visibleSections.length - 1,
    };
  }

  setLockedQuestionNames(names: readonly string[]): void {
    this.requestedLocks = this.knownNames(names);
    this.lockedQuestionNames = this.enforcedLocks();
    this.notify();
  }

  /** A lock protects an answer: without one the question stays open. */
  enforcedLocks(): Set<string> {
    return new Set([...this.requestedLocks].filter((name) => !isEmpty(this.data[name])));
  }

  /** Switches to the same questionnaire in another language. */
  setInstrument(instrument: InstrumentDefinition): void {
    if (instrument === this.instrument) return;
    if (instrument.id !== this.instrument.id || instrument.version !== this.instrument.version) {
      throw new Error('A session language change must use the same instrument id and version');
    }
    const signature = (definition: InstrumentDefinition) => compileInstrumentDefinition(definition).semanticSignature;
    if (signature(instrument) !== signature(this.instrument)) {
      throw new Error('A session language change cannot alter the instrument semantic contract');
    }
    const data = applyCalculations(instrument, this.data);
    this.instrument = instrument;
    this.data = this.calculatedData = data;
    this.notify();
  }

  setAnswer(name: string, value: AnswerValue): void {
    const question = this.index().questionsByName.get(name);
    if (!question) throw new Error(`Unknown question '${name}'`);
    if (question.readOnly || this.lockedQuestionNames.has(name) || !isAnswerable(question)) {
      throw new Error(`${name} cannot be edited by the respondent`);
    }
    let data = reduceNationalIdData(withAnswer(this.data, name, value));
    if (this.calculatedData === this.data) updateCalculations(this.instrument, data, name);
    else data = applyCalculations(this.instrument, data);
    const issues = this.validateValue(question, value, data);
    refuseBlocking(question, issues);
    this.data = this.calculatedData = data;
    const others = this.issues.filter((issue) => issue.question !== name);
    this.issues = [...(others.length > 0 ? this.stillWrong(others) : []), ...issues];
    this.notify();
  }

  /** Says what is wrong with a question beyond the questionnaire's own rules, until it is answered anew. */
  raiseIssue(issue: ValidationIssue): void {
    this.issues = [...this.issues.filter(({ question }) => question !== issue.question), issue];
    this.notify();
  }

  /** Another answer can put a broken rule right, as a corrected date of birth does, or hide the question. */
  private stillWrong(issues: readonly ValidationIssue[]): ValidationIssue[] {
    const isRelevant = relevanceTest(this.instrument, this.data, this.inForce());
    return issues.flatMap((issue) => {
      const question = this.index().questionsByName.get(issue.question);
      if (!question) return issue;
      if (!isRelevant(question)) return [];
      return issue.code === 'constraint' ? this.validateValue(question, this.data[question.name], this.data) : issue;
    });
  }

  /**
   * Replaces every answer of the respondent; calculated and system values stay the session's own. An interview that goes
   * on brings `earlier`, its stored answers: it began when it began, not when it was opened again, and has yet to end.
   */
  replaceData(newData: AnswerMap, earlier: AnswerMap = {}): void {
    const { questionsByName } = this.index();
    const data: AnswerMap = {};
    for (const question of this.instrument.questions) {
      if (isShown(question)) continue;
      const { name, control, sourceType } = question;
      const isRecorded = control === 'system' && sourceType !== 'end' && !isEmpty(earlier[name]);
      const kept = isRecorded ? earlier[name] : this.data[name];
      if (kept !== undefined) data[name] = kept;
    }
    for (const [name, value] of Object.entries(reduceNationalIdData(newData))) {
      const question = questionsByName.get(name);
      if (!question || !isShown(question)) continue;
      data[name] = value;
      refuseBlocking(question, this.validateValue(question, value, data));
    }
    this.data = this.calculatedData = applyCalculations(this.instrument, data);
    this.lockedQuestionNames = this.enforcedLocks();
    this.issues = [];
    this.currentSectionName = this.currentSection().name;
    this.notify();
  }

  private enter(section: SectionRecord): void {
    this.currentSectionName = section.name;
    this.issues = [];
    this.notify();
  }

  goToSection(name: string): boolean {
    const section = this.visibleSections().find((candidate) => candidate.name === name);
    if (section && name !== this.currentSectionName) this.enter(section);
    return section !== undefined;
  }

  /** Shows the section of a question or, when the question is hidden, of the question whose answer hides it. */
  goToQuestion(requested: string): GoToQuestionResult {
    const unavailable = { status: 'unavailable', requested } as const;
    const isRelevant = relevanceTest(this.instrument, this.data, this.inForce());
    const wanted = this.index().questionsByName.get(requested);
    if (!wanted) return unavailable;
    if (isShown(wanted) && isRelevant(wanted)) {
      const section = this.showSectionOf(requested);
      return section ? { status: 'shown', question: requested, section: section.name } : unavailable;
    }
    let hidden = wanted;
    for (let step = 0; step < MAX_CONTROLLING_QUESTIONS; step++) {
      const controlling = this.controllingQuestion(hidden);
      if (!controlling) return unavailable;
      if (isRelevant(controlling)) {
        const section = this.showSectionOf(controlling.name);
        return section
          ? { status: 'hidden', question: controlling.name, requested, section: section.name }
          : unavailable;
      }
      hidden = controlling;
    }
    return unavailable;
  }

  private showSectionOf(question: string): SectionRecord | undefined {
    const sections = this.visibleSections();
    const section = issueSection(this.instrument, sections, { question });
    if (section && section !== this.currentSection(sections)) {
      this.currentSectionName = section.name;
      this.notify();
    }
    return section;
  }

  /** The first question the respondent could answer otherwise among those that a hidden question's conditions name. */
  private controllingQuestion(hidden: QuestionRecord): QuestionRecord | undefined {
    const { questionsByName, sectionsByName } = this.index();
    return relevanceExpressions(hidden, sectionsByName)
      .filter((expression) => !holds(expression, this.inForce()))
      .flatMap((expression) => referencedNames(getCompiledExpressionAst(expression)))
      .map((name) => questionsByName.get(name))
      .find((question) => question !== undefined && question !== hidden && isAnswerable(question));
  }

  /** Issues already raised keep their wording until they are found again. */
  setLocale(locale: string, uiTranslations?: UiTranslations): void {
    this.locale = locale;
    this.messages = resolveUiMessages(locale, uiTranslations);
  }

  /** `keepHidden` as for `complete`, which the last step runs. */
  next({ keepHidden = false } = {}): NextResult {
    const sections = this.visibleSections();
    const current = this.currentSection(sections);
    this.issues = this.currentQuestions(current).flatMap((question) =>
      this.validateValue(question, this.data[question.name], this.data),
    );
    if (this.issues.length > 0) {
      this.notify();
      return { status: 'blocked', advanced: false, completed: false, issues: [...this.issues] };
    }
    const following = sections[sections.indexOf(current) + 1];
    if (following) {
      this.enter(following);
      return { status: 'advanced', advanced: true, completed: false, issues: [] };
    }
    const result = this.complete({ keepHidden });
    if (result.valid) return { status: 'completed', advanced: true, completed: true, issues: [], result };
    const [firstIssue] = result.issues;
    const section = firstIssue && issueSection(this.instrument, sections, firstIssue);
    if (section && section !== current) {
      this.currentSectionName = section.name;
      this.notify();
    }
    return { status: 'blocked', advanced: false, completed: false, issues: result.issues };
  }

  previous(): boolean {
    const sections = this.visibleSections();
    const section = sections[sections.indexOf(this.currentSection(sections)) - 1];
    if (section) this.enter(section);
    return section !== undefined;
  }

  validate(): ValidationResult {
    return validateSubmission(this.instrument, this.data, this.locale, this.messages);
  }

  /**
   * For an interview that is finished through `validate`, and so keeps its hidden answers: whoever receives it would
   * go by the ones that were ignored here, and take an adult for a child or strip the symptoms.
   */
  dropIgnoredAnswers(): void {
    const inForce = this.inForce();
    const undecisive = Object.keys(this.data).filter((name) => inForce[name] !== this.data[name]);
    const ignored = [...ignoredAnswerNames(this.instrument, this.data), ...undecisive];
    if (ignored.length === 0) return;
    this.data = Object.fromEntries(Object.entries(this.data).filter(([name]) => !ignored.includes(name)));
    this.lockedQuestionNames = new Set([...this.lockedQuestionNames].filter((name) => !ignored.includes(name)));
    this.notify();
  }

  private withEnd(): AnswerMap {
    const ends = this.instrument.questions.filter(({ sourceType }) => sourceType === 'end');
    const now = this.now().toISOString();
    return { ...this.data, ...Object.fromEntries(ends.map(({ name }) => [name, now])) };
  }

  /** For an interview that ends early, through `validate`. */
  end(): void {
    this.data = this.withEnd();
    this.notify();
  }

  /**
   * Ends the interview: answers of questions that are not relevant leave the session with it, valid or not. With `keepHidden`
   * they stay, for an end that may yet be refused: the answer that hides them may be missing, or a slip.
   */
  complete({ keepHidden = false } = {}): ValidationResult {
    const ended = this.withEnd();
    const result = validateSubmission(this.instrument, ended, this.locale, this.messages);
    this.data = keepHidden ? ended : result.data;
    this.issues = [...result.issues];
    this.notify();
    return result;
  }

  subscribe(listener: SessionListener): () => void {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  }
}

export const createWhoVaSession = (instrument: InstrumentDefinition, options: SessionOptions = {}) =>
  new UniversalWhoVaSession(instrument, options);
