/** What the simple cause-of-death form starts from and what it sends. */
import type { CodAssessment, WorkspaceMode, WorkspaceRecord } from '../../coding/contracts/workspace';
import { isText } from '../../lib/guards';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';

/** Which search result the coder picked; the server uses it to judge its search. */
export interface SearchChoice {
  searchId: string;
  code: string;
  /** The row's position in the whole reply, from 0. */
  rank: number;
}

export interface SimpleCodForm {
  immediate: string;
  antecedent: string;
  conclusive: string;
  otherConditions: string[];
  /** What stands in the search for another one. */
  conditionSearch: string;
  remark: string;
  choice: SearchChoice | undefined;
}

export type FormKind = 'step1' | 'maskedFinal' | 'unmaskedFinal';

export function formKind({ step, case: { project_mode } }: WorkspaceRecord): FormKind | undefined {
  if (step === 'initial') return 'step1';
  if (step === 'final') return project_mode.startsWith('masked_') ? 'maskedFinal' : 'unmaskedFinal';
  return undefined;
}

export function shownAssessment({ step, assessments }: WorkspaceRecord, mode: WorkspaceMode) {
  if (mode === 'reviewing') return step === 'initial' ? assessments.reviewer_initial : assessments.reviewer_final;
  return step === 'initial' ? (assessments.initial_prefill ?? assessments.initial) : assessments.final;
}

export const conditionList = (stored: CodAssessment['other_conditions']): string[] =>
  isText(stored)
    ? stored
        .split('|')
        .map((condition) => condition.trim())
        .filter(Boolean)
    : (stored ?? []);

export const joinedConditions = (conditions: readonly string[]): string => conditions.join(' | ');

export const formOf = (assessment: CodAssessment | null | undefined): SimpleCodForm => ({
  immediate: assessment?.immediate_cod ?? '',
  antecedent: assessment?.antecedent_cod ?? '',
  conclusive: assessment?.conclusive_cod ?? '',
  otherConditions: conditionList(assessment?.other_conditions),
  conditionSearch: '',
  remark: assessment?.remark ?? '',
  choice: undefined,
});

export const canSave = ({ immediate, antecedent, conclusive }: SimpleCodForm, kind: FormKind): boolean =>
  Boolean(kind === 'step1' ? immediate && antecedent : conclusive && (immediate || kind === 'maskedFinal'));

/** The search text stays after a choice; without one it looks like a part of the form, and would be lost. */
export function unchosenCondition({ otherConditions, conditionSearch }: SimpleCodForm): string {
  const typed = conditionSearch.trim();
  return otherConditions.some((condition) => condition.toLowerCase().includes(typed.toLowerCase())) ? '' : typed;
}

export function saveBody(form: SimpleCodForm, kind: FormKind): object {
  const { immediate, antecedent, conclusive, otherConditions, remark, choice } = form;
  if (kind === 'step1')
    return { immediate_cod: immediate, antecedent_cod: antecedent, other_conditions: otherConditions };
  return {
    conclusive_cod: conclusive,
    remark,
    ...(kind === 'unmaskedFinal' && { immediate_cod: immediate, other_conditions: joinedConditions(otherConditions) }),
    ...(choice?.code === conclusive && {
      cod_search_id: choice.searchId,
      cod_chosen_code: choice.code,
      cod_chosen_rank: choice.rank,
    }),
  };
}

export function blockedMessages(error: unknown): string {
  const messages = error instanceof ApiError && error.code === ErrorCode.FINAL_BLOCKED && error.payload?.messages;
  return Array.isArray(messages) ? messages.filter(isText).join('\n') : '';
}
