// The pages of the coding workspace, made from an interview's answers and the display pack.
import type { JsonValue } from '../../lib/check';
import { isRecord, isText, type JsonObject } from '../../lib/guards';
import { ApiError } from '../../model/errors';
import type { CategoryDetail, CategorySubcategory } from '../contracts/category';
import {
  cleanNumeric,
  flattened,
  formatDatetime,
  labelChoice,
  listAnswerAsText,
  mapChoiceValue,
  pyEqualsFlag,
  pyStr,
  pyTruthy,
  standardizeDate,
} from './answerTexts';
import { type DisplayPackIndex, LOCAL_ATTACHMENT_PREFIX } from './displayPack';

/**
 * Null and missing both come back as undefined, so callers test for one absent value, while false,
 * 0 and '' pass through. The own-property test keeps a field id such as 'constructor' from reading
 * something inherited.
 */
const answerTo = (answers: JsonObject, field: string): unknown =>
  Object.hasOwn(answers, field) ? (answers[field] ?? undefined) : undefined;

/**
 * Decides whether a field has anything to show. Both renderCategory and visibleCategoryCodes ask
 * it, so a change here moves the contents of a page and the visibility of its category together.
 */
function rendersField(index: DisplayPackIndex, answers: JsonObject, field: string): boolean {
  const value = answerTo(answers, field);
  if (value === undefined) return false;
  const probe = flattened(value);
  // The answer is lowercased but the pack's entry is not, so a skip value takes effect only if the
  // pack spells it in lower case.
  if (isText(probe) && index.skipValues.has(probe.toLowerCase())) return false;
  if (index.zeroSkip.has(field) && pyEqualsFlag(probe, 0)) return false;
  // An attachment field needs a truthy answer, though a list passes even when it is empty. Other
  // fields have passed every test by now and show whatever they hold.
  return !index.attachments.has(field) || Array.isArray(value) || pyTruthy(value);
}

/**
 * Turns an answer that rendersField let through into what the page shows. The steps feed one
 * another, so their order matters: lists become text first, dates are formatted before labels are
 * looked up, and the attachment marker replaces whatever came before it.
 */
function shownValue(index: DisplayPackIndex, field: string, answer: unknown): unknown {
  const choices = index.choices.get(field);
  const isMultiSelect = index.multiselect.has(field);
  let value = answer;
  if (Array.isArray(value)) {
    value = listAnswerAsText(choices, isMultiSelect, value);
    // A list in a field that is not multi-select is finished here, and none of the later steps
    // touches it.
    if (!isMultiSelect) return value;
  }
  if (index.dates.has(field)) value = standardizeDate(value);
  if (index.datetimes.has(field)) value = formatDatetime(value);
  if (!isMultiSelect) value = labelChoice(choices, value);
  // Runs after labelling, so it sees the label and not the raw answer: a 1 that labelling turned
  // into other text keeps that text. A 0 in such a field was already held back by rendersField.
  if (index.zeroSkip.has(field) && pyEqualsFlag(value, 1)) value = 'True';
  if (isMultiSelect) value = mapChoiceValue(choices, value);
  // The page gets a marker in place of the stored answer: a field 'photo' gives
  // 'tamsel-local-attachment:photo'.
  if (index.attachments.has(field)) value = LOCAL_ATTACHMENT_PREFIX + field;
  return cleanNumeric(value);
}

/** By subcategory, the shown values under their labels. */
type RenderedCategory = Map<string, Map<string, unknown>>;

/**
 * A category that the pack's datalevel lacks gives an empty map, not an error.
 */
function renderCategory(index: DisplayPackIndex, answers: JsonObject, category: string): RenderedCategory {
  const rendered: RenderedCategory = new Map();
  for (const [code, fields] of index.datalevel.get(category) ?? []) {
    // Keyed by label: of two fields with one label, the later value takes the earlier one's place.
    const values = new Map<string, unknown>();
    for (const [field, label] of fields) {
      // Reading the answer directly is sound here because rendersField has just established that
      // it is an own property and not null.
      if (rendersField(index, answers, field)) values.set(label, shownValue(index, field, answers[field]));
    }
    // A subcategory without a shown value is left out, so the page gets no empty heading.
    if (values.size > 0) rendered.set(code, values);
  }
  return rendered;
}

