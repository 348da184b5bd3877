// The cause of death that was coded on the phone, as it travels with its interview.
import { isRecord, isSha256, type JsonObject } from '../../lib/guards';
import type { StoreHandle } from '../../model/storeHandle';
import { isOrvoPhone } from '../../server/variant';
import { getMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { type NarrativeQaAnswers, offlineQualityFields } from '../../store/drafts/narrativeQuality';
import { getOfflineCoding, type OfflineCodingRecord } from '../../store/drafts/offlineCodingRows';
import { CODING_NOT_SENT, codingNotices, recordCodingOutcome } from './codingReceipt';
import type { UploadRun } from './uploadRun';

export interface OfflineCodingBody {
  /** The answers that were coded; older than the sent ones when the coding is stale. */
  coded_answers_sha256: string;
  device_uuid: string;
  process_token: string;
  conclusive_cod: string;
  remark: string | null;
  certificate: JsonObject | null;
  result: JsonObject | null;
  codedit_result: JsonObject | null;
  certificate_digest: string | null;
  result_digest: string | null;
  provenance: JsonObject;
  pack_versions: Record<string, string>;
  narrative_qa?: NarrativeQaAnswers | null;
}

const PROCESS_TOKEN = /^local-[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

/** Holds the hash of the answers with which the interview was sent while its coding was not. */
export const codingLeftKey = (draftId: string): string => META.codingLeft + draftId;
/** Holds the time of the coding that the server refused. */
export const codingRefusedKey = (draftId: string): string => META.codingRefused + draftId;

/** Made for other answers than these. */
export const isCodingStale = (coding: Pick<OfflineCodingRecord, 'answers_sha256'>, answersSha256: string): boolean =>
  coding.answers_sha256?.toLowerCase() !== answersSha256.toLowerCase();

const lowerCaseHash = (value: string | null | undefined): string | null =>
  isSha256(value) ? value.toLowerCase() : null;

function storedObject(text: string | null): JsonObject | null {
  const value: unknown = text ? JSON.parse(text) : null;
  return isRecord(value) ? value : null;
}

function packVersionsOf(packVersions: unknown, allowability: unknown): Record<string, string> {
  const rules = isRecord(allowability) ? allowability.rules : undefined;
  const versions = Object.entries({
    ...(isRecord(packVersions) && packVersions),
    ...(typeof rules === 'string' && { allowability: rules }),
  });
  return Object.fromEntries(versions.filter((entry): entry is [string, string] => typeof entry[1] === 'string'));
}

/** Null when the coding is unfinished, was made on another phone, or for other answers. Unreadable JSON throws. */
export function offlineCodingBody(
  coding: OfflineCodingRecord,
  answersSha256: string,
  deviceUuid: string,
  allowStale = false,
): OfflineCodingBody | null {
  if (!coding.ucod_code || !coding.provenance) return null;
  const codedHash = isCodingStale(coding, answersSha256)
    ? allowStale && lowerCaseHash(coding.answers_sha256)
    : answersSha256;
  if (!codedHash || coding.device_uuid !== deviceUuid || !PROCESS_TOKEN.test(coding.process_token)) return null;
  const stored: unknown = JSON.parse(coding.provenance);
  const { packVersions, remark, ...provenance } = isRecord(stored) ? stored : {};
  if (!provenance.allowability) return null;
  return {
    coded_answers_sha256: codedHash,
    device_uuid: deviceUuid,
    process_token: coding.process_token,
    conclusive_cod: coding.ucod_code,
    remark: typeof remark === 'string' && remark !== '' ? remark : null,
    certificate: storedObject(coding.certificate),
    result: storedObject(coding.result),
    codedit_result: storedObject(coding.codedit_result),
    certificate_digest: lowerCaseHash(coding.certificate_digest),
    result_digest: lowerCaseHash(coding.result_digest),
    provenance,
    pack_versions: packVersionsOf(packVersions, provenance.allowability),
  };
}

/** What is sent of an interview's coding, and what is known of the stored one. */
export interface ChosenCoding {
  /** The stored coding as it was when the interview was read; null when there was none. */
  stamp: { updated_at: string } | null;
  body: OfflineCodingBody | null;
  stale: boolean;
  /** The server has these very answers already, and there is no better coding for them than then. */
  leftBehind: boolean;
}

async function bodyToSend(
  run: UploadRun,
  draftId: string,
  projectId: string,
  coding: OfflineCodingRecord,
  answersHash: string,
): Promise<OfflineCodingBody | null> {
  const { db, options } = run;
  const deviceUuid = options.standalone ? options.standalone.clientDeviceUuid : await run.deviceUuid();
  const body = deviceUuid ? offlineCodingBody(coding, answersHash, deviceUuid, true) : null;
  if (options.standalone) return body;
  // Restored from another phone's backup: it never goes from this one, and must not pass for a coding that still will.
  if (deviceUuid ? coding.device_uuid !== deviceUuid : !isOrvoPhone()) {
    await setMeta(db, codingRefusedKey(draftId), coding.updated_at);
  }
  if (!body) return null;
  if ((await getMeta(db, codingRefusedKey(draftId))) === coding.updated_at) return null;
  const required = (await run.codingQuality())?.[projectId]?.narrative_qa === true;
  return { ...body, ...(await offlineQualityFields(db, draftId, body.coded_answers_sha256, required)) };
}

export async function chooseCoding(
  run: UploadRun,
  draftId: string,
  projectId: string,
  answersHash: string,
): Promise<ChosenCoding> {
  const coding = await getOfflineCoding(run.db, draftId);
  // A coding that cannot be read must not keep the interview from being sent.
  const body = coding && (await bodyToSend(run, draftId, projectId, coding, answersHash).catch(() => null));
  const stale = body !== null && body.coded_answers_sha256 !== answersHash;
  const isLeft = staysForCoding(run, body, stale) && (await wasSentWith(run, draftId, answersHash));
  return { stamp: coding && { updated_at: coding.updated_at }, body, stale, leftBehind: isLeft };
}

/** The server has acknowledged these answers, and the interview stayed for its coding. */
export const wasSentWith = async ({ db }: UploadRun, draftId: string, answersHash: string): Promise<boolean> =>
  (await getMeta(db, codingLeftKey(draftId))) === answersHash;

/** A certificate that is being written, a private note or grades. */
export async function hasBegunCoding(db: StoreHandle, draftId: string): Promise<boolean> {
  const kinds = [META.codingDraft, META.codingNote, META.codingQuality];
  return (await Promise.all(kinds.map((prefix) => getMeta(db, prefix + draftId)))).some(Boolean);
}

/** Says that coding work did not go with its interview, unless a notice about that interview stands already. */
export async function noteCodingNotSent({ db, options }: UploadRun, draftId: string): Promise<void> {
  if (options.standalone || (await codingNotices(db)).some((notice) => notice.draftId === draftId)) return;
  await recordCodingOutcome(db, { draftId, status: 'refused', code: CODING_NOT_SENT, codingSha256: '' });
}

/** Whether the interview stays on the phone after it was sent like this, for the sake of its coding. */
export const staysForCoding = ({ options }: UploadRun, body: OfflineCodingBody | null, stale: boolean): boolean =>
  stale || (!options.standalone && body === null);
