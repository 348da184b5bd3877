/**
 * Checks a questionnaire definition, builds its runtime index and its semantic signature, and makes it read-only.
 * Compiling is remembered per definition record, so that everything else may ask for the compiled form at any time.
 */
import { type Evaluator, evaluatorOf } from './expression';
import { parseExpression } from './expressionParser';
import type {
  Expression,
  ExpressionNode,
  InstrumentDefinition,
  LocalizedText,
  QuestionDataType,
  QuestionRecord,
  SectionRecord,
} from './types';

/** The highest definition engine version that this engine runs. */
export const ENGINE_VERSION = 1;

/**
 * The lookups that `buildRuntimeIndex` derives in one pass over the questions. They point to the
 * definition's own records, so they stay right only while the definition doesn't change.
 */
export interface RuntimeIndex {
  questionsByName: ReadonlyMap<string, QuestionRecord>;
  /** The questions whose innermost section is the key, in definition order. */
  questionsBySection: ReadonlyMap<string, readonly QuestionRecord[]>;
  sectionsByName: ReadonlyMap<string, SectionRecord>;
  /** The sections that have questions of their own, in the order of the interview. */
  sectionsWithQuestions: readonly SectionRecord[];
  /**
   * Membership depends on having a calculation, not on the control: an 'integer' question with a
   * calculation is listed too.
   */
  calculatedQuestions: readonly QuestionRecord[];
  /**
   * Questions without choices have no entry here, so a lookup gives undefined rather than an empty
   * set.
   */
  choiceValuesByQuestionName: ReadonlyMap<string, ReadonlySet<string>>;
}

/**
 * The result of one compile. `definition` is the very record that was passed in, frozen by then,
 * and the signature is computed when it is first read.
 */
export interface CompiledInstrument {
  readonly definition: InstrumentDefinition;
  readonly semanticSignature: string;
  readonly runtimeIndex: RuntimeIndex;
}

/**
 * Pairs each control with the data types it may store; a control that is missing here is refused
 * as unknown. Only 'range' and 'system' leave a choice, so a new control needs its entry before
 * any questionnaire can use it.
 */
const DATA_TYPES_OF_CONTROL = new Map<string, readonly QuestionDataType[]>([
  ['text', ['string']],
  ['integer', ['number']],
  ['decimal', ['decimal']],
  ['singleChoice', ['string']],
  ['multipleChoice', ['string[]']],
  ['date', ['date']],
  ['time', ['time']],
  ['datetime', ['dateTime']],
  ['barcode', ['string']],
  ['range', ['number', 'decimal']],
  ['geopoint', ['geopoint']],
  ['audio', ['attachment']],
  ['image', ['attachment']],
  ['file', ['attachment']],
  ['confirm', ['boolean']],
  ['note', ['none']],
  ['calculated', ['calculated']],
  ['system', ['string', 'number', 'boolean', 'date', 'time', 'dateTime', 'string[]', 'attachment', 'audit', 'none']],
]);

/** A copy in which the members of every object are sorted by name, at every depth. */
export function canonicalizeJsonValue(value: unknown): unknown {
  // The order of a list carries meaning, so only its entries are canonicalized, not their
  // sequence.
  if (Array.isArray(value)) return value.map(canonicalizeJsonValue);
  if (value === null || typeof value !== 'object') return value;
  // Comparing with < and > keeps the order independent of the machine's locale: { b: 1, a: 2 }
  // becomes { a: 2, b: 1 } everywhere.
  const members = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0));
  return Object.fromEntries(members.map(([name, member]) => [name, canonicalizeJsonValue(member)]));
}

const canonicalText = (value: unknown) => JSON.stringify(canonicalizeJsonValue(value));

/**
 * Keyed by the expression record, not by its source, so a source must not change once its tree is
 * remembered. The weak keys let a tree go together with its expression.
 */
const trees = new WeakMap<Expression, ExpressionNode>();

/**
 * The plain comparison settles the usual case cheaply; the sorted copies are needed only when two
 * trees list their members in a different order.
 */
const sameTree = (a: ExpressionNode, b: ExpressionNode) =>
  JSON.stringify(a) === JSON.stringify(b) || canonicalText(a) === canonicalText(b);

/**
 * The read-only tree of an expression; `context` names the expression in errors. Half of a questionnaire's
 * expressions repeat each other: with `parsed`, the trees found so far by their source, each is parsed once.
 */