function subcategoriesOf(index: DisplayPackIndex, rendered: RenderedCategory, category: string): CategorySubcategory[] {
  return [...rendered].map(([code, values]) => {
    // A subcategory that the pack does not describe appears under its own code with the 'default'
    // mode.
    const { label = code, render_mode = 'default' } = index.subcategories.get(category)?.get(code) ?? {};
    const items = [...values].map(([label, value]) => ({
      label,
      value: value as JsonValue,
      flip: index.flipLabels.has(label),
      info: index.infoLabels.has(label),
    }));
    return { code, label, source_category: category, render_mode, items };
  });
}

/**
 * Follows the order of the pack's visibility rows and returns codes from those rows alone. With
 * empty answers it returns nothing, not even the categories marked always_include; localCaseView
 * adds those to its page list itself.
 */
export function visibleCategoryCodes(index: DisplayPackIndex, answers: JsonObject): string[] {
  if (!pyTruthy(answers)) return [];
  const isAlways = (code: string) => index.categories.some((entry) => entry.code === code && entry.always_include);
  return index.visibility
    .filter(([code, fields]) => isAlways(code) || fields.some((field) => rendersField(index, answers, field)))
    .map(([code]) => code);
}

/**
 * Counts findings per category: 'yes' is a finding, or 'no' where the label is flipped. The
 * comparison is exact, without the trimming and lowercasing that summaryItems does, and special
 * fields don't count.
 */
function categoryCounts(index: DisplayPackIndex, answers: JsonObject): Map<string, number> {
  const isFinding = ([field, label]: [string, string]) =>
    !index.catcountSpecial.has(field) &&
    flattened(answerTo(answers, field)) === (index.catcountFlip.has(label) ? 'no' : 'yes');
  return new Map(index.catcount.map(([code, fields]) => [code, fields.filter(isFinding).length]));
}

/**
 * Counts answered fields, not files: a field whose answer lists three files adds one.
 * Subcategories with a mode other than 'media_gallery' add nothing.
 */
const attachmentCount = (index: DisplayPackIndex, answers: JsonObject, category: string): number =>
  (index.datalevel.get(category) ?? [])
    .filter(([code]) => index.subcategories.get(category)?.get(code)?.render_mode === 'media_gallery')
    .flatMap(([, fields]) => fields)
    .filter(([field]) => pyTruthy(answerTo(answers, field))).length;

const attachmentCounts = (index: DisplayPackIndex, answers: JsonObject): Map<string, number> =>
  new Map([...index.datalevel.keys()].map((code) => [code, attachmentCount(index, answers, code)]));

/**
 * An entry that returns an empty list vanishes in the flatMap, so the result holds lines of text
 * without gaps.
 */
const summaryItems = (index: DisplayPackIndex, answers: JsonObject): string[] =>
  index.summary.fields.flatMap(({ field_id, label, flip_color }) => {
    const probe = flattened(answerTo(answers, field_id));
    if (probe === undefined || probe === '' || (isRecord(probe) && !pyTruthy(probe))) return [];
    const text = pyStr(probe);
    // A special field is shown with its value whatever that is, as 'Label: choice', and falls back
    // to the raw text when the pack has no label for the choice. The other fields show their bare
    // label, and only when the answer is the finding.
    if (index.summarySpecial.has(field_id)) return `${label}: ${index.choices.get(field_id)?.get(text) ?? text}`;
    return text.trim().toLowerCase() === (flip_color ? 'no' : 'yes') ? label : [];
  });

export type LocalCaseView = ReturnType<typeof localCaseView>;

/**
 * Counts, summary and visibility are worked out once, here, while category() renders from the same
 * answers object at each call. The caller must therefore leave the answers unchanged and build a
 * new view for new ones, or the pages and the counts drift apart.
 */
