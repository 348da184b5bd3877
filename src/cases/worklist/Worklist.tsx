/** The interviewer's home and list of interviews; for who only registers deaths, the list of those. */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { useAppState } from '../../app-state/appState';
import { RedirectHome } from '../../app-state/goHome';
import { useAccount } from '../../app-state/useAccount';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Screen } from '../../kit/phone/ui';
import { displayProjectName } from '../../kit/projectName';
import { useShell } from '../../kit/shellContext';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { routeParam } from '../../shell/navigation';
import { isUnlocked } from '../../store/db/interviewerDb';
import { mayGiveUp } from '../../store/drafts/draftLists';
import { gateMessage } from '../../sync/reference/collectionGate';
import { registersDeaths } from '../../sync/reference/interviewTargets';
import { RegisteredDeaths } from '../deaths/RegisteredDeaths';
import { ProjectLine, ProjectSheet, SitePickerSheet } from '../fields/pickers';
import { HomeView } from './HomeView';
import { InterviewsView } from './InterviewsView';
import { Notice } from './interviewCards';
import { useWorklist, type WorklistView } from './useWorklist';
import { FirstDownloadModal, GoRows, WorklistFooter } from './worklistNotices';

export function Worklist() {
  const params = useLocalSearchParams();
  const account = useAccount(routeParam(params, 'userId'));
  const onlyRegisters = account?.collection_access !== true && account?.registration_access === true;
  if (
    account &&
    (onlyRegisters || (routeParam(params, 'registeredMine') === '1' && account.registered_deaths_access))
  ) {
    const projectId = routeParam(params, 'projectId') || undefined;
    return <RegisteredDeaths userId={account.user_id} registeredMine projectId={projectId} />;
  }
  const asked = routeParam(params, 'asked');
  return (
    <InterviewWorklist interviews={routeParam(params, 'view') === 'interviews'} filter={params.filter} asked={asked} />
  );
}

interface InterviewWorklistProps {
  /** The list instead of the home. */
  interviews: boolean;
  filter?: string | string[] | undefined;
  /** Another one each time that a sheet leads to the filter, which may have been changed in the list since. */
  asked?: string | undefined;
}

export function InterviewWorklist(props: InterviewWorklistProps) {
  const account = useAccount(routeParam(useLocalSearchParams(), 'userId'));
  if (!account) return <RedirectHome />;
  const { user_id: id } = account;
  if (!isUnlocked(id)) return <Redirect href={{ pathname: '/unlock', params: { userId: id } }} />;
  return <Lists key={id} account={account} {...props} />;
}

