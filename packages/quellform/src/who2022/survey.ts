/**
 * Turns a questionnaire written as a survey sheet and a choices sheet (the XLSForm way) into section and question
 * records. The built-in questionnaire is kept in this form, one row to a question, and so is what
 * `scripts/convert-questionnaire.ts` makes of a published workbook.
 */
import type {
  ChoiceRecord,
  Expression,
  InstrumentDefinition,
  LocalizedText,
  QuestionControl,
  QuestionDataType,
  QuestionRecord,
  SectionRecord,
  ValidationMetadata,
} from '../engine/types';

/** A row of the survey sheet; a member that is absent is an empty cell. */
export interface SurveyRow {
  /** Its place in the sheet, whose header is row 1. */
  row: number;
  /**
   * The kind of question, followed for the select kinds by the name of a choice list. A group's
   * begin and end rows use this cell too.
   */
  type: string;
  name?: string;
  label?: string;
  hint?: string;
  guidance?: string;
  required?: boolean;
  readOnly?: boolean;
  relevant?: string;
  constraint?: string;
  constraintMessage?: string;
  calculation?: string;
  default?: string;
  appearance?: string;
  parameters?: string;
  /**
   * When absent, a section gets 'ALL' but a question gets null.
   */
  ageGroup?: string;
}

export interface ChoiceRow {
  row: number;
  /**
   * Joins the choice to the questions that give this name as the second word of their type.
   */
  list: string;
  value: string;
  label: string;
}

export interface Questionnaire {
  form: { id: string; title: string; version: string; file: string };
  survey: SurveyRow[];
  choices: ChoiceRow[];
}

/**
 * Leads from the first word of a type to the data type stored and the control shown. A word
 * without an entry makes questionRecord throw, so a new type has to be added here first.
 */
const KINDS: Record<string, [QuestionDataType, QuestionControl]> = {
  select_one: ['string', 'singleChoice'],
  select_multiple: ['string[]', 'multipleChoice'],
  calculate: ['calculated', 'calculated'],
  integer: ['number', 'integer'],
  decimal: ['decimal', 'decimal'],
  range: ['decimal', 'range'],
  text: ['string', 'text'],
  barcode: ['string', 'barcode'],
  note: ['none', 'note'],
  date: ['date', 'date'],
  time: ['time', 'time'],
  dateTime: ['dateTime', 'datetime'],
  geopoint: ['geopoint', 'geopoint'],
  audio: ['attachment', 'audio'],
  image: ['attachment', 'image'],
  file: ['attachment', 'file'],
  trigger: ['boolean', 'confirm'],
  acknowledge: ['boolean', 'confirm'],
  audit: ['audit', 'system'],
  today: ['date', 'system'],
  start: ['dateTime', 'system'],
  end: ['dateTime', 'system'],
};

/** Notes that stand just before a section in the sheet, yet introduce it to the interviewer. */
const INTRODUCED_SECTION: Record<string, string> = { nmh: 'injuries_accidents' };

/**
 * An empty cell gives {} and not { en: '' }, so a missing text has no `en` member at all.
 */
const english = (text: string | undefined): LocalizedText => (text ? { en: text } : {});

/** What a question's `validation` has to repeat of the question itself. */
export function validationOf(
  question: Pick<QuestionRecord, 'required' | 'dataType' | 'constraint' | 'constraintMessage' | 'choices'>,
): ValidationMetadata {
  // Optional members are spread in only when they exist, so a question without a constraint has no
  // such key here. These are repeats: whoever changes the question has to build them again, as
  // `changed` in questions.ts does.
  return {
    required: question.required === true,
    dataType: question.dataType,
    ...(question.constraint && { constraint: question.constraint }),
    constraintMessage: question.constraintMessage ?? {},
    ...(question.choices && { choiceValues: question.choices.map((choice) => choice.value) }),
  };
}

/** Every question over a list carries the same choice records. */
function choiceLists(rows: ChoiceRow[]): Map<string, ChoiceRecord[]> {
  const lists = new Map<string, ChoiceRecord[]>();
  for (const { row, list, value, label } of rows) {
    const choices = lists.get(list) ?? [];
    // The array is stored before it is filled, so later rows of the same list find it and append
    // to it. Choices keep the order of the sheet, even if rows of other lists stand between them.
    lists.set(list, choices);
    choices.push({ value, label: english(label), sourceRow: row });
  }
  return lists;
}

