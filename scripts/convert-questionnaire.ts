/**
 * Replaces the built-in questionnaire by a published workbook, for a deployment that wants the official texts:
 *
 *   npx tsx scripts/convert-questionnaire.ts workbook.xlsx [questionnaire.json]
 *
 * Nothing is written unless every extension can be built on the result and the engine accepts it.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { compileInstrumentDefinition } from '../packages/quellform/src/engine/definition';
import { buildInstrument, DEFAULT_EXTENSIONS } from '../packages/quellform/src/who2022/instrument';
import builtIn from '../packages/quellform/src/who2022/questionnaire.json';
import { instrumentOf, type Questionnaire, type SurveyRow } from '../packages/quellform/src/who2022/survey';
import { readWorkbook, type Sheet } from './workbook';

interface Row {
  row: number;
  /** The cell under the first of these headings that the sheet has; texts are taken in English. */
  cell(...headings: string[]): string | undefined;
}

function rowsOf(sheet: Sheet | undefined, name: string): Row[] {
  if (!sheet) throw new Error(`The workbook has no sheet "${name}"`);
  const columns = new Map<string, string>();
  for (const [column, heading] of sheet.get(1) ?? []) {
    columns.set(
      heading
        .trim()
        .toLowerCase()
        .replaceAll(' ', '_')
        .replace(/::?(english.*|en)$/, '::english'),
      column,
    );
  }
  const labels = [...columns.keys()].filter((heading) => heading.startsWith('label'));
  if (labels.length > 0 && !labels.some((heading) => ['label', 'label::english'].includes(heading)))
    throw new Error(`The sheet "${name}" has no English texts: their column is "label::English", not "${labels[0]}"`);
  return [...sheet]
    .filter(([row]) => row > 1)
    .map(([row, cells]) => ({
      row,
      cell: (...headings) => {
        const heading = headings.flatMap((one) => [`${one}::english`, one]).find((one) => columns.has(one));
        return cells.get(columns.get(heading ?? '') ?? '') || undefined;
      },
    }));
}

const isYes = (text: string | undefined) => /^(yes|true|true\(\)|1)$/i.test(text?.trim() ?? '');

/** The workbook has no age groups; rows that the built-in questionnaire knows keep theirs. */
const AGE_GROUPS = new Map((builtIn as Questionnaire).survey.map(({ name, ageGroup }) => [name, ageGroup]));

function surveyRow({ row, cell }: Row): SurveyRow {
  const name = cell('name')?.trim();
  const filled = {
    name,
    label: cell('label'),
    hint: cell('hint'),
    guidance: cell('guidance_hint'),
    required: isYes(cell('required')) || undefined,
    readOnly: isYes(cell('read_only', 'readonly')) || undefined,
    relevant: cell('relevant', 'relevance'),
    constraint: cell('constraint'),
    constraintMessage: cell('constraint_message'),
    calculation: cell('calculation'),
    default: cell('default'),
    appearance: cell('appearance'),
    parameters: cell('parameters'),
    ageGroup: AGE_GROUPS.get(name),
  };
  return { row, type: cell('type') ?? '', ...Object.fromEntries(Object.entries(filled).filter(([, value]) => value)) };
}

export function questionnaireOf(workbook: Buffer, file: string): Questionnaire {
  const sheets = readWorkbook(workbook);
  const settings = rowsOf(sheets.get('settings'), 'settings')[0];
  return {
    form: {
      id: settings?.cell('form_id') ?? '',
      title: settings?.cell('form_title') ?? '',
      version: settings?.cell('version') ?? '',
      file,
    },
    survey: rowsOf(sheets.get('survey'), 'survey')
      .filter(({ cell }) => cell('type'))
      .map(surveyRow),
    choices: rowsOf(sheets.get('choices'), 'choices').flatMap(({ row, cell }) => {
      const [list, value] = [cell('list_name'), cell('name', 'value')];
      // Projects add their own interview languages to the English one.
      if (!list || !value || (list === 'language' && value !== 'en')) return [];
      return [{ row, list, value, label: cell('label') ?? '' }];
    }),
  };
}

const self = fileURLToPath(import.meta.url);
if (process.argv[1] === self) {
  const [
    input,
    output = fileURLToPath(new URL('../packages/quellform/src/who2022/questionnaire.json', import.meta.url)),
  ] = process.argv.slice(2);
  if (!input) throw new Error('Usage: npx tsx scripts/convert-questionnaire.ts workbook.xlsx [questionnaire.json]');
  const questionnaire = questionnaireOf(readFileSync(input), basename(input));
  const { questions } = compileInstrumentDefinition(
    buildInstrument(instrumentOf(questionnaire), DEFAULT_EXTENSIONS),
  ).definition;
  writeFileSync(output, `${JSON.stringify(questionnaire, null, 2)}\n`);
  console.log(`${questionnaire.form.title}, version ${questionnaire.form.version}: ${questions.length} questions`);
}
