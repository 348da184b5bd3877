// What the worklist knows of its account, and what follows from it.
import type { CaseAction, CaseDetail, RegistrationRecord } from '../../model/cases';
import type { ReferenceEntry, ReferencePack } from '../../model/referenceData';
import type { RevisionRow, SubmittedDraftSummary } from '../../model/revision';
import type { StoreHandle } from '../../model/storeHandle';
import { isCaseGone, isSentCopy } from '../../store/drafts/draftLists';
import type { SendErrorNote } from '../../store/sendErrors';
import type { ServerKeptUpload } from '../../sync/nativeNotificationSync';
import type { ClosedGate } from '../../sync/reference/collectionGate';
import type { InterviewTarget } from '../../sync/reference/interviewTargets';
import { registersDeaths, startsDirectly, targetsFrom } from '../../sync/reference/interviewTargets';
import type { listPausedProjects } from '../../sync/reference/pausedProjects';
import type { CodingNotice } from '../../sync/upload/codingReceipt';
import type { HistoryNotice } from '../../sync/upload/historyNotices';
import type { Place } from '../fields/sitePicker';
import type { HomeSummary } from './HomeView';
import type { InterviewCounts, InterviewItem, NamedDraft } from './interviewList';
import type { InterviewSources, OnlineCase } from './interviewListItems';

export type PausedProject = Awaited<ReturnType<typeof listPausedProjects>>[number];

/** What stands in the account's store. */
interface LocalLists {
  drafts: NamedDraft[];
  /** Why the server refused an item, by its id. */
  refusals: ReadonlyMap<string, SendErrorNote>;
  revisions: RevisionRow[];
  cases: CaseDetail[];
  registrations: RegistrationRecord[];
  actions: CaseAction[];
  pausedProjects: PausedProject[];
}

/** What a screen that is opened again starts with. */
export interface WorklistSnapshot extends LocalLists {
  submittedRevisions: SubmittedDraftSummary[];
  onlineCases: OnlineCase[];
  referenceData: ReferencePack | undefined;
  selectedProjectId: string | undefined;
}

/** What the last sending came to, as far as the user has to know. */
interface SendNotices {
  /** Ids of interviews that the server keeps as history, because another one of the case is being coded. */
  superseded: string[];
  serverKept: ServerKeptUpload[];
  canCodeNow: string[];
}

export interface WorklistState extends Omit<WorklistSnapshot, 'onlineCases'>, SendNotices {
  db: StoreHandle | undefined;
  /** The lists have been read at least once. */
  loaded: boolean;
  /** Nothing of the project is on the phone yet. */
  firstDownload: boolean;
  /** A sending or a refresh is running. */
  busy: boolean;
  refreshing: boolean;
  /** Why the submitted interviews could not be fetched. */
  loadFailed: string | undefined;
  /** An interview was edited on another phone too, and the newer version was kept. */
  draftConflict: boolean;
  codingNotices: CodingNotice[];
  sheet: 'project' | 'site' | undefined;
  /** Interviews for which the user is being asked whether they mean it. */
  pendingDeletion: NamedDraft | undefined;
  pendingReopen: NamedDraft | undefined;
  pendingSending: NamedDraft | undefined;
  /** Why no interview can start, or no death be registered, anywhere. */
  startVerdict: ClosedGate | undefined;
  registerVerdict: ClosedGate | undefined;
  trainingProject: string | undefined;
  recentTarget: Place | undefined;
}

export const NO_LISTS = {
  drafts: [],
  revisions: [],
  cases: [],
  registrations: [],
  actions: [],
  pausedProjects: [],
} satisfies Partial<LocalLists>;

export const NO_NOTICES: SendNotices = { superseded: [], serverKept: [], canCodeNow: [] };

/** All that a lock, another account or the end of a session takes away. */
export const NOTHING_LOADED = {
  ...NO_LISTS,
  ...NO_NOTICES,
  db: undefined,
  loaded: false,
  submittedRevisions: [],
  referenceData: undefined,
  selectedProjectId: undefined,
  loadFailed: undefined,
  draftConflict: false,
  codingNotices: [],
  firstDownload: false,
  sheet: undefined,
} satisfies Partial<WorklistState>;

export const startState = (db: StoreHandle | undefined, snapshot: WorklistSnapshot | undefined): WorklistState => ({
  ...NOTHING_LOADED,
  db,
  refusals: new Map(),
  busy: false,
  refreshing: false,
  pendingDeletion: undefined,
  pendingReopen: undefined,
  pendingSending: undefined,
  startVerdict: undefined,
  registerVerdict: undefined,
  trainingProject: undefined,
  recentTarget: undefined,
  ...(snapshot && { ...snapshot, loaded: true }),
});

