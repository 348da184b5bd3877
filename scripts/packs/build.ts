/** Turns the three tables of data/ into the packs that the app carries. */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { AllowabilityPack, AllowabilityRule } from '../../src/coding/icd11/allowability';
import { isExtension } from '../../src/coding/icd11/expression';
import type { VaCauseListPack } from '../../src/coding/packs/vaCauseList';
import { canonicalContent, VA_SCHEME, type VaDefinitionsPack } from '../../src/coding/packs/vaDefinitions';
import { listOf, readCsv } from './csv';
import { assignByRanges } from './ranges';

const RELEASE = '2026-01';
const CAUSES_TABLE = 'data/va-causes.csv';
const CITATION =
  'International Classification of Diseases, Eleventh Revision (ICD-11), World Health Organization (WHO) 2019 ' +
  'https://icd.who.int/browse11. Licensed under the Creative Commons Attribution-NoDerivatives 3.0 IGO licence ' +
  '(CC BY-ND 3.0 IGO). Synonyms, axes and selection hints are not WHO’s.';

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');
/**
 * Paths are relative to the project root, two folders above this one, whatever the working
 * directory.
 */
const fileText = (path: string) => readFileSync(new URL(`../../${path}`, import.meta.url), 'utf8');

/**
 * The CSV reader's errors name only a row or column, so the path of the table is put in front.
 */
function table<Column extends string>(path: string, columns: readonly Column[]) {
  try {
    return readCsv(fileText(path), columns);
  } catch (error) {
    throw new Error(`${path}: ${(error as Error).message}`);
  }
}

/**
 * Each column listed must be in its table's header. Other columns are ignored, and the row types
 * below follow from these names.
 */
export const readTables = () => ({
  causes: table(CAUSES_TABLE, ['va_code', 'group', 'title', 'icd10', 'icd11', 'footnote', 'note', 'covers']),
  restrictions: table('data/restrictions.csv', ['kind', 'icd11', 'sex', 'age', 'note']),
  terms: table('data/practice-terms.csv', [
    'id',
    'kind',
    'title',
    'parent',
    'entity',
    'leaf',
    'icd10',
    'synonyms',
    'axes',
  ]),
});

type Tables = ReturnType<typeof readTables>;
type Cause = Tables['causes'][number];

export const practiceCodes = ({ terms }: Tables): string[] =>
  terms.filter(({ kind, id }) => kind === 'category' && !isExtension(id)).map(({ id }) => id);

const snakeCase = (text: string) => text.toLowerCase().replace(/[^a-z0-9]+/g, '_');
/**
 * "VAs-01.05" becomes "vas_01_05"; a cause without a code goes by its title.
 */
const bucketKey = (cause: Cause) => snakeCase(cause.va_code || cause.title);

/** Servers word these a little differently from the cause list, and the pack must answer as a server does. */
const UNKNOWN_CAUSE = 'Cause of death unknown';
const DEFINITION_TITLES: Record<string, string> = { 'VAs-01.04': 'Diarrhoeal diseases', 'VAs-01.13': 'COVID-19' };
const labelOf = (cause: Cause) => (cause.va_code === 'VAs-99' ? UNKNOWN_CAUSE : cause.title);
/**
 * Drops the code in front of the group's name, so that "VAs-01 Name" gives "Name".
 */
const sectionOf = (cause: Cause) =>
  cause.va_code === 'VAs-99'
    ? UNKNOWN_CAUSE
    : cause.group.replace(/^VAs-\d+ /, '').replace('childbirth-', 'childbirth');

/**
 * The ampersand must come first: otherwise "<" would turn into "&lt;" and then into "&amp;lt;".
 */
const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/**
 * Maps each stem code to the key of its cause's bucket, and throws if a code has no cause or two
 * causes share a key. A bucket is made for every cause, even one that none of the codes use.
 */
export function vaDefinitionsPack({ causes }: Tables, stems: string[]): VaDefinitionsPack {
  const assigned = assignByRanges(causes, stems);
  const codes = Object.fromEntries(
    [...stems].sort().map((code) => {
      const cause = assigned.get(code);
      if (!cause) throw new Error(`${CAUSES_TABLE} gives ${code} no cause`);
      return [code, bucketKey(cause)];
    }),
  );
  // Sorted by key in a copy, so the order of the table's rows doesn't show in the pack and the
  // caller's array stays as it was.
  const ordered = [...causes].sort((one, other) => (bucketKey(one) < bucketKey(other) ? -1 : 1));
  // The codes of one would go by the name of the other.
  const keys = causes.map(bucketKey);
  // `indexOf` finds the first row with a key, so a row that stands after that one is a repeat.
  const repeated = causes.find((cause, at) => keys.indexOf(bucketKey(cause)) < at);
  if (repeated) throw new Error(`${CAUSES_TABLE} has two causes ${repeated.va_code || repeated.title}`);
  const buckets = Object.fromEntries(
    ordered.map((cause) => {
      const section = sectionOf(cause);
      const bucket = {
        label: labelOf(cause),
        section,
        section_code: snakeCase(section),
        va_code: cause.va_code || null,
      };
      return [bucketKey(cause), bucket];
    }),
  );
  // Causes without a code, and VAs-98, get a bucket but no definition. Where `covers` is empty,
  // `definition_html` is an empty string rather than an empty paragraph.
  const definitions = Object.fromEntries(
    ordered
      .filter(({ va_code }) => va_code !== '' && va_code !== 'VAs-98')
      .map((cause) => [
        cause.va_code,
        {
          title: DEFINITION_TITLES[cause.va_code] ?? labelOf(cause),
          definition_html: cause.covers && `<p>${escaped(cause.covers)}</p>`,
        },
      ]),
  );
  // The hash is taken before `content_sha256` and `db_revision` are added, so it covers neither.
  const content = { schema: 2, scheme: VA_SCHEME, release: RELEASE, count: stems.length, buckets, definitions, codes };
  return { ...content, content_sha256: sha256(canonicalContent(content)), db_revision: null };
}

