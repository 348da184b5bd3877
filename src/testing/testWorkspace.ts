// The smallest replies of the coding workspace that keep their contracts.
import type { CategoryDetail, CategoryItem, CategorySubcategory } from '../coding/contracts/category';
import type { WorkspaceCase, WorkspaceCategory, WorkspaceRecord } from '../coding/contracts/workspace';

export const testNavEntry = (code: string, render_mode = 'table_sections'): WorkspaceCategory => ({
  code,
  label: `All about ${code}`,
  nav_label: code,
  render_mode,
});

export const testWorkspace = (
  changes: Partial<WorkspaceRecord> = {},
  facts: Partial<WorkspaceCase> = {},
): WorkspaceRecord => ({
  case: {
    va_sid: 's1',
    instance_name: 'Case 1',
    form_type_code: 'f',
    project_mode: 'unmasked_doris',
    icd_classification: 'icd11',
    workflow_state: 'coding_in_progress',
    narrative_qa_enabled: false,
    social_autopsy_enabled: false,
    ...facts,
  },
  categories: [testNavEntry('fever')],
  default_category: 'fever',
  step: 'initial',
  blocked_by: [],
  assessments: { initial: null, initial_prefill: null, final: null, not_codeable: null },
  smartva: null,
  other_conditions_options: null,
  doris: null,
  narrative_qa: null,
  social_autopsy: null,
  ...changes,
});

export const testItem = (label: string, value: CategoryItem['value']): CategoryItem => ({
  label,
  value,
  flip: false,
  info: false,
});

export const testSubcategory = (code: string, changes: Partial<CategorySubcategory> = {}): CategorySubcategory => ({
  code,
  label: code,
  render_mode: 'default',
  items: [testItem(`Question on ${code}`, 'Yes')],
  ...changes,
});

export const testCategory = (code: string, changes: Partial<CategoryDetail> = {}): CategoryDetail => ({
  code,
  label: `All about ${code}`,
  render_mode: 'table_sections',
  summary_items: [],
  subcategories: [testSubcategory(code)],
  ...changes,
});
