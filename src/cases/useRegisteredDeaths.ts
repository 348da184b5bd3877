/** The deaths that an account has registered, page by page. They stay in memory, and only while the user looks at them. */
import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useAppState } from '../app-state/appState';
import { t } from '../language/i18n';
import type { RegisteredDeath } from '../model/access';
import { lifecycle, onLifecycle } from '../platform/lifecycle';
import { useAccount } from '../shell/useAccount';
import { isUnlocked } from '../store/interviewerDb';
import { getNativeRegisteredDeaths } from './deathRegistrationApi';

export interface RegisteredDeathsProps {
  userId: string;
  /** Only those that this user registered. */
  registeredMine: boolean;
  projectId?: string | undefined;
}

/** A death with the cursor of its page; none on the first page. */
export type ListedDeath = RegisteredDeath & { pageCursor?: string | undefined };

interface Loaded {
  /** For whom they were loaded. */
  owner: string;
  deaths: ListedDeath[];
  nextCursor: string | null;
}

export function useRegisteredDeaths({ userId, registeredMine, projectId }: RegisteredDeathsProps) {
  const { lockVersion } = useAppState();
  const account = useAccount(userId);
  const canRead = account?.registered_deaths_access === true;
  const owner = [userId, registeredMine ? 'mine' : 'all', projectId].join(':');
  const [loaded, setLoaded] = useState<Loaded>();
  const [loading, setLoading] = useState(false);
  const [hint, setHint] = useState('');
  const [inFront, setInFront] = useState(lifecycle() === 'active');
  const [focused, setFocused] = useState(false);
  /** Increased by whatever makes the page under way obsolete. */
  const generation = useRef(0);

  const load = useCallback(
    async (cursor?: string) => {
      if (!isUnlocked(userId)) return;
      generation.current += 1;
      const turn = generation.current;
      const isWanted = () => turn === generation.current && isUnlocked(userId);
      setLoading(true);
      setHint('');
      try {
        const page = await getNativeRegisteredDeaths(userId, registeredMine, cursor, projectId);
        if (!isWanted()) return;
        const deaths = page.deaths.map((death) => ({ ...death, pageCursor: cursor }));
        setLoaded((before) => ({
          owner,
          deaths: cursor && before ? [...before.deaths, ...deaths] : deaths,
          nextCursor: page.next_cursor,
        }));
      } catch {
        if (isWanted()) setHint(t('errGeneric'));
      } finally {
        if (turn === generation.current) setLoading(false);
      }
    },
    [userId, registeredMine, projectId, owner],
  );

  useEffect(() => onLifecycle((state) => setInFront(state === 'active')), []);
  useFocusEffect(
    useCallback(() => {
      setFocused(true);
      return () => setFocused(false);
    }, []),
  );
  const isShown = focused && inFront && canRead;
  useEffect(() => {
    if (!isShown) return;
    void load();
    return () => {
      generation.current += 1;
      setHint('');
    };
  }, [isShown, load]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a lock takes the list away
  useEffect(() => {
    if (!canRead || !isUnlocked(userId)) setLoaded(undefined);
  }, [canRead, userId, lockVersion]);

  const own = loaded?.owner === owner ? loaded : undefined;
  return {
    account: isShown && isUnlocked(userId) ? account : undefined,
    deaths: own?.deaths ?? [],
    nextCursor: own?.nextCursor ?? null,
    loading,
    hint,
    load,
  };
}