function Lists({ account, interviews, filter, asked }: InterviewWorklistProps & { account: AccountRecord }) {
  const { user_id: userId } = account;
  const { offline } = useAppState();
  const { sync, openSheet } = useShell();
  const view = useWorklist(userId);
  const { worklist, actions, state, online, places, host } = view;
  const { db, loaded, busy, selectedProjectId: selected, referenceData, startVerdict, registerVerdict } = state;

  const { project } = places.entry ?? {};
  const hasChoice = (referenceData?.projects.length ?? 0) > 1;
  const canRegister = registersDeaths(project) && account.registration_access === true;
  const onRegister = () => host.open('/register', { userId, projectId: selected ?? '' });
  const closed = startVerdict ?? registerVerdict;

  const header = (
    <>
      <ProjectLine
        project={selected}
        name={displayProjectName(project?.project_name)}
        onPress={hasChoice ? () => worklist.change({ sheet: 'project' }) : undefined}
      />
      {closed && <Notice tone="warning" text={gateMessage(closed)} />}
    </>
  );
  const footer = (
    <WorklistFooter
      account={account}
      state={state}
      onlineCases={online.onlineCases}
      onDismissCoding={actions.dismissCodingUploadNotices}
      onDismissHistory={actions.dismissHistory}
    />
  );

  if (interviews) {
    return (
      <Screen title={t('tabInterviews')} scroll={false}>
        <InterviewsView
          key={asked}
          loaded={loaded}
          offline={offline}
          items={view.items}
          initialFilter={filter}
          canRegister={canRegister && !registerVerdict}
          refreshing={state.refreshing}
          busy={busy}
          canRefresh={db !== undefined}
          hasMore={online.onlineCursor !== null}
          loadingMore={online.onlineBusy}
          loadFailed={state.loadFailed !== undefined}
          loadFailedText={state.loadFailed}
          onAction={actions.onAction}
          onRetryDemo={actions.retryDemo}
          onDeleteDraft={actions.askToDelete}
          onRegister={onRegister}
          onRefresh={worklist.refresh}
          onLoadMore={() =>
            online.loadMore({
              account,
              selectedProjectId: selected,
              selectedProjectRef: worklist.selectedProjectRef,
              isCurrent: worklist.isCurrent,
              handleError: worklist.handleError,
            })
          }
          header={header}
          footer={footer}
        />
        <Overlays {...view} />
      </Screen>
    );
  }

  const openList = (kind: string) => () => host.open('/worklist', { userId, view: 'interviews', filter: kind });
  const training = selected === state.trainingProject ? selected : undefined;
  const onRegisteredDeaths = () =>
    host.open('/worklist', { userId, registeredMine: '1', ...(training && { projectId: training }) });
  return (
    <Screen title={t('home')}>
      {header}
      <HomeView
        loaded={loaded}
        offline={offline}
        summary={view.summary}
        unsent={sync.work?.unsent}
        unsentFiles={sync.work?.unsentFiles}
        canStart={db !== undefined && places.start.length > 0}
        startClosed={startVerdict !== undefined}
        busy={busy}
        onOpenSync={() => openSheet('sync')}
        onResume={({ action }) => action && actions.onAction(action)}
        onStart={() => worklist.change({ sheet: 'site' })}
        onSend={actions.send}
        onViewTodo={openList('todo')}
        onViewDrafts={openList('drafts')}
      >
        <GoRows
          onRegister={canRegister ? onRegister : undefined}
          registerClosed={registerVerdict !== undefined}
          onRegisteredDeaths={account.registered_deaths_access ? onRegisteredDeaths : undefined}
        />
        {footer}
      </HomeView>
      <Overlays {...view} />
    </Screen>
  );
}

/** What may lie over either view. */
function Overlays({ worklist, actions, state, places, chainOf }: WorklistView) {
  const { referenceData, sheet } = state;
  const closeSheet = () => worklist.change({ sheet: undefined });
  return (
    <>
      {state.firstDownload && <FirstDownloadModal />}
      {state.pendingDeletion && (
        <ConfirmDialog
          destructive
          title={t('deleteDraftTitle')}
          message={t(mayGiveUp(state.pendingDeletion) ? 'deleteCopyMessage' : 'deleteDraftMessage')}
          confirmLabel={t('deleteDraft')}
          onConfirm={actions.confirmDeleteDraft}
          onCancel={() => worklist.change({ pendingDeletion: undefined })}
        />
      )}
      {state.pendingReopen && (
        <ConfirmDialog
          title={t('reopenTitle')}
          message={t('reopenMessage')}
          confirmLabel={t('actionReopen')}
          onConfirm={actions.confirmReopen}
          onCancel={() => worklist.change({ pendingReopen: undefined })}
        />
      )}
      {state.pendingSending && (
        <ConfirmDialog
          destructive
          title={t('sendThisCopyTitle')}
          message={t('sendThisCopyMessage')}
          confirmLabel={t('sendThisCopy')}
          onConfirm={actions.confirmSending}
          onCancel={() => worklist.change({ pendingSending: undefined })}
        />
      )}
      <SitePickerSheet
        visible={sheet === 'site'}
        targets={places.start}
        recent={state.recentTarget}
        chainOf={chainOf}
        onPick={actions.startInterview}
        onClose={closeSheet}
      />
      <ProjectSheet
        visible={sheet === 'project'}
        projects={referenceData?.projects.map((entry) => entry.project) ?? []}
        selectedId={state.selectedProjectId}
        onPick={worklist.pickProject}
        onClose={closeSheet}
      />
    </>
  );
}
