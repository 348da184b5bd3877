import { useIsFocused } from 'expo-router';
import { useEffect, useState } from 'react';
import { useAppState } from '../app-state/appState';
import { useEngineScreen } from '../engines/useEngineScreen';
import { scheduleEngineWarmUp } from '../engines/warmUp';
import { errorText } from '../kit/errorText';
import { useLoad } from '../lib/useLoad';
import { useNow } from '../lib/useNow';
import { openInterviewerDb } from '../store/db/interviewerDb';
import { retryHeldDraft } from '../store/drafts/draftLifecycle';
import { sweepExportLeftovers } from '../store/media/sharedFiles';
import { lastBackupAt } from './backupReminder';
import { profileOrNone, standaloneProfileMissing } from './offlineProfile';
import { standaloneProjectId } from './project';
import { listStandaloneRecords, type RecordStatus, recordStatus } from './records';

export function useStandaloneHome(userId: string) {
  const { lockVersion } = useAppState();
  const now = useNow();
  const paused = !useIsFocused();
  const [tab, setTab] = useState<RecordStatus>();

  useEffect(() => void sweepExportLeftovers(), []);

  const { data, error, reload } = useLoad(
    [userId],
    async () => {
      const db = await openInterviewerDb(userId);
      const [records, lastBackup] = await Promise.all([
        listStandaloneRecords(db, standaloneProjectId(userId)),
        lastBackupAt(db),
      ]);
      return { db, records, lastBackup };
    },
    { paused, version: lockVersion, errorText },
  );
  const { data: missing } = useLoad([], async () => standaloneProfileMissing(await profileOrNone()), { paused });
  const hasPending = data?.records.some((record) => recordStatus(record) === 'pending') ?? false;
  // Only the first load chooses the tab.
  if (data && !tab) setTab(hasPending ? 'pending' : 'progress');

  const codingIsNext = tab === 'pending' && hasPending;
  useEngineScreen(codingIsNext);
  useEffect(() => (codingIsNext && !paused ? scheduleEngineWarmUp() : undefined), [codingIsNext, paused]);

  return {
    now,
    records: data?.records,
    lastBackup: data?.lastBackup ?? null,
    tab: tab ?? 'progress',
    setTab,
    error: error?.text ?? '',
    /** Unknown until the profile has been read. */
    missing,
    async sendAgain(draftId: string): Promise<void> {
      if (!data) return;
      await retryHeldDraft(data.db, draftId);
      await reload();
    },
  };
}
