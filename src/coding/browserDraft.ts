// A coder's unsaved work on one case, in the browser tab's session storage, so that it survives a reload of the page:
// the certificate's causes, the chosen underlying cause, the remark and the private note. The phone has no such draft.
import { type Checked, createChecks } from '../lib/check';
import { quietly } from '../lib/quietly';
import { browserSessionStore } from '../platform/pageStorage';
import { forgetEntriesOfOthers } from '../store/drafts/caseEntries';
import type { WorkspaceIdentity, WorkspaceMode, WorkspaceRecord } from './contracts/workspace';
import type { DorisCertificate, SelectedCause } from './icd11/certificate';

export const DORIS_DRAFT_KEY = 'tamsel:doris:draft:v1';
export const MAX_NOTE_LENGTH = 20_000;
const MAX_DRAFT_LENGTH = 200_000;

/** Whose draft it is, and for which version of which case. */
export interface DraftContext {
  fingerprint: string | null;
  payloadVersion: string | null;
  userId: string;
  vaSid: string;
  mode: WorkspaceMode;
}

/** By the path of the value that failed; the first match counts. */
const REASONS: [RegExp, string][] = [
  [/\.Conditions\[\d+]\./, 'Invalid draft condition field'],
  [/\.Conditions\[/, 'Invalid draft condition'],
  [/\.Part1\[|\.Part2/, 'Invalid draft line'],
  [/\.Part1/, 'Invalid draft certificate'],
  [/\.selectedCause/, 'Invalid selected cause'],
  [/\bcod\b|certificate/, 'Invalid COD draft'],
  [/\.pendingNote/, 'Invalid note draft'],
];

const { lenient, listOf, nullable, oneOf, optional, record, shape, string, where } = createChecks(
  (path) => new Error(REASONS.find(([place]) => place.test(path))?.[1] ?? 'Draft context changed'),
);
const text = (most: number) => where(string, (value) => value.length <= most);

const condition = shape({
  Text: (value, path) => (value === undefined ? '' : text(10_000)(value, path)),
  Code: optional(text(2000)),
  LinearizationURI: optional(text(2000)),
  Interval: optional(text(2000)),
});
const line = shape({ Conditions: where(listOf(condition), (conditions) => conditions.length <= 30) });
const lines = where(listOf(line), (all) => all.length <= 5);
const causes = shape({
  Part1: (value, path) => (value === undefined ? [] : lines(value, path)),
  Part2: optional(line),
});
const selectedCause = shape({
  code: text(2000),
  title: text(10_000),
  uri: text(2000),
  causingConditionUnknown: lenient(oneOf(true)),
});
const codDraft = shape({
  step: text(20),
  remark: text(20_000),
  certificate: causes,
  selectedCause: nullable(selectedCause),
});
const browserDraft = shape({
  schemaVersion: oneOf(1),
  context: record,
  pendingNote: optional(text(MAX_NOTE_LENGTH)),
  cod: optional(codDraft),
});

/** The unsaved cause-of-death work of one step. */
export interface CodDraft {
  step: string;
  remark: string;
  certificate: DorisCertificate;
  selectedCause: SelectedCause | null;
}

type BrowserDraft = Checked<typeof browserDraft>;

type CodWork = Omit<CodDraft, 'selectedCause'> & { selectedCause?: SelectedCause | null | undefined };

let owner: string | undefined;
let activeFingerprint: string | null | undefined;
let generation = 0;

/** Names the signed-in user of the browser front end. Without one there is no draft context, as on the phone. */
export function setBrowserDraftOwner(userId: string | undefined): void {
  owner = userId;
  // Without a user the session has only ended, and the same one may sign in again.
  if (userId !== undefined) forgetEntriesOfOthers(userId);
}

export function draftContext(workspace: WorkspaceRecord, { vaSid, mode }: WorkspaceIdentity): DraftContext | undefined {
  if (owner === undefined) return undefined;
  const { doris_draft_context = null, payload_version_id = null } = workspace.case;
  return { fingerprint: doris_draft_context, payloadVersion: payload_version_id, userId: owner, vaSid, mode };
}

/** From now on only editors of this version of the case may write. */
export function activateBrowserDraft(context: DraftContext | undefined): void {
  activeFingerprint = context?.fingerprint;
}

/** Rises whenever the draft is cleared, which a read may do too: read first, then use this in a key. */
export const browserDraftGeneration = (): number => generation;

export function clearBrowserDraft(): void {
  generation += 1;
  quietly(() => browserSessionStore()?.removeItem(DORIS_DRAFT_KEY));
}

export function clearCaseBrowserDraft(context: DraftContext | undefined): void {
  if (context && context.fingerprint === activeFingerprint) clearBrowserDraft();
}

/** The causes of a certificate without its other sections; throws when they break the draft's limits. */
export const codCertificate = (certificate: object): DorisCertificate => causes(certificate, 'certificate');

function parseDraft(stored: string, context: DraftContext): BrowserDraft {
  if (stored.length > MAX_DRAFT_LENGTH) throw new Error('Draft too large');
  const isOwn = (draft: BrowserDraft) =>
    Object.entries(context).every(([name, value]) => draft.context[name] === value);
  return where(browserDraft, isOwn)(JSON.parse(stored), 'draft');
}

/** A draft of another owner, or a damaged one, is removed as a whole. */
function readDraft(context: DraftContext | undefined): BrowserDraft | undefined {
  const stored = context && quietly(() => browserSessionStore()?.getItem(DORIS_DRAFT_KEY));
  if (!context || !stored) return undefined;
  const draft = quietly(() => parseDraft(stored, context));
  if (!draft) clearBrowserDraft();
  return draft;
}

function changeDraft(
  context: DraftContext,
  change: { cod: CodDraft | undefined } | { pendingNote: string | undefined },
) {
  // Checked before reading: the read of an outdated editor would discard the current one's draft.
  if (context.fingerprint !== activeFingerprint || context.userId !== owner) return;
  const json = JSON.stringify({ schemaVersion: 1, ...readDraft(context), context, ...change });
  if (json.length <= MAX_DRAFT_LENGTH) quietly(() => browserSessionStore()?.setItem(DORIS_DRAFT_KEY, json));
}

export function readCodDraft(context: DraftContext | undefined, step: string): CodDraft | undefined {
  const cod = readDraft(context)?.cod;
  return cod?.step === step ? cod : undefined;
}

/** Work that breaks a limit is not stored; the draft keeps what it had. */
export function saveCodDraft(context: DraftContext | undefined, work: CodWork): void {
  const cod = context && quietly(() => codDraft({ ...work, selectedCause: work.selectedCause ?? null }, 'cod'));
  if (context && cod) changeDraft(context, { cod });
}

/** Keeps the pending note. */
export function clearCodDraft(context: DraftContext | undefined): void {
  if (context && readDraft(context)) changeDraft(context, { cod: undefined });
}

export const readPendingNote = (context: DraftContext | undefined): string | undefined =>
  readDraft(context)?.pendingNote;

export function savePendingNote(context: DraftContext | undefined, pendingNote: string | undefined): void {
  if (context && (pendingNote?.length ?? 0) <= MAX_NOTE_LENGTH) changeDraft(context, { pendingNote });
}
