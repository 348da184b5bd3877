import type { Checked } from '../../lib/check';
import { checks, optionalString } from './checks';
import type { WorkspaceMode } from './workspace';

const { boolean, fail, json, listOf, optional, shape, string, stringArray } = checks;

const item = shape({
  label: string,
  value: json,
  /** Swaps which of "yes" and "no" is marked as the finding. */
  flip: boolean,
  /** Shown without the yes/no marking. */
  info: boolean,
});
const subcategory = shape({
  code: string,
  label: string,
  render_mode: string,
  source_category: optionalString,
  items: listOf(item),
});
const category = shape({
  blocked_by: optional(stringArray),
  code: string,
  label: string,
  render_mode: string,
  summary_items: listOf(json),
  subcategories: listOf(subcategory),
});

export type CategoryItem = Checked<typeof item>;
export type CategorySubcategory = Checked<typeof subcategory>;
/** The questions and answers of one category of a case. */
export type CategoryDetail = Checked<typeof category>;

export function parseCategory(reply: unknown, mode: WorkspaceMode): CategoryDetail {
  const detail = category(reply, 'category');
  if (mode !== 'view') return detail;
  const { blocked_by, ...readOnly } = detail;
  return blocked_by?.length ? fail('category.blocked_by') : readOnly;
}
