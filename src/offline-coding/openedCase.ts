// Reads everything that the workspace shows of a local case, and gives it the form of a server's workspace record.
import { displayPackIndex } from '../coding/case-view/builtInDisplayPack';
import { certificateSeedFromInterview } from '../coding/case-view/certificateSeed';
import { localCaseHeader, localCaseView } from '../coding/case-view/localCaseView';
import { serverKeptAnswers } from '../coding/case-view/relevance';
import type { DorisWorkspaceState, WorkspaceRecord } from '../coding/contracts/workspace';
import { draftSmartVaOptions } from '../engines/smartva/eligibility';
import type { LocalSmartVaResult } from '../engines/smartva/resultStore';
import type { JsonRecord } from '../lib/check';
import { isFilledText, isRecord, isText } from '../lib/guards';
import { quietly } from '../lib/quietly';
import type { DraftEnvelope } from '../model/draft';
import { correctedNow } from '../server/phoneClock';
import { getMeta } from '../store/db/meta';
import { getOfflineCoding, getOfflineCodingCase, type OfflineCodingRecord } from '../store/drafts/offlineCodingRows';
import { draftAnswersSha256 } from '../sync/upload/submission';
import { assertAllowed, caseMissing, type LocalCase } from './caseAccess';
import { recordOpening, storedTimeline } from './caseTimeline';
import { codDraftKey, storedCodDraft } from './codDraft';

export type OpenedOfflineCase = Awaited<ReturnType<typeof readOfflineCase>>;

/** The caller holds the draft's editing lease. */
export async function readOfflineCase(local: LocalCase, projectId: string) {
  const { db, draftId } = local;
  const row = await getOfflineCodingCase(db, draftId);
  if (!row) throw caseMissing();
  const coding = await getOfflineCoding(db, draftId);
  await assertAllowed(local);
  await recordOpening(local, coding);

  const draft: DraftEnvelope = { ...JSON.parse(row.envelope), codingTimelineV1: await storedTimeline(local) };
  const answersHash = await draftAnswersSha256(db, draftId);
  const answers = serverKeptAnswers(draft, correctedNow());
  return {
    row,
    draft,
    coding,
    projectId,
    answersHash,
    /** Those that the server would keep: without answers to questions that became irrelevant. */
    answers,
    view: localCaseView(await displayPackIndex(), answers),
    smartvaOptions: await draftSmartVaOptions(db, draftId),
    codDraft: storedCodDraft(await getMeta(db, codDraftKey(draftId)), answersHash),
  };
}

/** Null when there is no record or it can't be read. */
export function savedCoding(record: OfflineCodingRecord | null) {
  if (!record) return null;
  const texts = [record.certificate, record.result, record.codedit_result, record.provenance];
  const parsed = quietly(() => texts.map((text) => (text ? JSON.parse(text) : null)));
  const [certificate, doris, codedit, provenance] = parsed ?? [];
  if (!isRecord(certificate)) return null;
  return {
    certificate: certificate as JsonRecord,
    processing: doris && codedit ? { doris, codedit } : null,
    remark: isRecord(provenance) && isText(provenance.remark) ? provenance.remark : null,
  };
}

function dorisState({ draft, coding }: OpenedOfflineCase): DorisWorkspaceState {
  const seed = certificateSeedFromInterview(draft.data ?? {});
  const saved = savedCoding(coding);
  return {
    initial_certificate: saved?.certificate ?? seed.certificate,
    reset_certificate: seed.certificate,
    prefill_provenance: seed.provenance,
    saved_processing: saved?.processing ?? null,
    ...(saved?.remark && { saved_remark: saved.remark }),
  };
}

/** What DORIS computed; the coder may have chosen another cause. */
function computedCode(coding: OfflineCodingRecord): string | undefined {
  const code: unknown = savedCoding(coding)?.processing?.doris.result?.code;
  return isFilledText(code) ? code : undefined;
}

/** `smartva` is the case's result, if it has a current one. */
export function buildLocalWorkspace(
  opened: OpenedOfflineCase,
  smartva: LocalSmartVaResult | undefined,
  viewing: boolean,
): WorkspaceRecord {
  const { row, coding, view, answers } = opened;
  const final = coding && {
    conclusive_cod: coding.ucod_code,
    doris_code: computedCode(coding) ?? coding.ucod_code,
    doris_status: coding.status,
    created_at: coding.updated_at,
  };
  return {
    case: {
      va_sid: row.client_draft_id,
      instance_name: row.client_draft_id,
      form_type_code: 'WHO_2022_VA',
      ...localCaseHeader(view, answers),
      project_mode: 'unmasked_doris',
      icd_classification: 'icd11',
      workflow_state: 'coding',
      narrative_qa_enabled: false,
      social_autopsy_enabled: false,
    },
    categories: view.categories,
    default_category: view.defaultCategory,
    step: viewing ? 'view' : 'initial',
    blocked_by: [],
    assessments: { initial: null, initial_prefill: null, not_codeable: null, final: viewing ? final : null },
    smartva: JSON.parse(smartva?.result_json ?? 'null'),
    smartva_status: smartva ? 'done' : 'not_requested',
    smartva_can_run: false,
    other_conditions_options: null,
    doris: viewing ? null : dorisState(opened),
    narrative_qa: null,
    social_autopsy: null,
  };
}
