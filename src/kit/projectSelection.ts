// A selection of projects is a list of their ids. The empty one means all projects.
import { t } from '../language/i18n';

export interface ProjectChoice {
  id: string;
  name: string;
}

/** The selection after a tap on one project of a multiple-choice list, in the order of `all`. */
export function toggleProject(selected: readonly string[], id: string, all: readonly string[]): string[] {
  const next = all.filter((other) => selected.includes(other) !== (other === id));
  return next.length === all.length ? [] : next;
}

export function projectSummary(projects: readonly ProjectChoice[], ids: readonly string[]): string {
  const [first] = ids;
  if (first === undefined) return t('filterAllProjects');
  if (ids.length > 1) return t('projectSelectCount', { count: ids.length });
  return projects.find(({ id }) => id === first)?.name ?? first;
}