/**
 * The header is row 1, so a row's order is its number less 2 and the first row below the header
 * gets 0. Questions are numbered the same way, which lets the two be compared. `parent` is the
 * innermost group still open, or null at the top level.
 */
function sectionRecord(row: SurveyRow, parent: string | undefined): SectionRecord {
  return {
    name: row.name ?? '',
    sourceRow: row.row,
    order: row.row - 2,
    label: english(row.label),
    ageGroup: row.ageGroup ?? 'ALL',
    parent: parent ?? null,
    ...(row.relevant && { relevant: { source: row.relevant } }),
  };
}

function questionRecord(row: SurveyRow, openSections: string[], lists: Map<string, ChoiceRecord[]>): QuestionRecord {
  const name = row.name ?? '';
  // 'select_one' and a list name give both parts; 'integer' alone leaves `listName` undefined.
  // Further words are ignored.
  const [kind = '', listName] = row.type.trim().split(/\s+/);
  const [dataType, control] = KINDS[kind] ?? [];
  if (!dataType || !control) throw new Error(`Row ${row.row} (${name}): unknown type "${row.type}"`);
  const choices = listName === undefined ? undefined : lists.get(listName);
  // Catches both a select without a list name and a name for which the choices sheet has no row.
  if (kind.startsWith('select') && !choices) throw new Error(`Row ${row.row} (${name}): no choices in "${listName}"`);
  const constraint: Expression | undefined = row.constraint ? { source: row.constraint } : undefined;
  // The note stands before its group begins, so the stack of open groups lacks that section. With
  // ['consented'] open, nmh gets ['consented', 'injuries_accidents'].
  const introduced = INTRODUCED_SECTION[name];
  const question = {
    name,
    order: row.row - 2,
    sourceRow: row.row,
    sourceType: row.type,
    dataType,
    control,
    label: english(row.label),
    hint: english(row.hint),
    guidance: english(row.guidance),
    required: row.required === true,
    readOnly: row.readOnly === true,
    constraintMessage: english(row.constraintMessage),
  };
  // The path is copied because the caller goes on pushing to and popping from the same array;
  // without the copy, earlier questions would change with it. Empty cells leave their optional
  // members out, while the age group becomes null.
  return {
    ...question,
    validation: validationOf({ ...question, ...(constraint && { constraint }), ...(choices && { choices }) }),
    sectionPath: introduced ? [...openSections, introduced] : [...openSections],
    ageGroup: row.ageGroup ?? null,
    ...(row.default && { defaultValue: row.default }),
    ...(row.relevant && { relevant: { source: row.relevant } }),
    ...(constraint && { constraint }),
    ...(row.calculation && { calculation: { source: row.calculation } }),
    ...(row.appearance && { appearance: row.appearance }),
    ...(row.parameters && { parameters: row.parameters }),
    ...(listName !== undefined && choices && { listName, choices }),
  };
}

/**
 * Reads the survey rows once, top to bottom, with the names of the open groups as a stack. The
 * choice lists have to be complete before the first question, since questionRecord looks them up
 * and throws when one is missing.
 */
export function instrumentOf({ form, survey, choices }: Questionnaire): InstrumentDefinition {
  const lists = choiceLists(choices);
  const sections: SectionRecord[] = [];
  const questions: QuestionRecord[] = [];
  const open: string[] = [];
  for (const row of survey) {
    // Accepts 'begin group' and 'begin_group'. Any other kind of begin row falls through to
    // questionRecord, which refuses it as an unknown type.
    if (/^begin[ _]group$/.test(row.type)) {
      // The section is recorded before its own name is pushed; the other way round it would become
      // its own parent.
      sections.push(sectionRecord(row, open.at(-1)));
      open.push(row.name ?? '');
    } else if (/^end[ _]group$/.test(row.type)) {
      // Closes the innermost group, whatever name the end row carries.
      open.pop();
    } else {
      questions.push(questionRecord(row, open, lists));
    }
  }
  return {
    id: form.id,
    title: form.title,
    version: form.version,
    defaultLanguage: 'English (en)',
    sourceFile: form.file,
    source: { formId: form.id, formTitle: form.title, formVersion: form.version, file: form.file },
    sections,
    questions,
  };
}
