import { useEffect, useLayoutEffect, useState } from 'react';
import { errorText } from '../../kit/errorText';
import { useToast } from '../../kit/toasts';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { useStableCallback } from '../../lib/useStableCallback';
import type { StoreHandle } from '../../model/storeHandle';
import { showAlert } from '../../platform/dialogs';
import { pickDocument } from '../../platform/documents';
import { keepScreenOn } from '../../platform/screen';
import { isUnlocked } from '../../store/db/interviewerDb';
import { sweepExportLeftovers } from '../../store/media/sharedFiles';
import { backupAndShare } from './backup';
import { BackupError, type BackupErrorCode, MIN_PASSPHRASE_LENGTH, passphraseValid } from './backupFile';
import { type ExportFormat, exportAndShare } from './recordExport';
import type { RestoreAnswers } from './restore';

export type DataAction = 'export' | 'backup' | 'restore';

export interface DataActionsProps {
  db: StoreHandle;
  userId: string;
  /** After a backup or a restore has succeeded. */
  onChanged?: () => void;
  exportAllowed?: boolean;
}

/** How the last action went. */
interface Outcome {
  text: string;
  failed: boolean;
}

/** The picked file waits while the user is asked. */
interface RestoreQuestion {
  about: keyof RestoreAnswers;
  count: number;
  goOn(isReplacing: boolean): Promise<string>;
}

const FAILURE_KEYS: Partial<Record<BackupErrorCode, string>> = {
  passphrase_short: 'dataPassphraseShort',
  unsupported_backup: 'dataRestoreUnsupported',
  wrong_account: 'dataRestoreWrongAccount',
  backup_unverified: 'dataBackupUnverified',
};

const failureText = (error: unknown): string =>
  error instanceof BackupError ? t(FAILURE_KEYS[error.code] ?? 'dataRestoreBad') : errorText(error);

let running = 0;

/** A phone that goes dark is locked after a minute, and weeks of photos and recordings take longer than that. */
function countRunning(change: 1 | -1): void {
  running += change;
  keepScreenOn(running > 0, 'backup').catch(() => {});
}

export function useDataActions({ db, userId, onChanged }: DataActionsProps) {
  const { busy, run: runAction, report, isShown } = useAction();
  const toast = useToast();
  const [open, setOpen] = useState<DataAction>();
  const [omitIdentifiers, setOmitIdentifiers] = useState(true);
  const [passphrase, setPassphrase] = useState('');
  const [confirmation, setConfirmation] = useState('');
  const [outcome, setOutcome] = useState<Outcome>();
  const [question, setQuestion] = useState<RestoreQuestion>();

  useEffect(() => void sweepExportLeftovers(), []);

  const fail = (text: string) => setOutcome({ text, failed: true });

  /** The action gives the line to show. This screen may be gone by then: a minute in another app locks the store. */
  const run = (action: () => Promise<string>) =>
    void runAction(async () => {
      setOutcome(undefined);
      countRunning(1);
      try {
        const text = await action();
        if (text === '') return;
        if (isShown() && isUnlocked(userId)) setOutcome({ text, failed: false });
        else toast.show({ kind: 'info', text });
      } catch (error) {
        if (isUnlocked(userId)) report(failureText(error), fail);
        else toast.show({ kind: 'error', text: t('dataLocked') });
      } finally {
        countRunning(-1);
      }
    });

  function forgetPassphrase(): void {
    setPassphrase('');
    setConfirmation('');
  }

  async function doRestore(fileUri: string, answers: RestoreAnswers): Promise<string> {
    const { isRestoreQuestion, restoreBackup } = await import('./restore');
    try {
      const { keptOpen, ...counts } = await restoreBackup(db, userId, fileUri, passphrase, answers);
      onChanged?.();
      return joined([t('dataRestoreDone', counts), keptOpen && t('dataRestoreKeptOpen')], ' ');
    } catch (error) {
      if (!isRestoreQuestion(error)) throw error;
      const { code: about, count } = error;
      const goOn = (isReplacing: boolean) => doRestore(fileUri, { ...answers, [about]: isReplacing });
      // Whoever has left the settings can't be asked, and keeps what is on the phone.
      if (!isShown()) return goOn(false);
      setQuestion({ about, count, goOn });
      return '';
    }
  }

  /** Whatever the answer is, everything else in the file is restored. */
  function answer(isReplacing: boolean): void {
    if (!question || busy) return;
    setQuestion(undefined);
    run(() => question.goOn(isReplacing));
  }

  /** The question goes with the screen. A toast would be gone by the time that somebody takes up the locked phone. */
  const leaveQuestion = useStableCallback(() => {
    if (!question) return;
    if (isUnlocked(userId)) answer(false);
    else showAlert(t('dataRestore'), t('dataLocked'), [{ text: t('ok') }]);
  });
  useLayoutEffect(() => () => leaveQuestion(), [leaveQuestion]);

  return {
    busy,
    outcome,
    open,
    show(action: DataAction | undefined): void {
      setOpen(action);
      forgetPassphrase();
      setOutcome(undefined);
    },
    omitIdentifiers,
    setOmitIdentifiers,
    passphrase,
    setPassphrase,
    confirmation,
    setConfirmation,
    exportAs: (format: ExportFormat) =>
      run(async () => {
        const count = await exportAndShare(db, userId, format, omitIdentifiers);
        return count === 0 ? t('dataExportNone') : t('dataExported', { count });
      }),
    backUp: () => {
      if (!passphraseValid(passphrase)) return fail(t('dataPassphraseShort'));
      if (passphrase !== confirmation) return fail(t('dataPassphraseMismatch'));
      run(async () => {
        await backupAndShare(db, userId, passphrase);
        onChanged?.();
        forgetPassphrase();
        return `${t('dataBackupDone')} ${t('dataBackupCheck')}`;
      });
    },
    pickAndRestore: () => {
      // An older backup counted the letters as the keyboard wrote them, "é" perhaps as two.
      const isShort = passphrase.length < MIN_PASSPHRASE_LENGTH && !passphraseValid(passphrase);
      if (isShort) return fail(t('dataPassphraseShort'));
      run(async () => {
        const file = await pickDocument(['*/*']);
        return file ? doRestore(file.uri, {}) : '';
      });
    },
    question,
    answer,
  };
}
