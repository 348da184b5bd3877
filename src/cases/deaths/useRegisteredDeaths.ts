/** The deaths that an account has registered, page by page. They stay in memory, and only while the user looks at them. */
import { useIsFocused } from 'expo-router';
import { useAccount } from '../../app-state/useAccount';
import { useUnlocked } from '../../app-state/useUnlocked';
import { t } from '../../language/i18n';
import { useInFront } from '../../lib/useInFront';
import { usePagedList } from '../../lib/usePagedList';
import type { RegisteredDeath } from '../../model/access';
import { getNativeRegisteredDeaths } from '../deathRegistrationApi';

export interface RegisteredDeathsProps {
  userId: string;
  /** Only those that this user registered. */
  registeredMine: boolean;
  projectId?: string | undefined;
}

/** A death with the cursor of its page; none on the first page. */
export type ListedDeath = RegisteredDeath & { pageCursor?: string | undefined };

export function useRegisteredDeaths({ userId, registeredMine, projectId }: RegisteredDeathsProps) {
  const account = useAccount(userId);
  const canRead = useUnlocked(userId) && account?.registered_deaths_access === true;
  const focused = useIsFocused();
  const isShown = useInFront() && focused && canRead;
  const list = usePagedList<ListedDeath>(
    canRead ? [userId, registeredMine, projectId] : null,
    async (cursor) => {
      const { deaths, next_cursor } = await getNativeRegisteredDeaths(userId, registeredMine, cursor, projectId);
      return { rows: deaths.map((death) => ({ ...death, pageCursor: cursor })), next: next_cursor };
    },
    { paused: !isShown, errorText: () => t('errGeneric') },
  );
  return { account: isShown ? account : undefined, list };
}
