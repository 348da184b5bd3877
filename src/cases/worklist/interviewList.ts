import type { SubmittedDraftSummary } from '../../model/revision';
import type { listDraftsNamed } from '../../store/drafts/draftLists';

export const INTERVIEW_FILTERS = ['all', 'drafts', 'todo', 'sent', 'revisions'] as const;
export type InterviewFilter = (typeof INTERVIEW_FILTERS)[number];
type InterviewKind = Exclude<InterviewFilter, 'all'>;
export type InterviewCounts = Record<InterviewFilter, number>;

/** An interview on the phone with the name of the deceased. */
export type NamedDraft = Awaited<ReturnType<typeof listDraftsNamed>>[number];

/** What the main button of a card does. */
export type InterviewAction = { label: string } & (
  | { type: 'resume' | 'reopen'; draft: NamedDraft }
  | { type: 'case'; deathId: string; projectId: string }
  | { type: 'registration'; clientDeathId: string }
  | { type: 'revise'; source: SubmittedDraftSummary }
);

export interface InterviewLine {
  text: string;
  tone?: 'error' | undefined;
}

/** One interview, death or revision of the list, with its texts in the UI language in which it was built. */
export interface InterviewItem {
  key: string;
  kind: InterviewKind;
  title: string;
  caseId?: string | undefined;
  ageYears?: number | null | undefined;
  sex?: string | null | undefined;
  dateOfDeath?: string | null | undefined;
  unit?: string | null | undefined;
  badge: { label: string; tone: 'accent' | 'warning' | 'neutral' };
  action?: InterviewAction | undefined;
  timeText?: string | undefined;
  lines: InterviewLine[];
  /** The interview whose sending is held back and may be tried again. */
  retryDemo?: NamedDraft | undefined;
  retryLabel?: string | undefined;
  /** The interview that may be deleted: the server cannot know of it, no longer asks for it or didn't take it. */
  deletable?: NamedDraft | undefined;
  /** The phone's id of a refusal that the server did not take: nothing about it can be edited. */
  discardable?: string | undefined;
  /** What a search looks in. */
  search: (string | null | undefined)[];
  updatedAt?: string | null | undefined;
}

export const normaliseSearch = (text: string | null | undefined): string =>
  (text ?? '').normalize('NFC').toLocaleLowerCase().replace(/\s+/g, ' ').trim();

const searchWords = (query: string) => normaliseSearch(query).split(' ').filter(Boolean);
/** A line break between the fields, so that no word is found across two of them. */
const searchText = (fields: readonly (string | null | undefined)[]) => fields.map(normaliseSearch).join('\n');

/** Every word of the query stands in one of the fields. */
export function matchesSearch(fields: readonly (string | null | undefined)[], query: string): boolean {
  const text = searchText(fields);
  return searchWords(query).every((word) => text.includes(word));
}

/** Kept, because a search runs through the whole list with every letter that is typed. */
const searchTexts = new WeakMap<InterviewItem, string>();

function searchTextOf(item: InterviewItem): string {
  const text = searchTexts.get(item) ?? searchText(item.search);
  searchTexts.set(item, text);
  return text;
}

export function filterInterviews(
  items: readonly InterviewItem[],
  filter: InterviewFilter,
  query: string,
): InterviewItem[] {
  const words = searchWords(query);
  return items.filter(
    (item) =>
      (filter === 'all' || item.kind === filter) &&
      (words.length === 0 || words.every((word) => searchTextOf(item).includes(word))),
  );
}

export function interviewCounts(items: readonly InterviewItem[]): InterviewCounts {
  const counts: InterviewCounts = { all: items.length, drafts: 0, todo: 0, sent: 0, revisions: 0 };
  for (const { kind } of items) counts[kind] += 1;
  return counts;
}

/** From a route's parameter, which may be repeated. */
export function parseInterviewFilter(value: string | readonly string[] | undefined): InterviewFilter {
  const wanted = typeof value === 'string' ? value : value?.[0];
  return INTERVIEW_FILTERS.find((filter) => filter === wanted) ?? 'all';
}
