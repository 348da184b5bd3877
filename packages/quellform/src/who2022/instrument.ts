/**
 * Builds the WHO 2022 questionnaire that the app carries: the published questions, what every project needs around
 * them, and the extensions that a project has switched on.
 */
import type { InstrumentDefinition, QuestionRecord, SectionRecord } from '../engine/types';
import { adjusted } from './adjustments';
import { deathDocuments, medicalDocuments } from './extensions/documents';
import { createDorisSupportExtension } from './extensions/dorisSupport';
import { type EquityChoiceSet, equityQuestions } from './extensions/equity';
import { abhaQuestions, narrationQuestions } from './extensions/identifiers';
import { socialAutopsy } from './extensions/socialAutopsy';
import { base, type ChoiceList, expression, orderAfter, selectOne } from './questions';
import { whoVa2022Source } from './source';

export { NARRATIVE_VOICE_HINT, PLACE_ADDRESS_HINTS } from './adjustments';

interface InstrumentOptions {
  /** Apply the DORIS support's changes to WHO questions (default true). */
  whoOverrides?: boolean | undefined;
  /** The country wording of the equity choices (default "india"). */
  equityChoiceSet?: EquityChoiceSet | undefined;
}

export const DEFAULT_EXTENSIONS = [
  'tamsel_core',
  'social_autopsy',
  'intake_screen',
  'geography',
  'narration_language',
  'death_summary',
  'medical_records',
  'abha',
  'doris_support_whova_2022',
  'equity',
];

const CONSENT_MODE: ChoiceList = {
  name: 'CONSENT_MODE',
  choices: [
    ['in_person', 'In person'],
    ['telephonic', 'Telephonic'],
  ],
};

const INTERVIEW_OUTCOME: ChoiceList = {
  name: 'INTERVIEW_OUTCOME',
  choices: [
    ['completed', 'Completed'],
    ['partially_completed', 'Partially completed'],
    ['refused', 'Refused'],
    ['respondent_unavailable', 'Respondent unavailable'],
  ],
};

type Insertions = ReadonlyMap<string, QuestionRecord[]>;

const insertAfter = (questions: QuestionRecord[], insertions: Insertions): QuestionRecord[] =>
  questions.flatMap((question) => [question, ...(insertions.get(question.name) ?? [])]);

const highestOrder = (...lists: (QuestionRecord | SectionRecord)[][]): number =>
  lists.flat().reduce((highest, { order = 0 }) => Math.max(highest, order), 0);

/** Finds questions by name, or stops the build saying what cannot be added. */
function finder(questions: QuestionRecord[], what: string) {
  const byName = new Map(questions.map((question) => [question.name, question]));
  return (name: string): QuestionRecord => {
    const question = byName.get(name);
    if (!question) throw new Error(`Cannot add the ${what} because ${name} is missing`);
    return question;
  };
}

function certificateUpload(anchor: QuestionRecord): QuestionRecord {
  const { validation: _, ...upload } = base(
    'custom_medical_certificate_upload',
    (anchor.order ?? 0) + 1,
    anchor.sectionPath,
    'Upload medical certificate (image or PDF)',
    {
      sourceType: 'custom-attachment',
      dataType: 'attachment',
      control: 'file',
      appearance: 'image-or-pdf',
      hint: { en: 'Choose a JPEG or PNG image, or a PDF document.' },
      ...(anchor.ageGroup && { ageGroup: anchor.ageGroup }),
      ...(anchor.relevant && { relevant: anchor.relevant }),
    },
  );
  return upload;
}

const addedSection = (
  name: string,
  order: number,
  label: string,
  more: Partial<SectionRecord> = {},
): SectionRecord => ({
  name,
  sourceRow: 0,
  order,
  label: { en: label },
  ageGroup: 'ALL',
  ...more,
});

/** For a visit that ended with a refusal: where and when it was, so that the household can be found again. */
function visitNote(order: number) {
  const path = ['tamsel_visit_note'];
  return {
    section: addedSection('tamsel_visit_note', order, 'Visit note', {
      relevant: expression(
        "selected(${Id10013}, 'no') and (string-length(${Id10017}) = 0 or string-length(${Id10019}) = 0 or string-length(${Id10023}) = 0)",
      ),
    }),
    questions: [
      base('visit_address', order + 1, path, 'Address visited', {
        required: true,
        hint: { en: 'Where the interview was attempted, so the household can be identified.' },
      }),
      base('visit_date', order + 2, path, 'Date of the visit', {
        sourceType: 'date',
        dataType: 'date',
        control: 'date',
        required: true,
        constraint: expression('. <= today()'),
        constraintMessage: { en: 'Cannot be in the future' },
      }),
      base('visit_remarks', order + 3, path, 'Remarks'),
    ],
  };
}