export function compileExpression(
  expression: Expression,
  context: string,
  parsed?: Map<string, ExpressionNode>,
): ExpressionNode {
  // A remembered tree is returned without looking at `ast` or `context` again; both matter only
  // the first time.
  const known = trees.get(expression);
  if (known) return known;
  const { source, ast } = expression;
  // Expressions with the same source share one tree object within a compile, so nobody may write
  // to a tree.
  const tree = parsed?.get(source) ?? parseExpression(source);
  // The source is what counts: a supplied `ast` is only compared with the parsed tree and never
  // used in its place. The check stands before both `set` calls, so a refused expression is not
  // remembered.
  if (ast && !sameTree(tree, ast)) throw new Error(`${context} expression source and AST differ`);
  parsed?.set(source, tree);
  trees.set(expression, tree);
  return tree;
}

/**
 * For callers that hold only the expression. One that belongs to a compiled definition is already
 * in `trees`, so nothing is parsed here; for others the error can name no question.
 */
export const getCompiledExpressionAst = (expression: Expression) => compileExpression(expression, 'Runtime');

/**
 * Separate from `trees`, because an evaluator is built on first use and not while a definition is
 * being checked.
 */
const evaluators = new WeakMap<Expression, Evaluator>();

/** The function that computes an expression, looked up in one step. */
export function expressionEvaluator(expression: Expression): Evaluator {
  let evaluator = evaluators.get(expression);
  if (!evaluator) {
    evaluator = evaluatorOf(getCompiledExpressionAst(expression));
    evaluators.set(expression, evaluator);
  }
  return evaluator;
}

/**
 * Maps a source to its tree for the length of one `buildRuntimeIndex` call.
 */
type ParsedSources = Map<string, ExpressionNode>;

/**
 * Needs two passes: all names must be known before parents are looked up, because a section may
 * stand before its parent in the list.
 */
function indexSections(sections: readonly SectionRecord[], parsed: ParsedSources): Map<string, SectionRecord> {
  const byName = new Map<string, SectionRecord>();
  for (const section of sections) {
    if (byName.has(section.name)) throw new Error(`Duplicate section '${section.name}'`);
    byName.set(section.name, section);
  }
  for (const section of sections) {
    // An empty or null parent marks a root and needs no lookup.
    if (section.parent && !byName.has(section.parent)) {
      throw new Error(`Section '${section.name}' references unknown parent '${section.parent}'`);
    }
    refuseCircle(section, byName);
    if (section.relevant) compileExpression(section.relevant, `Section '${section.name}' relevance`, parsed);
  }
  return byName;
}

/**
 * Follows the parents upwards and throws when a section comes round again. With 'first' under 'b'
 * and 'b' under 'first', the walk passes 'first' and 'b', then meets 'first' and names it. An
 * ancestor with an unknown parent just ends the walk; `indexSections` reports that one when its
 * turn comes.
 */
function refuseCircle(section: SectionRecord, byName: ReadonlyMap<string, SectionRecord>): void {
  const passed = new Set<SectionRecord>();
  for (let at: SectionRecord | undefined = section; at; at = at.parent ? byName.get(at.parent) : undefined) {
    if (passed.has(at)) throw new Error(`Circular section hierarchy at '${at.name}'`);
    passed.add(at);
  }
}

/**
 * A missing locale and a null text count as the same, but an empty text does not: { en: 'No', hi:
 * null } equals { en: 'No' }, while { en: 'No', fr: '' } differs from both.
 */
function sameLocalizedText(a: LocalizedText, b: LocalizedText): boolean {
  const includes = (whole: LocalizedText, part: LocalizedText) =>
    Object.keys(part).every((locale) => (part[locale] ?? null) === (whole[locale] ?? null));
  // `includes` looks only at the locales of `part`, so it has to run in both directions to notice
  // extra texts on either side.
  return includes(a, b) && includes(b, a);
}

/**
 * `validation` repeats members of its question, and this keeps the two from drifting apart. A
 * question without it passes; otherwise the first difference is thrown.
 */
