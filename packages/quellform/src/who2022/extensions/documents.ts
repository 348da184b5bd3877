/** Photographs of medical and death documents, as many pages as the interviewer says there are. */
import type { QuestionRecord } from '../../engine/types';
import { base, type ChoiceList, expression, integer, type NextOrder, selectOne } from '../questions';

/**
 * Sets how many image questions are built and is also passed to the count question, so changing it
 * here moves both together.
 */
const MEDICAL_PAGES = 30;
const DEATH_PAGES = 5;

const YES_NO_REF: ChoiceList = {
  name: 'YES_NO_REF',
  choices: [
    ['yes', 'Yes'],
    ['no', 'No'],
    ['ref', 'Refused to answer'],
  ],
};

interface DocumentKind {
  prefix: 'md' | 'ds';
  pages: number;
  available: string;
  count: string;
  page: string;
}

const MEDICAL: DocumentKind = {
  prefix: 'md',
  pages: MEDICAL_PAGES,
  available: 'Are there any medical documents available related to the deceased?',
  count: 'How many medical document pages will you photograph?',
  page: 'Medical Document Image',
};

const DEATH: DocumentKind = {
  prefix: 'ds',
  pages: DEATH_PAGES,
  available: 'Is there any death summary / certificate document (images) available for the deceased?',
  count: 'How many death document pages will you photograph?',
  page: 'Death Document Image',
};

/**
 * Each answer opens the next step: "yes" to availability shows the count, and the count shows the
 * pages. All the image questions exist from the start and are only hidden, so a count of 3 shows
 * pages 1 to 3, while page 4 stays hidden because 3 >= 4 is false. Order numbers follow the array,
 * since next() runs once for each entry from top to bottom.
 */
const documentQuestions = (kind: DocumentKind, sectionPath: string[], next: NextOrder): QuestionRecord[] => [
  selectOne(`${kind.prefix}_available`, next(), sectionPath, kind.available, YES_NO_REF),
  integer(`${kind.prefix}_count`, next(), sectionPath, kind.count, kind.pages, {
    relevant: expression(`selected(\${${kind.prefix}_available}, 'yes')`),
  }),
  ...Array.from({ length: kind.pages }, (_, index) => {
    // Pages count from 1 so that they compare directly with the answered count. The name keeps the
    // plain number and the label pads it: page 1 gives md_im1 and "Medical Document Image 01".
    const page = index + 1;
    return base(`${kind.prefix}_im${page}`, next(), sectionPath, `${kind.page} ${String(page).padStart(2, '0')}`, {
      sourceType: 'image',
      dataType: 'attachment',
      control: 'image',
      relevant: expression(`\${${kind.prefix}_count} >= ${page}`),
    });
  }),
];

export const medicalDocuments = (sectionPath: string[], next: NextOrder) =>
  documentQuestions(MEDICAL, sectionPath, next);

export const deathDocuments = (sectionPath: string[], next: NextOrder) => documentQuestions(DEATH, sectionPath, next);
