import { useEffect, useState } from 'react';
import { errorText } from '../../kit/errorText';
import { useToast } from '../../kit/toasts';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import type { StoreHandle } from '../../model/storeHandle';
import { pickDocument } from '../../platform/documents';
import { isUnlocked } from '../../store/db/interviewerDb';
import { removeFile } from '../../store/media/mediaFiles';
import { sweepExportLeftovers } from '../../store/media/sharedFiles';
import { backupAndShare } from './backup';
import { BackupError, type BackupErrorCode, passphraseValid } from './backupFile';
import { type ExportFormat, exportAndShare } from './recordExport';
import { restoreBackup } from './restore';

export type DataAction = 'export' | 'backup' | 'restore';

export interface DataActionsProps {
  db: StoreHandle;
  userId: string;
  /** After a backup or a restore has succeeded. */
  onChanged?: () => void;
  exportAllowed?: boolean;
}

const FAILURE_KEYS: Partial<Record<BackupErrorCode, string>> = {
  passphrase_short: 'dataPassphraseShort',
  unsupported_backup: 'dataRestoreUnsupported',
  wrong_account: 'dataRestoreWrongAccount',
  backup_unverified: 'dataBackupUnverified',
};

const failureText = (error: unknown): string =>
  error instanceof BackupError ? t(FAILURE_KEYS[error.code] ?? 'dataRestoreBad') : errorText(error);

export function useDataActions({ db, userId, onChanged }: DataActionsProps) {
  const { busy, message, setMessage, attempt } = useAction();
  const toast = useToast();
  const [open, setOpen] = useState<DataAction>();
  const [omitIdentifiers, setOmitIdentifiers] = useState(true);
  const [passphrase, setPassphrase] = useState('');
  const [confirmation, setConfirmation] = useState('');
  const [replacePrompt, setReplacePrompt] = useState<{ fileUri: string; count: number }>();

  useEffect(() => void sweepExportLeftovers(), []);

  /** The action gives the line to show. A minute in the file picker or another app locks the store: this screen goes. */
  const run = (action: () => Promise<string>) =>
    void attempt(async () => {
      try {
        const text = await action();
        if (isUnlocked(userId)) setMessage(text);
        else toast.show({ kind: 'info', text });
      } catch (error) {
        if (isUnlocked(userId)) throw error;
        toast.show({ kind: 'error', text: t('dataLocked') });
      }
    }, failureText);

  function forgetPassphrase(): void {
    setPassphrase('');
    setConfirmation('');
  }

  async function doRestore(fileUri: string, replace: boolean): Promise<string> {
    try {
      const result = await restoreBackup(db, userId, fileUri, passphrase, replace);
      onChanged?.();
      setReplacePrompt(undefined);
      return t('dataRestoreDone', { ...result });
    } catch (error) {
      const isNewer = error instanceof BackupError && error.code === 'newer_local';
      // After any other failure the file is gone, and the prompt would cover the message.
      setReplacePrompt(isNewer ? { fileUri, count: error.count } : undefined);
      if (isNewer) return '';
      throw error;
    }
  }

  return {
    busy,
    message,
    open,
    show(action: DataAction | undefined): void {
      setOpen(action);
      forgetPassphrase();
      setMessage('');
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
    backUp: () =>
      run(async () => {
        if (!passphraseValid(passphrase)) return t('dataPassphraseShort');
        if (passphrase !== confirmation) return t('dataPassphraseMismatch');
        await backupAndShare(db, userId, passphrase);
        onChanged?.();
        forgetPassphrase();
        return t('dataBackupDone');
      }),
    pickAndRestore: () =>
      run(async () => {
        if (!passphraseValid(passphrase)) return t('dataPassphraseShort');
        const file = await pickDocument(['*/*']);
        return file ? doRestore(file.uri, false) : '';
      }),
    replacePrompt,
    replace: () => replacePrompt && run(() => doRestore(replacePrompt.fileUri, true)),
    keepNewer(): void {
      if (busy) return;
      void removeFile(replacePrompt?.fileUri);
      setReplacePrompt(undefined);
    },
  };
}
