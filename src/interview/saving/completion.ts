// The end of an interview: what must be right before it may be sent, and the step from draft to finished work.
import type { ValidationResult } from '@corvelle/quellform/surface';
import { errorText } from '../../kit/errorText';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import type { Answers } from '../../model/draft';
import { recordError } from '../../server/errorLog';
import { canUseOfflineCoding, isOrvoVariant } from '../../server/variant';
import { profileOrNone } from '../../standalone/offlineProfile';
import { standaloneSmartVaSnapshotFromAnswers } from '../../standalone/smartvaOptions';
import { getMeta, setMeta } from '../../store/db/meta';
import { markCompleted } from '../../store/drafts/draftLifecycle';
import { recordDraftTimeline } from '../../store/drafts/workflowTimeline';
import { clearSendError, type SendErrorNote } from '../../store/sendErrors';
import { isUploadable } from '../../sync/upload/submission';
import { draftConfigKey, isDraftConfig } from '../loading/draftConfig';
import type { LoadedInterview } from '../loading/loadedInterview';
import { preSendIssues } from './preSendIssues';
import { PRECHECK_REF } from './refusalTexts';

type CompletionOutcome =
  | { kind: 'completed' }
  /** Neither are the answers valid nor does the interview's outcome explain why. */
  | { kind: 'incomplete' }
  | { kind: 'problems'; note: SendErrorNote };

/** A standalone interview whose country or mortality levels were unknown at its start takes them from its answers. */
async function freezeSmartVaFromAnswers(
  { db, config, definition }: LoadedInterview,
  draftId: string,
  answers: Answers,
) {
  const profile = await profileOrNone();
  const { version } = definition.instrument;
  const smartva = await standaloneSmartVaSnapshotFromAnswers(profile, answers, config.instrumentCode, version);
  const stored = await getMeta(db, draftConfigKey(draftId));
  if (smartva && isDraftConfig(stored) && !stored.smartva) {
    await setMeta(db, draftConfigKey(draftId), { ...stored, smartva });
  }
}

function problemsOf({ binding }: LoadedInterview, { data, valid }: ValidationResult): SendErrorNote | undefined {
  const issues = preSendIssues(data, { valid, direct: !binding.deathId && !binding.clientDeathId });
  if (issues.length === 0) return undefined;
  recordError(`precheck ${issues.map(({ message }) => message).join(',')}`);
  return {
    ref: PRECHECK_REF,
    at: new Date().toISOString(),
    message: issues.map(({ message }) => t(message)).join('\n'),
    fields: [...new Set(issues.flatMap(({ fields }) => fields))],
  };
}

/** Fails only while the interview is still a draft: once it is completed, nothing later takes that back. */
export async function completeInterview(
  interview: LoadedInterview,
  draftId: string,
  result: ValidationResult,
  flushDraft: () => Promise<void>,
): Promise<CompletionOutcome> {
  const { db } = interview;
  const { data, valid, issues } = result;
  if (!isUploadable(data, { valid })) return { kind: 'incomplete' };
  const note = problemsOf(interview, result);
  if (note) return { kind: 'problems', note };

  await flushDraft();
  await recordDraftTimeline(db, draftId, 'submit_started').catch(() => {});
  await markCompleted(db, draftId, { valid, issues });
  if (interview.standalone && interview.config.smartva === null) {
    await freezeSmartVaFromAnswers(interview, draftId, data).catch(() => {});
  }
  await clearSendError(db, draftId).catch(() => {});
  return { kind: 'completed' };
}

/**
 * Lets SmartVA work ahead, so that its result is there when the interview is opened for coding. Nobody waits for it.
 * The run keeps the upload off the draft, so it isn't even begun for an account that can't code on the phone.
 */
export function startLocalSmartVa(account: AccountRecord, { db, projectId }: LoadedInterview, draftId: string): void {
  if (!isOrvoVariant() || !canUseOfflineCoding(account, projectId)) return;
  import('../../engines/smartva/localRun')
    .then(({ ensureLocalSmartVa }) => ensureLocalSmartVa({ db, userId: account.user_id, draftId }))
    .catch(() => {});
}

export function completionErrorText(error: unknown): string {
  const { message } = error instanceof Error ? error : { message: '' };
  if (message === 'draft_conflict') return t('formDraftConflict');
  return message === 'draft_save_failed' ? t('draftNotSaved') : errorText(error);
}