function checkValidationMirror(question: QuestionRecord): void {
  const { validation } = question;
  if (!validation) return;
  const mustMatch = (matches: boolean, mirrored: string, original: string) => {
    if (!matches) throw new Error(`Question '${question.name}' validation.${mirrored} must match ${original}`);
  };
  const values = question.choices ?? [];
  const mirroredValues = validation.choiceValues ?? [];
  // The comparison is strict: false against a missing `required` is a mismatch.
  mustMatch(validation.required === question.required, 'required', 'required');
  mustMatch(validation.dataType === question.dataType, 'dataType', 'dataType');
  // Values must agree in number and in order, so ['b', 'a'] doesn't mirror the choices a, b.
  // Missing lists count as empty.
  mustMatch(
    values.length === mirroredValues.length && values.every(({ value }, at) => value === mirroredValues[at]),
    'choiceValues',
    'choices',
  );
  // Sources are compared letter by letter, so even a trailing blank makes a difference. Two
  // missing constraints match.
  mustMatch(validation.constraint?.source === question.constraint?.source, 'constraint', 'constraint');
  // Unlike the other members, the message may be left out on either side; it is compared only when
  // both are there.
  mustMatch(
    !validation.constraintMessage ||
      !question.constraintMessage ||
      sameLocalizedText(validation.constraintMessage, question.constraintMessage),
    'constraintMessage',
    'constraintMessage',
  );
}

/**
 * Expects the complete section map, since every name in the path is looked up in it. Compiling the
 * expressions here also fills `trees`, so that a syntax error shows up now and not during an
 * interview.
 */
function checkQuestion(
  question: QuestionRecord,
  sections: ReadonlyMap<string, SectionRecord>,
  parsed: ParsedSources,
): void {
  const { name, control, dataType, choices } = question;
  const dataTypes = DATA_TYPES_OF_CONTROL.get(control);
  if (!dataTypes) throw new Error(`Question '${name}' uses unknown control '${control}'`);
  if (!dataTypes.includes(dataType)) {
    throw new Error(
      `Question '${name}' uses ${control} control; expected ${dataTypes.join(' or ')} data, received ${dataType}`,
    );
  }
  // Only system questions, or questionnaires without any sections, may have questions outside a
  // section.
  if (question.sectionPath.length === 0 && control !== 'system' && sections.size > 0) {
    throw new Error(`Question '${name}' must belong to at least one section`);
  }
  for (const section of question.sectionPath) {
    if (!sections.has(section)) throw new Error(`Question '${name}' references unknown section '${section}'`);
  }
  if (control === 'singleChoice' || control === 'multipleChoice') {
    // Even an empty list is refused for other controls, because the test is whether `choices`
    // exists and not whether it has entries.
    if (!choices?.length) throw new Error(`Choice question '${name}' requires at least one choice`);
  } else if (choices) throw new Error(`Non-choice question '${name}' cannot declare choices`);
  const values = new Set<string>();
  for (const { value } of choices ?? []) {
    if (values.has(value)) throw new Error(`Question '${name}' contains duplicate choice '${value}'`);
    values.add(value);
  }
  const compile = (expression: Expression | null | undefined, role: string) => {
    if (expression) compileExpression(expression, `Question '${name}' ${role}`, parsed);
  };
  compile(question.relevant, 'relevance');
  compile(question.constraint, 'constraint');
  compile(question.calculation, 'calculation');
  for (const reason of question.constraintReasons ?? []) compile(reason.constraint, 'constraint reason');
  // Compiled before the mirror check, so a broken source here is reported as a syntax error and
  // not as a mismatch.
  compile(question.validation?.constraint, 'validation constraint');
  checkValidationMirror(question);
}

/**
 * Checks and indexes in the same loop; a thrown error discards the half-built maps. Sections come
 * first because the questions are checked against them.
 */
function buildRuntimeIndex(definition: InstrumentDefinition): RuntimeIndex {
  const parsed: ParsedSources = new Map();
  const sectionsByName = indexSections(definition.sections, parsed);
  const questionsByName = new Map<string, QuestionRecord>();
  const questionsBySection = new Map<string, QuestionRecord[]>();
  const calculatedQuestions: QuestionRecord[] = [];
  const choiceValuesByQuestionName = new Map<string, ReadonlySet<string>>();
  for (const question of definition.questions) {
    if (questionsByName.has(question.name)) throw new Error(`Duplicate question '${question.name}'`);
    checkQuestion(question, sectionsByName, parsed);
    questionsByName.set(question.name, question);
    // The last name in the path is the innermost section. The question is listed there only, not
    // under the outer sections.
    const section = question.sectionPath.at(-1);
    if (section !== undefined) {
      const questions = questionsBySection.get(section);
      if (questions) questions.push(question);
      else questionsBySection.set(section, [question]);
    }
    if (question.calculation) calculatedQuestions.push(question);
    if (question.choices) {
      choiceValuesByQuestionName.set(question.name, new Set(question.choices.map(({ value }) => value)));
    }
  }
  if (questionsByName.size === 0) throw new Error('Instrument must contain at least one question');
  // A section stands where its first question in definition order stands; its own `order` counts
  // only when that question has none, and 0 is the last resort.
  const place = (section: SectionRecord) => questionsBySection.get(section.name)?.[0]?.order ?? section.order ?? 0;
  // `filter` makes a new array, so sorting leaves the definition's own list alone. Sections with
  // equal places keep their definition order, as the sort is stable.
  const sectionsWithQuestions = definition.sections
    .filter((section) => questionsBySection.has(section.name))
    .sort((a, b) => place(a) - place(b));
  return {
    questionsByName,
    questionsBySection,
    sectionsByName,
    sectionsWithQuestions,
    calculatedQuestions,
    choiceValuesByQuestionName,
  };
}

