// Which cards a category consists of.
import type { CategoryDetail, CategoryItem, CategorySubcategory } from '../../coding/contracts/category';
import type { WorkspaceCategory } from '../../coding/contracts/workspace';
import { isText } from '../../lib/guards';

export type CategoryNav = readonly WorkspaceCategory[] | undefined;

const HISTORY = 'health_history_summary';
const WORKFLOW = 'workflow_panel';
export const ATTACHMENTS = 'attachments';

export const navEntry = (code: string, categoryNav: CategoryNav) => categoryNav?.find((entry) => entry.code === code);

export const categoryMode = (category: CategoryDetail, categoryNav: CategoryNav): string =>
  category.render_mode || navEntry(category.code, categoryNav)?.render_mode || 'table_sections';

export function summaryPlacement(mode: string, summaryItems: readonly unknown[]): 'before' | 'after' | undefined {
  if (summaryItems.length === 0) return undefined;
  if (mode === WORKFLOW) return 'before';
  return mode === ATTACHMENTS ? 'after' : undefined;
}

const sourceCode = (category: CategoryDetail, sub: CategorySubcategory) => sub.source_category ?? category.code;

/** The navigation entry of the category from which a subcategory was gathered. */
export const sourceConfig = (category: CategoryDetail, sub: CategorySubcategory, categoryNav: CategoryNav) =>
  navEntry(sourceCode(category, sub), categoryNav);

/** Those marked as the disease history; failing that, the first subcategory of each category that is marked so. */
export function historySubcategories(category: CategoryDetail, categoryNav: CategoryNav): CategorySubcategory[] {
  const { subcategories } = category;
  const marked = subcategories.filter((sub) => sub.render_mode === HISTORY);
  if (marked.length > 0) return marked;
  if (category.render_mode === HISTORY) return subcategories.slice(0, 1);
  const gathered = subcategories.filter((sub) => sourceConfig(category, sub, categoryNav)?.render_mode === HISTORY);
  const sources = gathered.map((sub) => sourceCode(category, sub));
  return gathered.filter((sub, at) => sources.indexOf(sourceCode(category, sub)) === at);
}

export function historySubcategoryIndex(category: CategoryDetail, categoryNav: CategoryNav): number {
  const [first] = historySubcategories(category, categoryNav);
  return first ? category.subcategories.indexOf(first) : -1;
}

export function workflowGroups(category: CategoryDetail, categoryNav: CategoryNav) {
  const { subcategories } = category;
  const attachmentSubs = subcategories.filter(
    (sub) => sourceConfig(category, sub, categoryNav)?.render_mode === ATTACHMENTS,
  );
  const history = historySubcategories(category, categoryNav);
  return {
    attachmentSubs,
    historyItems: history.flatMap((sub) => sub.items),
    otherSubs: subcategories.filter((sub) => !attachmentSubs.includes(sub) && !history.includes(sub)),
  };
}

export type CategoryCard = CategorySubcategory | { history: 'titled' | 'untitled'; items: CategoryItem[] };

export function categoryCards(category: CategoryDetail, categoryNav: CategoryNav): CategoryCard[] {
  const render_mode = categoryMode(category, categoryNav);
  if (render_mode === WORKFLOW) {
    const { attachmentSubs, historyItems: items, otherSubs } = workflowGroups(category, categoryNav);
    return [...attachmentSubs, ...(items.length > 0 ? [{ history: 'titled' as const, items }] : []), ...otherSubs];
  }
  const historyAt = historySubcategoryIndex({ ...category, render_mode }, categoryNav);
  return category.subcategories.map((sub, at) => (at === historyAt ? { history: 'untitled', items: sub.items } : sub));
}

export function groupDiseaseHistory(items: readonly CategoryItem[]) {
  const groups = { positive: [] as string[], negative: [] as string[], remaining: [] as CategoryItem[] };
  for (const item of items) {
    // Where "no" is the finding, as with a baby that was growing well, the question is not about a diagnosis.
    const answer = !item.flip && isText(item.value) && item.value.trim().toLowerCase();
    if (answer === 'yes') groups.positive.push(item.label);
    else if (answer === 'no') groups.negative.push(item.label);
    else groups.remaining.push(item);
  }
  return groups;
}
