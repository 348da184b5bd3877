/** The phone's coding or review queue. Loaded through `import()`, as most phones are never used for coding. */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Card } from '../kit/phone/phoneLists';
import { Screen } from '../kit/phone/ui';
import { usePush } from '../kit/usePush';
import type { AccountRecord } from '../model/account';
import { canUseOfflineCoding, isOrvoVariant } from '../server/variant';
import { LocalCasesRow } from '../shell/entryCards';
import { routeParam } from '../shell/navigation';
import { useReturns } from '../shell/useReturns';
import { CodingLanguagesModal } from './CodingLanguagesModal';
import { usePhoneDesk } from './phoneDesk';
import { QueueScreen } from './QueueScreen';
import type { QueueMode, TrainingQueue } from './queueRules';

const HISTORY_FIRST = { allProjects: false, showHistory: true, offset: 0 };

export function PhoneQueue({
  account,
  mode,
  training,
}: {
  account: AccountRecord;
  mode: QueueMode;
  training: boolean;
}) {
  const push = usePush();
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
          push({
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