export function localCaseView(index: DisplayPackIndex, answers: JsonObject) {
  const visible = visibleCategoryCodes(index, answers);
  const counts = categoryCounts(index, answers);
  const attachments = attachmentCounts(index, answers);
  const summary = summaryItems(index, answers);
  // Keeps the order of the pack's categories, not that of its visibility rows.
  const shown = index.categories.filter(({ code, always_include }) => always_include || visible.includes(code));
  // Holds the fields that the shown categories list, answered or not. localCaseHeader relies on it
  // to hold back a place that no shown category contains.
  const shownFields = new Set(
    shown.flatMap(({ code }) => index.datalevel.get(code) ?? []).flatMap(([, fields]) => fields.map(([id]) => id)),
  );
  return {
    visibleCategoryCodes: visible,
    categories: shown.map(({ code, label, nav_label, icon_name, render_mode }) => ({
      code,
      label,
      nav_label,
      icon_name,
      count: counts.get(code) ?? 0,
      attachment_count: attachments.get(code) ?? 0,
      render_mode,
    })),
    defaultCategory: (shown.find((entry) => entry.is_default_start) ?? shown[0])?.code ?? '',
    summaryItems: summary,

    category(code: string): CategoryDetail {
      // Looks among the shown categories, so a code that the pack knows but this case hides is a
      // 404 as well.
      const entry = shown.find((category) => category.code === code);
      if (!entry) throw new ApiError(404, 'not_found');
      const { label, render_mode } = entry;
      const { attachments_category, health_history_category } = index.workflowPanel;
      // A workflow panel also draws on the attachments and health history categories, whether or
      // not those are shown themselves. Every subcategory carries its source_category, which tells
      // them apart.
      const sources = render_mode === 'workflow_panel' ? [code, attachments_category, health_history_category] : [code];
      const subcategories = sources.flatMap((source) =>
        subcategoriesOf(index, renderCategory(index, answers, source), source),
      );
      // The summary is copied, so a caller that changes one page's list leaves the view's own list
      // alone.
      return { code, label, render_mode, summary_items: [...summary], subcategories, blocked_by: [] };
    },
    shows: (field: string): boolean => shownFields.has(field),
    choiceLabel: (field: string, value: unknown): unknown => mapChoiceValue(index.choices.get(field), value),
  };
}

function ageText(answers: JsonObject): string {
  const final = answerTo(answers, 'finalAgeInYears');
  // A final age that is present and not empty wins even when it is not a number: 'unknown' goes on
  // to ageInYears and becomes 0, without a look at the other two fields.
  if (final !== undefined && final !== '') return pyStr(final).trim();
  const texts = ['ageInYears', 'ageInYears2']
    .map((field) => answerTo(answers, field))
    .filter((value) => value !== undefined && typeof value !== 'boolean')
    .map((value) => pyStr(value).trim());
  return texts.find((text) => !['', 'NaN', 'nan'].includes(text)) ?? '0';
}

export function ageInYears(answers: JsonObject): number {
  const text = ageText(answers);
  // Accepts plain decimals with an optional exponent and cuts toward zero: '45.9' gives 45 and
  // '-3.7' gives -3. Text such as '0x10' or 'Infinity' gives 0, though Number would accept it.
  const age = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text) ? Math.trunc(Number(text)) : 0;
  // A huge exponent such as '1e999' passes the pattern but overflows to Infinity, so it becomes 0.
  // The second test turns the -0 that '-0.5' is cut to into a plain 0.
  return Number.isFinite(age) && age !== 0 ? age : 0;
}

export function localCaseHeader(view: LocalCaseView, answers: JsonObject) {
  const place = (field: string): string | null => {
    const value = answerTo(answers, field);
    if (!view.shows(field) || value === undefined) return null;
    // Text that is blank after trimming becomes null, the same as a missing answer.
    return pyStr(view.choiceLabel(field, value)).trim() || null;
  };
  return {
    age: ageInYears(answers),
    gender: pyTruthy(answers.Id10019) ? pyStr(answers.Id10019) : 'unknown',
    survey_district: place('survey_district'),
    survey_state: place('survey_state'),
  };
}