/**
 * Members left out of the signature. `validation` can go because it only mirrors members that are
 * signed themselves or are texts.
 */
const PRESENTATION_MEMBERS = new Set(['label', 'hint', 'guidance', 'constraintMessage', 'validation']);
const EXPRESSION_MEMBERS = new Set(['relevant', 'constraint', 'calculation']);

/**
 * Works by exclusion: a member that isn't named in the sets or branches goes into the signature
 * unchanged, so a new text member must be added to `PRESENTATION_MEMBERS` or translations will get
 * different signatures.
 */
function semanticQuestion(question: QuestionRecord): Record<string, unknown> {
  const semantic: Record<string, unknown> = {};
  for (const [member, value] of Object.entries(question)) {
    if (PRESENTATION_MEMBERS.has(member)) continue;
    // Only the trimmed source counts, so it makes no difference whether an `ast` came along. A
    // null expression falls through to the last branch and stays null.
    if (value && EXPRESSION_MEMBERS.has(member)) semantic[member] = value.source.trim();
    else if (value && member === 'choices') {
      semantic[member] = question.choices?.map(({ label: _label, ...choice }) => choice);
    } else if (value && member === 'constraintReasons') {
      // Of a reason only the constraint is signed; its other members are dropped.
      semantic[member] = question.constraintReasons?.map(({ constraint }) => constraint.source.trim());
    } else semantic[member] = value;
  }
  return semantic;
}

/** What decides how a questionnaire works, without its texts; two languages of one questionnaire have the same. */
export function semanticSignature({ id, version, sections, questions }: InstrumentDefinition): string {
  // Members appear in the order in which the records list them. The title is not part of it.
  return JSON.stringify({
    id,
    version,
    sections: sections.map(({ label: _label, ...section }) =>
      section.relevant ? { ...section, relevant: section.relevant.source.trim() } : section,
    ),
    questions: questions.map(semanticQuestion),
  });
}

/**
 * Goes through lists and nested records alike and freezes the innermost first. The record must not
 * contain itself, or the recursion would not end.
 */
function freezeDeep(record: object): void {
  for (const member in record) {
    const value = record[member as keyof typeof record] as unknown;
    if (typeof value === 'object' && value !== null) freezeDeep(value);
  }
  Object.freeze(record);
}

/**
 * Keyed by the definition record, so an equal copy is compiled anew.
 */
const compiledInstruments = new WeakMap<InstrumentDefinition, CompiledInstrument>();

/**
 * The order matters: check and index, then freeze, then remember. An error on the way leaves the
 * definition writable and unremembered, so the next call checks it again.
 */
export function compileInstrumentDefinition(definition: InstrumentDefinition): CompiledInstrument {
  const known = compiledInstruments.get(definition);
  if (known) return known;
  if (!definition.id?.trim() || !definition.version?.trim()) throw new Error('Instrument id and version are required');
  const runtimeIndex = buildRuntimeIndex(definition);
  let signature: string | undefined;
  const compiled: CompiledInstrument = {
    definition,
    runtimeIndex,
    // Only a change of language asks for it, and by then the definition can't have changed.
    get semanticSignature() {
      // Computed at most once, since the signature is a text and never undefined afterwards.
      signature ??= semanticSignature(definition);
      return signature;
    },
  };
  freezeDeep(definition);
  compiledInstruments.set(definition, compiled);
  return compiled;
}

/**
 * The first call for a definition does the full compile, so it can throw and it freezes the
 * definition.
 */
export const getInstrumentRuntimeIndex = (definition: InstrumentDefinition) =>
  compileInstrumentDefinition(definition).runtimeIndex;
