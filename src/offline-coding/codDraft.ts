// The certificate editor's unsaved work, kept in the encrypted store. It counts only for the answers it was made for.
import type { CodDraft } from '../coding/browserDraft';
import type { SelectedCause } from '../coding/icd11/certificate';
import { coalesceLatest } from '../lib/coalesceLatest';
import { isRecord, isText } from '../lib/guards';
import { setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import type { CodDraftStore } from '../workspace/certificate/editor';
import { assertAllowed, type LocalCase } from './caseAccess';

const MAX_STORED_LENGTH = 200_000;

export const codDraftKey = (draftId: string): string => META.codingDraft + draftId;

const isTextUpTo = (value: unknown, most: number): value is string => isText(value) && value.length <= most;

function storedCause(cause: unknown): SelectedCause | undefined {
  const { code, title, uri, causingConditionUnknown } = isRecord(cause) ? cause : {};
  if (!isTextUpTo(code, 2000) || !isTextUpTo(title, 10_000) || !isTextUpTo(uri, 2000)) return undefined;
  return { code, title, uri, ...(causingConditionUnknown === true && { causingConditionUnknown }) };
}

export function storedCodDraft(stored: unknown, answersHash: string | null): CodDraft | undefined {
  if (!isRecord(stored) || !answersHash || stored.answersHash !== answersHash || !isRecord(stored.cod))
    return undefined;
  const { step, remark, certificate } = stored.cod;
  const selectedCause = stored.cod.selectedCause === null ? null : storedCause(stored.cod.selectedCause);
  if (!isTextUpTo(step, 20) || !isTextUpTo(remark, 20_000) || !isRecord(certificate)) return undefined;
  return selectedCause === undefined ? undefined : { step, remark, certificate, selectedCause };
}

export interface LocalCodDraftStore extends CodDraftStore {
  /** Settles once the latest change has been written or dropped. Never rejects. */
  written(): Promise<void>;
}

/** A write that fails is dropped; the draft stays in memory, and the next change writes all of it again. */
export function createCodDraftStore(
  local: LocalCase,
  { codDraft, answersHash }: { codDraft: CodDraft | undefined; answersHash: string | null },
): LocalCodDraftStore {
  let held = codDraft;
  let writing = Promise.resolve();
  // Every keystroke is a change, and the access check reads the secure store: a write for each would fall behind.
  const write = coalesceLatest(async (value: unknown) => {
    await assertAllowed(local);
    await setMeta(local.db, codDraftKey(local.draftId), value);
  });

  function hold(cod?: CodDraft): void {
    held = cod;
    const value = answersHash && cod ? { answersHash, cod } : null;
    if (JSON.stringify(value).length <= MAX_STORED_LENGTH) writing = write(value).catch(() => {});
  }
  return {
    read: (step) => (held?.step === step ? held : undefined),
    save: hold,
    clear: () => hold(),
    written: () => writing,
  };
}