const outcome = (order: number) => ({
  section: addedSection('tamsel_outcome', order, 'Interview outcome'),
  question: selectOne(
    'interview_outcome',
    order + 1,
    ['tamsel_outcome'],
    'Outcome of the interview',
    INTERVIEW_OUTCOME,
    {
      hint: {
        en: 'Set on submit: Refused when consent was not given, Completed when every required question is answered. Otherwise choose Partially completed or Respondent unavailable.',
      },
    },
  ),
});

export function buildInstrument(
  source: InstrumentDefinition,
  extensions: Iterable<string>,
  { whoOverrides = true, equityChoiceSet = 'india' }: InstrumentOptions = {},
): InstrumentDefinition {
  const chosen = new Set(extensions);

  const certificate = finder(source.questions, 'medical-certificate upload')('Id10473');
  let questions = insertAfter(source.questions, new Map([['Id10473', [certificateUpload(certificate)]]]));

  const consentOrder = highestOrder(questions, source.sections) + 1;
  const consent = finder(questions, 'Tamsel consent-mode question')('Id10013');
  const consentMode = selectOne(
    'consent_mode',
    consentOrder,
    consent.sectionPath,
    'Mode in which consent was taken',
    CONSENT_MODE,
    { relevant: expression("selected(${Id10013}, 'yes')") },
  );
  questions = insertAfter(questions, new Map([['Id10013', [consentMode]]])).map(adjusted);

  const narrativePath = finder(questions, 'Tamsel narration fields')('Id10476').sectionPath;
  const identifierPath = finder(questions, 'Tamsel ABHA fields')('Id10018').sectionPath;
  const groupPath = narrativePath.slice(0, -1);
  const lastSection = source.sections.at(-1);
  const groupParent = lastSection?.parent || lastSection?.name || '';
  const documentsPath = [...groupPath, 'tamsel_documents'];

  // The order in which these are made decides their numbers.
  const next = orderAfter(consentOrder);
  const abha = chosen.has('abha') ? abhaQuestions(identifierPath, next) : [];
  const narration = chosen.has('narration_language') ? narrationQuestions(narrativePath, next) : [];
  const documents = [
    ...(chosen.has('medical_records') ? medicalDocuments(documentsPath, next) : []),
    ...(chosen.has('death_summary') ? deathDocuments(documentsPath, next) : []),
  ];
  const autopsy = chosen.has('social_autopsy')
    ? socialAutopsy(groupPath, groupParent, next)
    : { questions: [], sections: [] };

  const sections = [
    ...source.sections,
    ...(documents.length > 0
      ? [addedSection('tamsel_documents', consentOrder + 1, 'Medical and death documents', { parent: groupParent })]
      : []),
    ...autopsy.sections,
  ];
  questions = [
    ...insertAfter(
      questions,
      new Map([
        ['Id10018', abha],
        ['Id10476', narration],
      ]),
    ),
    ...documents,
    ...autopsy.questions,
  ];

  if (chosen.has('equity')) {
    const find = finder(questions, 'equity questions');
    const order = orderAfter(highestOrder(questions, sections));
    questions = insertAfter(
      questions,
      equityQuestions(order, (anchor) => find(anchor).sectionPath, equityChoiceSet),
    );
  }
  if (chosen.has('doris_support_whova_2022')) {
    const find = finder(questions, 'DORIS support questions');
    const { insertions, changes } = createDorisSupportExtension(highestOrder(questions, sections), (anchor) => [
      ...find(anchor).sectionPath,
    ]);
    if (whoOverrides) questions = questions.map((question) => changes.get(question.name)?.(question) ?? question);
    questions = insertAfter(questions, insertions);
  }

  const note = visitNote(highestOrder(questions, sections));
  const result = outcome(note.questions.at(-1)?.order ?? 0);
  return {
    ...source,
    sections: [...sections, note.section, result.section],
    questions: [...questions, ...note.questions, result.question],
  };
}

/**
 * A new questionnaire with the named extensions; names that add nothing are ignored. It shares unchanged records with
 * every other one, so copy it deeply before editing.
 */
export const createWhoVa2022Instrument = (
  extensions: Iterable<string> | null | undefined,
  options?: InstrumentOptions,
): InstrumentDefinition => buildInstrument(whoVa2022Source, extensions ?? [], options);

/** The questionnaire with every extension. */
export const whoVa2022Instrument = createWhoVa2022Instrument(DEFAULT_EXTENSIONS);
