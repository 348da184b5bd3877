// The display pack says how an interview is laid out for a coder: categories, labels, findings and value formats.
// `npm run display-pack` builds the built-in one from the questionnaire.
import { type Check, type Checked, createChecks } from '../../lib/check';
import { isText } from '../../lib/guards';

/** Followed by a field id, it stands for that field's attachment on a case page. */
export const LOCAL_ATTACHMENT_PREFIX = 'tamsel-local-attachment:';

const { boolean, fail, guard, listOf, nullableString, oneOf, record, shape, string, stringArray } = createChecks(
  () => new Error('va_display_pack_invalid'),
);

const tuple =
  <Items extends unknown[]>(...items: { [At in keyof Items]: Check<Items[At]> }): Check<Items> =>
  (value, path) =>
    Array.isArray(value) && value.length === items.length
      ? (items.map((item, at) => item(value[at], path)) as Items)
      : fail(path);
const byCode = <Value>(value: Check<Value>) => listOf(tuple(string, value));
const labelled = byCode(string);

const displayPack = shape({
  schema: oneOf(1),
  form_type_code: oneOf('WHO_2022_VA'),
  db_revision: nullableString,
  content_sha256: guard((value): value is string => isText(value) && /^[0-9a-f]{64}$/.test(value)),
  categories: listOf(
    shape({
      code: string,
      label: string,
      nav_label: string,
      icon_name: nullableString,
      render_mode: string,
      always_include: boolean,
      is_default_start: boolean,
    }),
  ),
  datalevel: byCode(byCode(labelled)),
  visibility: byCode(stringArray),
  subcategories: byCode(listOf(tuple(string, string, string))),
  choices: byCode(labelled),
  flip_labels: stringArray,
  info_labels: stringArray,
  summary: shape({
    fields: listOf(shape({ field_id: string, label: string, flip_color: boolean })),
    special_fields: stringArray,
  }),
  catcount: shape({ summary: byCode(labelled), flip: stringArray, special_fields: stringArray }),
  render: shape({
    dates: stringArray,
    datetimes: stringArray,
    zero_skip: stringArray,
    skip_values: stringArray,
    attachments: stringArray,
    multiselect: stringArray,
  }),
  workflow_panel: shape({ attachments_category: string, health_history_category: string }),
});
export type DisplayPack = Checked<typeof displayPack>;

const DIGESTED = [
  'schema',
  'form_type_code',
  'categories',
  'datalevel',
  'visibility',
  'subcategories',
  'choices',
  'flip_labels',
  'info_labels',
  'summary',
  'catcount',
  'render',
  'workflow_panel',
];

/** The text behind `content_sha256`. Nested properties keep their order, so it can't be a canonical JSON. */
export const canonicalContent = (pack: Record<string, unknown>): string =>
  JSON.stringify(Object.fromEntries(DIGESTED.map((name) => [name, pack[name]])));

const indexOf = (pack: DisplayPack) => ({
  contentSha256: pack.content_sha256,
  categories: pack.categories,
  datalevel: new Map(pack.datalevel),
  visibility: pack.visibility,
  subcategories: new Map(
    pack.subcategories.map(([category, entries]) => [
      category,
      new Map(entries.map(([code, label, render_mode]) => [code, { label, render_mode }])),
    ]),
  ),
  choices: new Map(pack.choices.map(([field, choices]) => [field, new Map(choices)])),
  flipLabels: new Set(pack.flip_labels),
  infoLabels: new Set(pack.info_labels),
  summary: pack.summary,
  summarySpecial: new Set(pack.summary.special_fields),
  catcount: pack.catcount.summary,
  catcountFlip: new Set(pack.catcount.flip),
  catcountSpecial: new Set(pack.catcount.special_fields),
  dates: new Set(pack.render.dates),
  datetimes: new Set(pack.render.datetimes),
  zeroSkip: new Set(pack.render.zero_skip),
  skipValues: new Set(pack.render.skip_values),
  attachments: new Set(pack.render.attachments),
  multiselect: new Set(pack.render.multiselect),
  workflowPanel: pack.workflow_panel,
});
export type DisplayPackIndex = ReturnType<typeof indexOf>;

const UPLOADED_CERTIFICATE = 'custom_medical_certificate_upload';

/** The pack has no row for the certificate that an interviewer uploads, and a coder has to see every file. */
export function withUploadedCertificate(index: DisplayPackIndex): DisplayPackIndex {
  const category = index.workflowPanel.attachments_category;
  return {
    ...index,
    datalevel: new Map(index.datalevel).set(category, [
      ...(index.datalevel.get(category) ?? []),
      ['uploaded_certificate', [[UPLOADED_CERTIFICATE, 'Medical certificate']]],
    ]),
    attachments: new Set(index.attachments).add(UPLOADED_CERTIFICATE),
  };
}

// Imported on use: the practice server loads this file too, and has no platform layer.
const platformDigest = async (text: string) => (await import('../../platform/crypto')).sha256Hex(text);

export async function createDisplayPackIndex(
  pack: unknown,
  digest: (text: string) => string | Promise<string> = platformDigest,
): Promise<DisplayPackIndex> {
  const checked = displayPack(pack, 'pack');
  if ((await digest(canonicalContent(record(pack, 'pack')))) !== checked.content_sha256) fail('pack');
  return indexOf(checked);
}