const KINDS = ['never', 'limited', 'avoid', 'ill-defined'];
const SEXES = ['both', 'male', 'female'];
const AGES = ['all', 'neonate', 'infant', 'neonate_infant', 'child', 'adult'];

/**
 * Checks the rows of every kind, whichever is asked for, but assigns only those of one kind.
 * Ranges of different kinds therefore don't compete for a code.
 */
function restricted({ restrictions }: Tables, kind: string, stems: string[]) {
  // A misspelt word would quietly block a code, or let it pass.
  for (const row of restrictions) {
    // Sex and age are checked only for "limited" rows; the other kinds may leave them empty.
    if (!KINDS.includes(row.kind) || (row.kind === 'limited' && !(SEXES.includes(row.sex) && AGES.includes(row.age))))
      throw new Error(`data/restrictions.csv: the row of ${row.icd11} has an unknown kind, sex or age`);
  }
  return assignByRanges(
    restrictions.filter((row) => row.kind === kind),
    stems,
  );
}

/**
 * Codes marked "never" are left out altogether, even if a "limited" row covers them too. Each
 * remaining code lands in one group: that of its limiting row, or the first group if it has none.
 */
export function allowabilityPack(tables: Tables, stems: string[]): AllowabilityPack {
  const never = restricted(tables, 'never', stems);
  const limited = restricted(tables, 'limited', stems);
  // Sorted so that the digest doesn't depend on the order in which the stems arrive.
  const allowed = stems.filter((code) => !never.has(code)).sort();
  // Rows are compared by identity, so this relies on `assignByRanges` handing back the row objects
  // themselves and not copies. Without `row` the comparison is with undefined, which picks the
  // codes that no row limits.
  const group = ({ sex, age, note }: AllowabilityRule, row?: object) => ({
    sex,
    age,
    note: note || null,
    codes: allowed.filter((code) => limited.get(code) === row),
  });
  // Rows of the other kinds go through here too, but they limit no code, so their groups are empty
  // and are dropped. The first group stays even when empty.
  const groups = [
    group({ sex: 'both', age: 'all', note: null }),
    ...tables.restrictions.map((row) => group(row, row)).filter(({ codes }) => codes.length > 0),
  ];
  const digest = sha256(JSON.stringify(groups));
  return { schema: 1, release: RELEASE, db_revision: null, count: allowed.length, sha256: digest, groups };
}

/**
 * The hash is that of the whole table file, so a change to `covers` alters it although the rows
 * leave that column out.
 */
export const vaCauseListPack = ({ causes }: Tables): VaCauseListPack => ({
  schema: 1,
  source: CAUSES_TABLE,
  content_sha256: sha256(fileText(CAUSES_TABLE)),
  rows: causes
    .filter(({ va_code }) => va_code !== '')
    .map(({ group, va_code, title, icd10, icd11, footnote, note }) => ({
      group,
      va_code,
      title,
      icd10,
      icd11,
      footnote,
      note,
    })),
});

/** For the practice engines and the practice server; never part of a release. */
export function practiceTermsPack(tables: Tables) {
  // Only these codes are looked up in the restrictions, so extension terms end up with empty
  // `avoid` and `illDefined` texts.
  const stems = practiceCodes(tables);
  const avoided = restricted(tables, 'avoid', stems);
  const illDefined = restricted(tables, 'ill-defined', stems);
  const terms = tables.terms.map(({ leaf, synonyms, axes, ...term }) => ({
    ...term,
    leaf: leaf === 'yes',
    synonyms: listOf(synonyms),
    axes: listOf(axes).map((axis) => {
      // An axis is words separated by spaces: "a required b c d" gives the name "a", the rule "b"
      // and the values "c" and "d". Any second word other than "required" makes the axis optional.
      const [name = '', need, rule = '', ...values] = axis.split(/\s+/);
      return { name, required: need === 'required', rule, values };
    }),
    avoid: avoided.get(term.id)?.note ?? '',
    illDefined: illDefined.get(term.id)?.note ?? '',
  }));
  return { citation: CITATION, terms };
}
