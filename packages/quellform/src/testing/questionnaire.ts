/** Small questionnaires for tests: sections with their questions, everything else filled in. */
import type {
  Expression,
  InstrumentDefinition,
  QuestionControl,
  QuestionDataType,
  QuestionRecord,
} from '../engine/types';

const DATA_TYPES: Partial<Record<QuestionControl, QuestionDataType>> = {
  integer: 'number',
  decimal: 'decimal',
  multipleChoice: 'string[]',
  date: 'date',
  confirm: 'boolean',
  note: 'none',
  calculated: 'calculated',
  image: 'attachment',
};

type Conditions = Partial<Record<'relevant' | 'constraint' | 'calculation', string>>;
type QuestionSketch = Partial<Omit<QuestionRecord, keyof Conditions | 'choices'>> & Conditions & { choices?: string[] };

const expression = (source: string | undefined): Expression | undefined => (source === undefined ? source : { source });

/** A member without a value is left out, as it would be in JSON. */
const present = <T extends object>(record: T) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as {
    [Key in keyof T]: Exclude<T[Key], undefined>;
  };

export function question(name: string, sketch: QuestionSketch = {}): QuestionRecord {
  const { relevant, constraint, calculation, choices, ...rest } = sketch;
  const control = rest.control ?? (choices ? 'singleChoice' : calculation ? 'calculated' : 'text');
  return {
    name,
    control,
    dataType: DATA_TYPES[control] ?? 'string',
    label: { en: name },
    sectionPath: [],
    ...rest,
    ...present({
      relevant: expression(relevant),
      constraint: expression(constraint),
      calculation: expression(calculation),
      choices: choices?.map((value) => ({ value, label: { en: value } })),
    }),
  } as QuestionRecord;
}

/** Sections by name, each with its questions by name; `relevant` holds the conditions of sections. */
export function questionnaire(
  sections: Record<string, Record<string, QuestionSketch>>,
  relevant: Record<string, string> = {},
): InstrumentDefinition {
  let order = 0;
  return {
    id: 'test',
    version: '1',
    sections: Object.keys(sections).map((name) => ({
      name,
      label: { en: name },
      ...present({ relevant: expression(relevant[name]) }),
    })),
    questions: Object.entries(sections).flatMap(([section, questions]) =>
      Object.entries(questions).map(([name, sketch]) =>
        question(name, { sectionPath: [section], order: order++, ...sketch }),
      ),
    ),
  };
}
