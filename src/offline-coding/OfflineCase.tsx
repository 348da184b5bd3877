/** One local case in the same workspace that serves a server's cases. */
import { useEffect, useMemo } from 'react';
import { useAppState } from '../app-state/appState';
import { assertIcd11DorisEnabled } from '../app-state/icd11Doris';
import { LOCAL_ATTACHMENT_PREFIX } from '../coding/case-view/displayPack';
import type { WorkspaceIdentity } from '../coding/contracts/workspace';
import { Button } from '../kit/phone/phoneControls';
import { Notice } from '../kit/phone/phoneLists';
import { Screen } from '../kit/phone/ui';
import { t } from '../language/i18n';
import { useStore } from '../lib/createStore';
import { useStableCallback } from '../lib/useStableCallback';
import type { AccountRecord } from '../model/account';
import type { StoreHandle } from '../model/storeHandle';
import { CaseWorkspaceScreen } from '../workspace/CaseWorkspaceScreen';
import { CauseColumn } from './CauseColumn';
import { createCaseSession } from './caseSession';
import { currentSmartVa, hasOfflineAccess, isViewing } from './caseState';
import { NOT_AVAILABLE } from './caseTexts';
import { LocalAttachmentMedia } from './LocalAttachmentMedia';
import { WaitingScreen } from './WaitingScreen';

interface OfflineCaseProps {
  db: StoreHandle;
  userId: string;
  clientDraftId: string;
  account: AccountRecord;
  /** Returns to the list. */
  onDone: () => void;
}

/**
 * Ties one session to the life of the screen: opens it, closes it, and starts the engine when the
 * state calls for it.
 */
function useOfflineCase({ db, userId, clientDraftId: draftId, account }: OfflineCaseProps) {
  // The session gets a function instead of the record. With `account` among the dependencies, each
  // new record would create another session and close the one in use.
  const latestAccount = useStableCallback(() => account);
  const session = useMemo(
    () => createCaseSession({ db, userId, draftId }, latestAccount),
    [db, userId, draftId, latestAccount],
  );
  const state = useStore(session.store);
  const hasAccess = hasOfflineAccess(state, account);

  // A new session is opened only after the previous one's cleanup has closed it. `close` is handed
  // over bare, so it must work without `this`.
  useEffect(() => {
    void session.openOfflineCase();
    return session.close;
  }, [session]);

  const { onBeforeLock, holdRefresh } = useAppState();
  // What the registration returns serves as the effect's cleanup, so a replaced session no longer
  // takes part in locking. The same pattern is used for `holdRefresh` below.
  useEffect(() => onBeforeLock(session.draftWritten), [onBeforeLock, session]);
  useEffect(holdRefresh, [holdRefresh]);

  // Only 'idle' asks for a start. An engine that is ready or blocked is left alone, so this effect
  // doesn't repeat a start by itself, and without access none is begun.
  const wantsEngine = hasAccess && state.doris === 'idle';
  useEffect(() => {
    if (wantsEngine) void session.startEngine();
  }, [session, wantsEngine]);

  return { session, state, hasAccess, viewing: isViewing(state, account) };
}

export function OfflineCase(props: OfflineCaseProps) {
  const { db, userId, clientDraftId, account, onDone } = props;
  const { session, state, hasAccess, viewing } = useOfflineCase(props);
  const { opened, error, beingSent, revising } = state;
  // Opens the same session again, which works both after an error and after an upload has let go
  // of the case.
  const retry = <Button kind="secondary" label="Retry" onPress={() => void session.openOfflineCase()} />;

  // Tested before `opened`, so an error takes the place of a workspace that is already showing.
  // When the case is not available, a retry is not offered.
  if (error) {
    return (
      <Screen title={t('localCases')}>
        <Notice tone="error">{error}</Notice>
        {error !== NOT_AVAILABLE && retry}
        <Button kind="secondary" label="Back to the list" onPress={onDone} />
      </Screen>
    );
  }
  if (beingSent) return <WaitingScreen text="This case is being sent.">{retry}</WaitingScreen>;
  if (!opened) return <WaitingScreen text="Opening the case…" />;

  // Follows the state on each render, so the same session can pass from viewing to coding.
  const identity: WorkspaceIdentity = { vaSid: clientDraftId, mode: viewing ? 'view' : 'coding' };
  return (
    <CaseWorkspaceScreen
      identity={identity}
      api={session.api}
      // Local cases are coded side by side.
      owner={{ userId, role: `local ${clientDraftId}`, version: opened.answersHash }}
      onExit={onDone}
      assertIcd11DorisEnabled={assertIcd11DorisEnabled}
      // Revising starts the workspace afresh, and it is the cause that the coder wants to change.
      section={revising ? 'vacodassessment' : undefined}
      refreshKey={currentSmartVa(state)?.updated_at}
      viewAction={<Button kind="secondary" label={t('standaloneReviseCoding')} onPress={session.revise} />}
      noteHint={account.standalone ? undefined : t('localNoteStays')}
      renderDoris={(workspace, reload, onFinish, api) => (
        <CauseColumn
          session={session}
          state={state}
          opened={opened}
          hasAccess={hasAccess}
          panel={{
            ...session.panelTools(),
            workspace,
            identity,
            api,
            // The panel's word that it saved is not enough. Unless the session confirms it, the
            // workspace is reloaded and the coder stays in the case.
            onSaved: () => (session.isSaved() ? onFinish() : reload()),
            onDone: onFinish,
            direct: account.standalone,
            offline: true,
          }}
        />
      )}
      renderMedia={(path, renderImage) =>
        path.startsWith(LOCAL_ATTACHMENT_PREFIX) ? (
          <LocalAttachmentMedia
            db={db}
            draftId={clientDraftId}
            reference={opened.answers[path.slice(LOCAL_ATTACHMENT_PREFIX.length)]}
            assertAllowed={session.assertAllowed}
            path={path}
            renderImage={renderImage}
          />
        ) : null
      }
    />
  );
}
