/**
 * The records that the engine's modules share: the questionnaire definition, answers and their problems.
 * Types only. Definitions are JSON-shaped and become read-only once they are compiled.
 */

/** Locale code ("en", "hi", "pt-br") to text. A null text counts as absent. */
export type LocalizedText = Record<string, string | null>;

export type ExpressionNode =
  | { type: 'literal'; value: string | number }
  | { type: 'reference'; name: string }
  /** The answer under check, written "." */
  | { type: 'current' }
  | { type: 'unary'; operator: '-'; operand: ExpressionNode }
  | { type: 'binary'; operator: BinaryOperator; left: ExpressionNode; right: ExpressionNode }
  | { type: 'call'; name: string; arguments: ExpressionNode[] };

export type BinaryOperator = 'and' | 'or' | '=' | '!=' | '<' | '<=' | '>' | '>=' | '+' | '-' | '*' | 'div' | 'mod';

export interface Expression {
  source: string;
  /** When present, it must be the tree that parsing `source` gives. */
  ast?: ExpressionNode;
}

export interface SectionRecord {
  name: string;
  label: LocalizedText;
  /** The enclosing section; null, absent or empty for a top-level section. */
  parent?: string | null;
  relevant?: Expression;
  order?: number;
  /** Row in the source form; 0 for sections that the instrument builder adds. */
  sourceRow?: number;
  ageGroup?: string | null;
}

export type QuestionControl =
  | 'text'
  | 'integer'
  | 'decimal'
  | 'singleChoice'
  | 'multipleChoice'
  | 'date'
  | 'time'
  | 'datetime'
  | 'barcode'
  | 'range'
  | 'geopoint'
  | 'audio'
  | 'image'
  | 'file'
  | 'confirm'
  | 'note'
  | 'calculated'
  | 'system';

export type QuestionDataType =
  | 'string'
  | 'number'
  | 'decimal'
  | 'boolean'
  | 'date'
  | 'time'
  | 'dateTime'
  | 'geopoint'
  | 'string[]'
  | 'attachment'
  | 'audit'
  | 'calculated'
  | 'none';

export interface ChoiceRecord {
  value: string;
  label: LocalizedText;
  sourceRow?: number;
}

export interface ConstraintReason {
  constraint: Expression;
  message: LocalizedText;
}

/** Repeats what the question itself says; a definition whose mirror disagrees with its question is refused. */
export interface ValidationMetadata {
  required?: boolean;
  dataType: QuestionDataType;
  choiceValues?: string[];
  constraint?: Expression;
  constraintMessage?: LocalizedText;
}

export interface QuestionRecord {
  name: string;
  order?: number;
  sourceRow?: number;
  /** The source form's type: "text", "select_one YES_NO_DK_REF", "today", "start", "end", "audit" … */
  sourceType?: string;
  control: QuestionControl;
  dataType: QuestionDataType;
  label: LocalizedText;
  hint?: LocalizedText;
  guidance?: LocalizedText;
  required?: boolean;
  readOnly?: boolean;
  constraintMessage?: LocalizedText;
  validation?: ValidationMetadata;
  /** The sections that contain the question, outermost first; the last one shows it. */
  sectionPath: string[];
  ageGroup?: string | null;
  listName?: string;
  choices?: ChoiceRecord[];
  relevant?: Expression;
  constraint?: Expression;
  constraintReasons?: ConstraintReason[];
  calculation?: Expression;
  defaultValue?: string;
  appearance?: string;
  parameters?: string;
}

export interface InstrumentSource {
  formId?: string;
  formTitle?: string;
  formVersion?: string;
  file?: string;
}

export interface InstrumentDefinition {
  id: string;
  version: string;
  title?: string;
  /** A language name that ends in its locale code: "English (en)". */
  defaultLanguage?: string;
  engineVersion?: number;
  sourceFile?: string;
  source?: InstrumentSource;
  /** Names of the instrument extensions that the definition carries. */
  extensions?: string[];
  sections: SectionRecord[];
  questions: QuestionRecord[];
}

/** A record that is an answer: an attachment value or an audit record. */
export type AnswerRecord = { [member: string]: unknown };

export type AnswerValue = string | number | boolean | string[] | AnswerRecord | null | undefined;

/** Question name to answer. Empty means absent, null, the empty text or an empty list. */
export type AnswerMap = Record<string, AnswerValue>;

export type ValidationIssueCode = 'required' | 'type' | 'choice' | 'constraint' | 'unsupported-expression';

export interface ValidationIssue {
  question: string;
  code: ValidationIssueCode;
  message: string;
}

export interface ValidationResult {
  valid: boolean;
  formVersion: string;
  instrumentId: string;
  instrumentVersion: string;
  data: AnswerMap;
  issues: ValidationIssue[];
}
