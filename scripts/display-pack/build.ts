// Builds the display pack from the built-in questionnaire, so that labels and choices can't drift apart from it.
import { createHash } from 'node:crypto';
import type { QuestionRecord } from '@corvelle/quellform/surface';
import { canonicalContent } from '../../src/coding/case-view/displayPack';
import { serverStripInstrument } from '../../src/coding/case-view/relevance';
import { LAYOUT } from './layout';
import {
  CODED_NUMBERS,
  DIAGNOSES,
  FINDINGS,
  FLIPPED,
  INFORMATIONAL,
  NUMBER_CODES,
  PLAIN_LABELS,
  SHORT_TEXTS,
  SUMMARY_VALUES,
} from './wording';

const NARRATION = 'vanarrationanddocuments';
const HISTORY = 'vahealthhistorydetails';
const SUBCATEGORY_MODES: Record<string, string> = {
  medical_history: 'health_history_summary',
  medical_documents: 'media_gallery',
  death_documents: 'media_gallery',
};

/** "[Enter how long the fever lasted in months]:" is "How long the fever lasted in months". */
function shortText({ label }: QuestionRecord): string {
  const text = (label.en ?? '')
    .replace(/^\(\w+\)\s*/, '')
    .replace(/[[\]]/g, '')
    .replace(/^(Enter|Copy) (the )?/, '')
    .replace(/\s*:$/, '');
  return text.charAt(0).toUpperCase() + text.slice(1);
}

function choicesOf({ name, choices = [], constraint }: QuestionRecord): [value: string, label: string][] {
  const takesCodes = CODED_NUMBERS.includes(name) || /\.\s*=\s*99 or \.\s*=\s*88/.test(constraint?.source ?? '');
  return takesCodes ? NUMBER_CODES : choices.map(({ value, label }) => [value, label.en ?? value]);
}

export function buildDisplayPack() {
  const questions = new Map(serverStripInstrument('').questions.map((question) => [question.name, question]));
  function labelOf(field: string): string {
    const question = questions.get(field);
    if (PLAIN_LABELS[field]) return PLAIN_LABELS[field];
    if (!question) throw new Error(`The questionnaire has no question ${field}`);
    const text = SHORT_TEXTS[field] ?? DIAGNOSES[field] ?? shortText(question);
    return field.startsWith('Id') ? `(${field}) ${text}` : text;
  }
  const labelled = (fields: string[]) => fields.map((field) => [field, labelOf(field)]);
  const asked = LAYOUT.filter(({ subcategories }) => subcategories.length > 0).map((category) => ({
    ...category,
    fields: category.subcategories.flatMap(([, , fields]) => fields.split(' ')),
  }));
  const shown = [...new Set(asked.flatMap(({ fields }) => fields))].flatMap((field) => questions.get(field) ?? []);
  const withControl = (...controls: string[]) =>
    shown.filter(({ control }) => controls.includes(control)).map(({ name }) => name);
  const isYesNo = (field: string) => questions.get(field)?.choices?.some(({ value }) => value === 'yes');

  const content = {
    schema: 1,
    form_type_code: 'WHO_2022_VA',
    categories: LAYOUT.map(({ code, label, navLabel = label, icon, mode = 'table_sections' }, at) => ({
      code,
      label,
      nav_label: navLabel,
      icon_name: icon,
      render_mode: mode,
      display_order: mode === 'workflow_panel' ? 10_000 : at + 2,
      always_include: code === NARRATION || mode === 'workflow_panel',
      is_default_start: at === 0,
    })),
    datalevel: asked.map(({ code, subcategories }) => [
      code,
      subcategories.map(([subcategory, , fields]) => [subcategory, labelled(fields.split(' '))]),
    ]),
    visibility: asked.map(({ code, fields }) => [code, fields]),
    subcategories: asked.map(({ code, subcategories }) => [
      code,
      subcategories.map(([subcategory, label]) => [subcategory, label, SUBCATEGORY_MODES[subcategory] ?? 'default']),
    ]),
    choices: shown
      .map((question) => [question.name, choicesOf(question)] as const)
      .filter(([, choices]) => choices.length > 0),
    flip_labels: FLIPPED.map(labelOf),
    info_labels: INFORMATIONAL.map(labelOf),
    summary: {
      fields: Object.entries({ ...SUMMARY_VALUES, ...FINDINGS }).map(([field_id, label]) => {
        if (!questions.has(field_id)) throw new Error(`The questionnaire has no question ${field_id}`);
        return { field_id, label, flip_color: FLIPPED.includes(field_id) };
      }),
      special_fields: Object.keys(SUMMARY_VALUES),
    },
    catcount: {
      summary: asked.map(({ code, fields }) => [code, labelled(fields.filter(isYesNo))]),
      flip: FLIPPED.map(labelOf),
      special_fields: INFORMATIONAL,
    },
    render: {
      dates: withControl('date'),
      datetimes: withControl('datetime'),
      zero_skip: ['isNeonatal', 'isChild', 'isAdult'],
      skip_values: ['', 'nan'],
      attachments: withControl('audio', 'image', 'file'),
      multiselect: withControl('multipleChoice'),
    },
    workflow_panel: { attachments_category: NARRATION, health_history_category: HISTORY },
  };
  const content_sha256 = createHash('sha256').update(canonicalContent(content)).digest('hex');
  return { ...content, db_revision: null, content_sha256 };
}
