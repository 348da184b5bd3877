/** Coding on the phone: the interviews that have not been sent yet, or one of them open. */
import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { RedirectHome } from '../app-state/goHome';
import { useIcd11DorisPreference } from '../app-state/icd11Doris';
import { useUnlocked } from '../app-state/useUnlocked';
import { useEngineScreen } from '../engines/useEngineScreen';
import { errorText } from '../kit/errorText';
import { lazyScreen } from '../kit/phone/lazyScreen';
import { Button } from '../kit/phone/phoneControls';
import { Notice } from '../kit/phone/phoneLists';
import { Screen } from '../kit/phone/ui';
import { useBackWithin } from '../kit/useBackWithin';
import { t } from '../language/i18n';
import { useLoad } from '../lib/useLoad';
import { canUseOfflineCoding, isOrvoVariant } from '../server/variant';
import { goBack } from '../shell/goBack';
import { routeParam } from '../shell/navigation';
import { openInterviewerDb, StoreLockedError } from '../store/db/interviewerDb';
import { OfflineCaseList } from './OfflineCaseList';
import { SettingsNeeded } from './SettingsNeeded';
import { useCodingAccount } from './useCodingAccount';
import { WaitingScreen } from './WaitingScreen';

// It brings the packs, the questionnaire and the editor along.
const OfflineCase = lazyScreen(
  async () => (await import('./OfflineCase')).OfflineCase,
  () => <WaitingScreen text="Opening the case…" />,
);

/**
 * Gathers the conditions for coding and the case that is open. `OfflineCoding` turns them into a
 * screen.
 */
function useOfflineCoding() {
  const account = useCodingAccount();
  const userId = account?.user_id ?? '';
  const askedCase = routeParam(useLocalSearchParams(), 'caseId');
  // The route's case is only the starting value, so closing it leads to the list although the
  // route still names it.
  const [caseId, setCaseId] = useState(askedCase);
  const closeCase = () => setCaseId(undefined);
  // The close below happens during render. That ends by itself, since clearing `caseId` also
  // clears its condition. Waiting for `ready` keeps a case from being closed before the preference
  // has been read.
  const { ready, enabled } = useIcd11DorisPreference();
  // Switched on again, coding resumes at the list.
  if (ready && !enabled && caseId) closeCase();

  // A case named in the route admits an account that lacks the general right to code. Whether that
  // very case may be coded is checked when it is opened.
  const admitted = account !== undefined && isOrvoVariant() && (canUseOfflineCoding(account) || Boolean(askedCase));
  const unlocked = useUnlocked(userId);
  // The key stays null until the user is admitted, coding is switched on and the store is
  // unlocked. Each failure shows the same text, while the cause is kept to recognise a locked
  // store.
  const store = useLoad(admitted && enabled && unlocked ? [userId] : null, () => openInterviewerDb(userId), {
    errorText: () => errorText(new Error('offline_store_unavailable')),
  });
  useEngineScreen();
  // Back returns to the list only for a case that was chosen there. With case A in the route, Back
  // on A is not intercepted, but on B it closes B.
  useBackWithin(caseId && caseId !== askedCase ? closeCase : undefined);

  return {
    account: admitted ? account : undefined,
    enabled,
    locked: !unlocked || store.error?.cause instanceof StoreLockedError,
    db: store.data,
    storeError: store.error?.text,
    caseId,
    openCase: setCaseId,
    closeCase,
  };
}

export function OfflineCoding() {
  const router = useRouter();
  const { account, enabled, locked, db, storeError, caseId, openCase, closeCase } = useOfflineCoding();
  if (!account) return <RedirectHome />;
  const userId = account.user_id;
  if (!enabled) {
    return (
      <SettingsNeeded userId={userId}>
        <Button kind="secondary" label={t('icd11DorisGoBack')} onPress={() => goBack(router, account)} />
      </SettingsNeeded>
    );
  }
  // Must come before the store's error is shown: a locked store also sets `storeError`, and the
  // user would get a notice instead of the way to unlock.
  if (locked) return <Redirect href={{ pathname: '/unlock', params: { userId } }} />;
  if (!db && !storeError) return <WaitingScreen text="Opening…" />;
  // The `key` on the case gives another id a fresh component, so no session or state passes from
  // one case to the next.
  if (db && caseId) {
    return (
      <OfflineCase key={caseId} db={db} userId={userId} clientDraftId={caseId} account={account} onDone={closeCase} />
    );
  }
  return (
    <Screen title={t('localCases')}>
      {db ? (
        <OfflineCaseList db={db} account={account} onOpen={openCase} />
      ) : (
        <Notice tone="error">{storeError}</Notice>
      )}
    </Screen>
  );
}
