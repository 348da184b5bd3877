/** The deaths that an account has registered, page by page. They stay in memory, and only while the user looks at them. */
import { useIsFocused } from 'expo-router';
import { trainingProjectFor } from '../../accounts/accountAccess';
import { useAppState } from '../../app-state/appState';
import { useAccount } from '../../app-state/useAccount';
import { useUnlocked } from '../../app-state/useUnlocked';
import { t } from '../../language/i18n';
import { useInFront } from '../../lib/useInFront';
import { useLoad } from '../../lib/useLoad';
import { usePagedList } from '../../lib/usePagedList';
import type { RegisteredDeath } from '../../model/access';
import type { AccountRecord } from '../../model/account';
import { openInterviewerDb } from '../../store/db/interviewerDb';
import { trainingProjectOnPhone } from '../../sync/reference/referenceData';
import { getNativeRegisteredDeaths } from '../deathRegistrationApi';

export interface RegisteredDeathsProps {
  userId: string;
  /** Only those that this user registered. */
  registeredMine: boolean;
  projectId?: string | undefined;
}

/** A death with the cursor of its page; none on the first page. */
export type ListedDeath = RegisteredDeath & { pageCursor?: string | undefined };

/** Who reports deaths in the training project alone works there; undefined for everybody else, and until it is read. */
function useOnlyTraining(userId: string, account: AccountRecord | undefined, isOpen: boolean): string | undefined {
  const { lockVersion } = useAppState();
  const isTrainee = isOpen && account?.registration_access === true && !account.registered_deaths_access;
  const read = async () => trainingProjectOnPhone(await openInterviewerDb(userId), userId);
  return useLoad(isTrainee ? [userId] : null, read, { version: lockVersion }).data;
}

export function useRegisteredDeaths({ userId, registeredMine, projectId: asked }: RegisteredDeathsProps) {
  const account = useAccount(userId);
  const isOpen = useUnlocked(userId);
  const onlyTraining = useOnlyTraining(userId, account, isOpen);
  const projectId = onlyTraining ?? asked;
  const canRead = isOpen && (account?.registered_deaths_access === true || onlyTraining !== undefined);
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
  const isTraining = projectId !== undefined && projectId === trainingProjectFor(userId);
  return { account: isShown ? account : undefined, list, projectId, isTraining };
}
