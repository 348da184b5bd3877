/** The DORIS editor's state, what it starts from, and the rules that a certificate must meet to be processed. */

import type { CodDraft } from '../../coding/browserDraft';
import type { DorisProcessReply } from '../../coding/contracts/doris';
import type { DorisWorkspaceState, WorkspaceMode, WorkspaceRecord } from '../../coding/contracts/workspace';
import {
  conditionsOf,
  type DorisCertificate,
  linesOf,
  type SelectedCause,
  sectionOf,
} from '../../coding/icd11/certificate';
import { applyVisibility, deriveEstimatedAge, derivesAtLoad } from '../../coding/icd11/certificateRules';
import { isText } from '../../lib/guards';
import { emptyLine, type LinePlace, removeLine } from '../certificate-form/certificateEdits';

/** The part of the state that outlives the editor, as its in-memory draft. */
export interface EditorWork {
  certificate: DorisCertificate;
  /** Keeps the administrative fields on screen after the last of them is cleared. */
  adminSeen: boolean;
  remark: string;
  /** Incremented by every change of the certificate. */
  revision: number;
  processing: DorisProcessReply | null;
  selectedCause: SelectedCause | null;
  notice: string;
  /** The server replaced the processing during a save. */
  reconfirm: boolean;
  /** A reload of the page has kept nothing else of the certificate. */
  causesOnly: boolean;
}

export interface AgeQuestion {
  code: string;
  group: string;
  note: string;
}

export interface EditorState extends EditorWork {
  /** Unlike a processing, a save or a report locks the certificate: its reply must not go stale. */
  busy: 'process' | 'save' | 'report' | null;
  /** A quick choice is being confirmed. */
  choosing: boolean;
  /** The work was done before the editor left the screen, and is not saved. */
  restored: boolean;
  /** The server has taken this very work. */
  saved: boolean;
  error: string;
  /** The error is that of the not-codeable report, and is shown beside it. */
  reportFailed: boolean;
  /** Nothing is shown: the app is in the background, or the case is lost. */
  cleared: boolean;
  /** What the open picker chooses a code for. */
  search: { target: LinePlace | 'final'; query: string } | null;
  ageQuestion: AgeQuestion | null;
  /** Incremented by a reset, which also empties half-typed fields. */
  resets: number;
}

export const IDLE = {
  busy: null,
  choosing: false,
  restored: false,
  saved: false,
  error: '',
  reportFailed: false,
  cleared: false,
  search: null,
  ageQuestion: null,
} as const;

const LINES_AT_FIRST = 3;

export const isLocked = ({ busy }: EditorState): boolean => busy === 'save' || busy === 'report';

export const isMaskedFinal = (workspace: WorkspaceRecord): boolean =>
  workspace.case.project_mode === 'masked_doris' && workspace.step === 'final';

export const savedFinal = ({ assessments }: WorkspaceRecord, mode: WorkspaceMode) =>
  mode === 'reviewing' ? assessments.reviewer_final : assessments.final;

export const savedRemark = (workspace: WorkspaceRecord, mode: WorkspaceMode): string =>
  savedFinal(workspace, mode)?.remark ?? workspace.doris?.saved_remark ?? '';

export const hasAdministrativeData = (certificate: DorisCertificate): boolean =>
  Object.keys(sectionOf(certificate, 'AdministrativeData')).length > 0;

export function initialCertificate(doris: DorisWorkspaceState | null): DorisCertificate {
  let certificate = (doris?.initial_certificate ?? {}) as DorisCertificate;
  if (derivesAtLoad(doris?.prefill_provenance, doris?.saved_processing))
    certificate = deriveEstimatedAge(certificate).certificate;
  const Part1 = linesOf(certificate);
  while (Part1.length < LINES_AT_FIRST) Part1.push(emptyLine());
  return { ...applyVisibility(certificate), ICDVersion: 'ICD11', Part1 };
}

/** The interview's data again; the demo's example keeps its causes. */
export function resetCertificate(doris: DorisWorkspaceState | null, keepCauses: boolean): DorisCertificate {
  const prefilled = doris?.reset_certificate ?? doris?.initial_certificate ?? {};
  const { Part1: _, Part2: __, ...withoutCauses } = prefilled;
  return initialCertificate({
    initial_certificate: keepCauses ? prefilled : withoutCauses,
    prefill_provenance: doris?.reset_prefill_provenance ?? doris?.prefill_provenance ?? null,
  });
}

/** A browser's draft holds the causes only (`causesOnly`); a host's holds the whole certificate. */
export function initialWork(
  workspace: WorkspaceRecord,
  mode: WorkspaceMode,
  draft: CodDraft | undefined,
  causesOnly: boolean,
): EditorWork {
  let certificate = isMaskedFinal(workspace) ? {} : initialCertificate(workspace.doris);
  if (draft)
    certificate = { ...(causesOnly && removeLine(certificate, 'part2')), ...(draft.certificate as DorisCertificate) };
  return {
    certificate,
    adminSeen: hasAdministrativeData(certificate),
    remark: draft?.remark ?? savedRemark(workspace, mode),
    // What a draft brings back is a change: it isn't saved yet.
    revision: draft ? 1 : 0,
    processing: null,
    selectedCause: draft?.selectedCause ?? null,
    notice: draft ? 'Unsaved COD restored. Process the certificate again before saving.' : '',
    reconfirm: false,
    causesOnly: causesOnly && draft !== undefined,
  };
}

/** What keeps the certificate from being processed; empty when nothing does. */
export function processingObstacle(certificate: DorisCertificate): string {
  const lines = (Array.isArray(certificate.Part1) ? certificate.Part1 : []).map(conditionsOf);
  const blank = lines.findIndex(({ length }) => length === 0);
  if (blank !== -1 && lines.slice(blank).some(({ length }) => length > 0))
    return `Fill or remove Part I line ${blank + 1} before processing; blank lines cannot separate causes.`;
  if (lines.some((conditions) => new Set(conditions.map(({ Interval }) => Interval)).size > 1))
    return 'Conditions on the same Part I line must share one interval.';
  const first = lines[0]?.[0];
  if (!first) return 'Enter at least one Part I condition.';
  return isText(first.Text) && first.Text.trim() ? '' : 'Enter the immediate cause text in the first Part I line.';
}

/** Without empty lines and without answers that don't apply. */
export function certificateToSend(certificate: DorisCertificate): DorisCertificate {
  const Part1 = linesOf(certificate).filter((line) => conditionsOf(line).length > 0);
  const prepared = { ...applyVisibility(certificate), Part1 };
  return conditionsOf(certificate.Part2).length > 0 ? prepared : removeLine(prepared, 'part2');
}
