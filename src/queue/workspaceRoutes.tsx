/** The phone's coding and review screens: the account's queue, or one of its cases. */
import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { lazy, type ReactNode, Suspense, useState } from 'react';
import { useAppState } from '../app-state/appState';
import { goHome, RedirectHome } from '../app-state/goHome';
import type { WorkspaceMode } from '../coding/contracts/workspace';
import { useEngineScreen } from '../engines/useEngineScreen';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Card } from '../kit/phone/phoneLists';
import { Screen } from '../kit/phone/ui';
import { t } from '../language/i18n';
import type { AccountRecord } from '../model/account';
import { canUseOfflineCoding, isOrvoVariant } from '../server/variant';
import { LocalCasesRow, TrainingOnboarding } from '../shell/entryCards';
import { routeParam } from '../shell/navigation';
import { useReturns } from '../shell/useReturns';
import { isUnlocked } from '../store/db/interviewerDb';
import { CodingLanguagesModal } from './CodingLanguagesModal';
import { chooseAccount, isEligible, usePhoneDesk } from './phoneDesk';
import { QueueScreen } from './QueueScreen';
import type { QueueMode, TrainingQueue } from './queueRules';

const PhoneCase = lazy(async () => ({ default: (await import('./PhoneCase')).PhoneCase }));

const HISTORY_FIRST = { allProjects: false, showHistory: true, offset: 0 };

function PhoneQueue({ account, mode, training }: { account: AccountRecord; mode: QueueMode; training: boolean }) {
  const router = useRouter();
  const startsWithHistory = routeParam(useLocalSearchParams(), 'initialHistory') === '1';
  const returns = useReturns();
  const [trainingQueue, setTrainingQueue] = useState<TrainingQueue>('standard');
  const [editsLanguages, setEditsLanguages] = useState(false);
  const [languageSaves, setLanguageSaves] = useState(0);
  const { api, request, history, isOpeningCache } = usePhoneDesk(account, mode, training ? trainingQueue : undefined);
  // Started without its cache, the queue would load twice, and offline the first time in vain.
  // Only at the start: remounted under another screen, it would take the header's title from that one.
  const [started, setStarted] = useState(false);
  if (!started && isOpeningCache) return <Screen title="Coding queue" />;
  if (!started) setStarted(true);
  // Who also interviews has the worklist for a home, so this tab is the only way to the cases on the phone.
  const codesLocally = mode === 'coding' && !training && isOrvoVariant() && canUseOfflineCoding(account);
  return (
    <>
      <QueueScreen
        api={api}
        mode={mode}
        lead={
          codesLocally && (
            <Card grouped>
              <LocalCasesRow userId={account.user_id} />
            </Card>
          )
        }
        onOpen={(identity) =>
          router.push({
            pathname: training ? '/training/coding/case' : '/workspace',
            params: { userId: account.user_id, ...identity },
          })
        }
        reloadKey={returns + languageSaves}
        initialView={startsWithHistory ? HISTORY_FIRST : undefined}
        historyCache={history?.cache}
        historyIdentity={history?.identity}
        {...(training
          ? { trainingQueue, onTrainingQueue: setTrainingQueue }
          : { onEditLanguages: () => setEditsLanguages(true) })}
      />
      {editsLanguages && (
        <CodingLanguagesModal
          request={request}
          onClose={() => setEditsLanguages(false)}
          onSaved={() => {
            setEditsLanguages(false);
            setLanguageSaves((count) => count + 1);
          }}
        />
      )}
    </>
  );
}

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

function Workspace({ mode, vaSid, training = false }: WorkspaceProps) {
  const { accounts } = useAppState();
  const account = chooseAccount(accounts, routeParam(useLocalSearchParams(), 'userId'), mode, training);
  useEngineScreen();
  if (!account) return <RedirectHome />;
  const userId = account.user_id;
  if (!isUnlocked(userId)) return <Redirect href={{ pathname: '/unlock', params: { userId } }} />;
  if (training && (account.needs_sign_in || account.terms_required || account.access_blocked)) return <RedirectHome />;
  if ((training || mode !== 'view') && !isEligible(account, mode, training)) {
    return (
      <DeadEnd title={t('workspaceTitle')}>
        <ErrorText text={t('serverForbidden')} />
      </DeadEnd>
    );
  }
  if (training && account.training_pending) {
    return (
      <DeadEnd title={t('trainingTitle')}>
        <TrainingOnboarding userId={userId} />
      </DeadEnd>
    );
  }
  if (vaSid) {
    return (
      <Suspense fallback={<Screen title="Case workspace" />}>
        <PhoneCase account={account} vaSid={vaSid} mode={mode} training={training} />
      </Suspense>
    );
  }
  if (mode === 'view') return <RedirectHome />;
  return <PhoneQueue key={userId} account={account} mode={mode} training={training} />;
}

function useCaseParams() {
  const params = useLocalSearchParams();
  const named = routeParam(params, 'mode');
  const mode: WorkspaceMode = named === 'reviewing' || named === 'view' ? named : 'coding';
  return { vaSid: routeParam(params, 'vaSid')?.trim(), mode };
}

export const OrvoCoding = () => <Workspace mode="coding" />;
export const OrvoReviewing = () => <Workspace mode="reviewing" />;
export const OrvoWorkspace = () => <Workspace {...useCaseParams()} />;

export function OrvoTrainingCoding() {
  const { vaSid, mode } = useCaseParams();
  // "View case" of a trainee's history: opened for coding, a case that nobody holds would close at once.
  return <Workspace training vaSid={vaSid} mode={vaSid && mode === 'view' ? 'view' : 'coding'} />;
}
