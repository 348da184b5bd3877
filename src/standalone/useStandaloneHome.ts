import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useAppState } from '../app-state/appState';
import { errorText } from '../kit/errorText';
import type { StoreHandle } from '../model/storeHandle';
import { retryHeldDraft } from '../store/draftLifecycle';
import { openInterviewerDb } from '../store/interviewerDb';
import { sweepExportLeftovers } from '../store/sharedFiles';
import { lastBackupAt } from './backupReminder';
import { profileOrNone, type RequiredProfileField, standaloneProfileMissing } from './offlineProfile';
import { standaloneProjectId } from './project';
import { listStandaloneRecords, type RecordStatus, recordStatus, type StandaloneRecord } from './records';

const CLOCK_MS = 60_000;

interface Loaded {
  db: StoreHandle;
  records: StandaloneRecord[];
  lastBackup: string | null;
}

/** The time, read anew every minute. */
function useNow(): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), CLOCK_MS);
    return () => clearInterval(timer);
  }, []);
  return now;
}

export function useStandaloneHome(userId: string) {
  const { lockVersion } = useAppState();
  const now = useNow();
  const [loaded, setLoaded] = useState<Loaded>();
  const [tab, setTab] = useState<RecordStatus>();
  const [error, setError] = useState('');
  /** Unknown until the profile has been read. */
  const [missing, setMissing] = useState<RequiredProfileField[]>();
  const latestLoad = useRef(0);

  useEffect(() => void sweepExportLeftovers(), []);

  const load = useCallback(async () => {
    latestLoad.current += 1;
    const turn = latestLoad.current;
    try {
      const db = await openInterviewerDb(userId);
      const [records, lastBackup] = await Promise.all([
        listStandaloneRecords(db, standaloneProjectId(userId)),
        lastBackupAt(db),
      ]);
      if (turn !== latestLoad.current) return;
      setLoaded({ db, records, lastBackup });
      setTab(
        (chosen) => chosen ?? (records.some((record) => recordStatus(record) === 'pending') ? 'pending' : 'progress'),
      );
      setError('');
    } catch (failure) {
      if (turn === latestLoad.current) setError(errorText(failure));
    }
  }, [userId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: lockVersion steps whenever the stored data may have changed
  useFocusEffect(useCallback(() => void load(), [load, lockVersion]));

  useFocusEffect(
    useCallback(() => {
      let focused = true;
      void profileOrNone().then((profile) => focused && setMissing(standaloneProfileMissing(profile)));
      return () => {
        focused = false;
      };
    }, []),
  );

  return {
    now,
    records: loaded?.records,
    lastBackup: loaded?.lastBackup ?? null,
    tab: tab ?? 'progress',
    setTab,
    error,
    missing,
    async sendAgain(draftId: string): Promise<void> {
      if (!loaded) return;
      await retryHeldDraft(loaded.db, draftId);
      await load();
    },
  };
}
