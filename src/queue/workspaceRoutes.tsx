/** The phone's coding and review screens: the account's queue, or one of its cases. */
import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { useAppState } from '../app-state/appState';
import { goHome, RedirectHome } from '../app-state/goHome';
import type { WorkspaceMode } from '../coding/contracts/workspace';
import { useEngineScreen } from '../engines/useEngineScreen';
import { lazyScreen } from '../kit/phone/lazyScreen';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Screen } from '../kit/phone/ui';
import { t } from '../language/i18n';
import { TrainingOnboarding } from '../shell/entryCards';
import { routeParam } from '../shell/navigation';
import { isUnlocked } from '../store/db/interviewerDb';
import { chooseAccount, isEligible } from './codingAccount';

/**
 * Imported inside a function, so that loading the routes does not load the case screen with them.
 */
const PhoneCase = lazyScreen(
  async () => (await import('./PhoneCase')).PhoneCase,
  () => <Screen title="Case workspace" />,
);
const PhoneQueue = lazyScreen(
  async () => (await import('./PhoneQueue')).PhoneQueue,
  () => <Screen title="Coding queue" />,
);

/**
 * For an account that can go no further here: the reason, and a button home.
 */
function DeadEnd({ title, children }: { title: string; children: ReactNode }) {
  const router = useRouter();
  return (
    <Screen title={title}>
      {children}
      <Button kind="secondary" label={t('home')} onPress={() => goHome(router)} />
    </Screen>
  );
}

interface WorkspaceProps {
  mode: WorkspaceMode;
  vaSid?: string | undefined;
  training?: boolean;
}

/**
 * The checks run from top to bottom and the first that applies decides the screen, so their order
 * matters. The hooks stand above the first return because React needs them to run in the same
 * order on every render.
 */
function Workspace({ mode, vaSid, training = false }: WorkspaceProps) {
  const { accounts } = useAppState();
  const account = chooseAccount(accounts, routeParam(useLocalSearchParams(), 'userId'), mode, training);
  useEngineScreen();
  if (!account) return <RedirectHome />;
  const userId = account.user_id;
  // Passes the account on, so that the unlock screen knows which one is meant.
  if (!isUnlocked(userId)) return <Redirect href={{ pathname: '/unlock', params: { userId } }} />;
  if (training && (account.needs_sign_in || account.terms_required || account.access_blocked)) return <RedirectHome />;
  // Outside training, viewing needs no eligibility; in training even viewing does.
  if ((training || mode !== 'view') && !isEligible(account, mode, training)) {
    return (
      <DeadEnd title={t('workspaceTitle')}>
        <ErrorText text={t('serverForbidden')} />
      </DeadEnd>
    );
  }
  // Pending onboarding replaces the queue and the cases alike.
  if (training && account.training_pending) {
    return (
      <DeadEnd title={t('trainingTitle')}>
        <TrainingOnboarding userId={userId} />
      </DeadEnd>
    );
  }
  // An empty ID counts as none and falls through to the queue.
  if (vaSid) return <PhoneCase account={account} vaSid={vaSid} mode={mode} training={training} />;
  // There is no queue for viewing, so a view without a case goes home.
  if (mode === 'view') return <RedirectHome />;
  // The key gives another account a new queue instead of the state of the previous one.
  return <PhoneQueue key={userId} account={account} mode={mode} training={training} />;
}

function useCaseParams() {
  const params = useLocalSearchParams();
  const named = routeParam(params, 'mode');
  // A missing or unknown mode means coding.
  const mode: WorkspaceMode = named === 'reviewing' || named === 'view' ? named : 'coding';
  // Trimming turns an ID of blanks into an empty one, which Workspace takes as no case.
  return { vaSid: routeParam(params, 'vaSid')?.trim(), mode };
}

export const OrvoCoding = () => <Workspace mode="coding" />;
export const OrvoReviewing = () => <Workspace mode="reviewing" />;
export const OrvoWorkspace = () => <Workspace {...useCaseParams()} />;

export function OrvoTrainingCoding() {
  // A view without a case becomes coding and so shows the queue, where Workspace would otherwise
  // go home. Reviewing becomes coding too.
  const { vaSid, mode } = useCaseParams();
  // "View case" of a trainee's history: opened for coding, a case that nobody holds would close at once.
  return <Workspace training vaSid={vaSid} mode={vaSid && mode === 'view' ? 'view' : 'coding'} />;
}