export const withoutDoubles = (known: readonly string[], more: readonly string[] = []) => [
  ...new Set([...known, ...more]),
];

/** An upload that was locked once stays so. */
export function withServerKept(known: readonly ServerKeptUpload[], upload: ServerKeptUpload): ServerKeptUpload[] {
  const before = known.find(({ uniqueId }) => uniqueId === upload.uniqueId);
  if (!before) return [...known, upload];
  const merged = { ...upload, locked: upload.locked || before.locked };
  return known.map((entry) => (entry === before ? merged : entry));
}

/** Adds what the phone has sent by itself since the interviewer was last told. */
export const withHistory = (
  { superseded, serverKept, draftConflict }: Pick<WorklistState, 'superseded' | 'serverKept' | 'draftConflict'>,
  history: readonly HistoryNotice[],
): Pick<WorklistState, 'superseded' | 'serverKept' | 'draftConflict'> => ({
  draftConflict: draftConflict || history.some(({ replaced }) => replaced),
  superseded: withoutDoubles(
    superseded,
    history.flatMap((notice) => (notice.superseded ? [notice.uniqueId] : [])),
  ),
  serverKept: history
    .filter((notice) => !notice.superseded && !notice.replaced)
    .map(({ uniqueId, locked }) => ({ uniqueId, locked }))
    .reduce(withServerKept, serverKept),
});

export const snapshotOf = (state: WorklistState, onlineCases: OnlineCase[]): WorklistSnapshot => {
  const { drafts, refusals, revisions, cases, registrations, actions, pausedProjects } = state;
  const { submittedRevisions, referenceData, selectedProjectId } = state;
  return {
    ...{ drafts, refusals, revisions, cases, registrations, actions, pausedProjects },
    ...{ submittedRevisions, onlineCases, referenceData, selectedProjectId },
  };
};

export const projectIdsOf = (pack: ReferencePack | undefined): string[] =>
  pack?.projects.map(({ project }) => project.project_id) ?? [];

/** The wishes come in the order in which they count. */
export const preferredProject = (
  projectIds: readonly string[],
  ...wishes: readonly (string | null | undefined)[]
): string | undefined => wishes.find((id) => id && projectIds.includes(id)) ?? projectIds[0];

/** What the list is built from: the work of the chosen project, as far as the account still has access to it. */
export function interviewSources(state: WorklistState, onlineCases: readonly OnlineCase[]): InterviewSources {
  const { selectedProjectId: selected, drafts, registrations, cases, submittedRevisions, revisions, refusals } = state;
  const projects = new Set(projectIdsOf(state.referenceData));
  const isShown = ({ project_id: id }: { project_id: string | null }) =>
    id !== null && projects.has(id) && (!selected || id === selected);
  return {
    // One that was sent is listed as the server has it.
    drafts: drafts.filter((draft) => isShown(draft) && !isSentCopy(draft)),
    registrations: registrations.filter(isShown),
    cases: cases.filter(isShown),
    submitted: submittedRevisions.filter(isShown),
    revisions: revisions.filter(isShown),
    onlineCases: selected ? onlineCases : [],
    refusals,
  };
}

/** The server has an interview, but a copy stays here because its coding did not go along. */
export const hasCopyForCoding = ({ drafts }: Pick<WorklistState, 'drafts'>): boolean => drafts.some(isSentCopy);

export const homeSummary = (items: readonly InterviewItem[], counts: InterviewCounts): HomeSummary => ({
  // Nobody should visit a family for an interview that the server no longer asks for.
  inProgress: items.filter(({ action }) => action?.type === 'resume' && !isCaseGone(action.draft)),
  needVisit: counts.todo,
  drafts: counts.drafts,
  hasHeld: items.some(({ kind, lines }) => kind === 'drafts' && lines.some(({ tone }) => tone === 'error')),
});

export interface ProjectPlaces {
  entry: ReferenceEntry | undefined;
  start: InterviewTarget[];
  register: InterviewTarget[];
}

/** Where in the chosen project interviews may start and deaths be registered. */
export function placesOf(pack: ReferencePack | undefined, projectId: string | undefined): ProjectPlaces {
  const entry = pack?.projects.find(({ project }) => project.project_id === projectId);
  const targets = targetsFrom(entry?.project, entry?.units);
  return {
    entry,
    start: targets.filter(({ siteId }) => startsDirectly(entry?.project, siteId)),
    register: targets.filter(({ siteId }) => registersDeaths(entry?.project, siteId)),
  };
}
