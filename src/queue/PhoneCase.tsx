/** A server's case on the phone. Loaded through `import()`, as it brings the editors and the form's controls along. */
import { useRouter } from 'expo-router';
import { useMemo } from 'react';
import { useAppState } from '../app-state/appState';
import { assertIcd11DorisEnabled, useIcd11DorisPreference } from '../app-state/icd11Doris';
import type { WorkspaceMode } from '../coding/contracts/workspace';
import type { AccountRecord } from '../model/account';
import { CaseWorkspaceScreen } from '../workspace/CaseWorkspaceScreen';
import { DorisPanel } from '../workspace/certificate/DorisPanel';
import { AttachmentMedia } from '../workspace/media/AttachmentMedia';
import { usePhoneDesk } from './phoneDesk';

interface PhoneCaseProps {
  account: AccountRecord;
  vaSid: string;
  mode: WorkspaceMode;
  training: boolean;
}

export function PhoneCase({ account, vaSid, mode, training }: PhoneCaseProps) {
  const router = useRouter();
  const userId = account.user_id;
  const { api, request } = usePhoneDesk(account, mode, training ? 'standard' : undefined);
  const identity = useMemo(() => ({ vaSid, mode }), [vaSid, mode]);
  const { holdRefresh } = useAppState();
  const preference = useIcd11DorisPreference();
  // A reviewer who does not code has no coding queue to return to from a read-only case.
  const isReviewer = mode === 'reviewing' || (mode === 'view' && !account.coding_access && account.reviewing_access);
  const queue = training ? '/training/coding' : isReviewer ? '/reviewing' : '/coding';
  return (
    <CaseWorkspaceScreen
      identity={identity}
      api={api}
      owner={{ userId, role: training ? `training ${mode}` : mode }}
      icd11DorisEnabled={preference.ready ? preference.enabled : undefined}
      onIcd11DorisOpenSettings={() => router.dismissTo({ pathname: '/settings', params: { userId } })}
      assertIcd11DorisEnabled={assertIcd11DorisEnabled}
      onExit={() => router.dismissTo({ pathname: queue, params: { userId } })}
      onWork={holdRefresh}
      renderDoris={(workspace, onSaved, onDone, guarded) => (
        <DorisPanel
          workspace={workspace}
          identity={identity}
          api={guarded}
          request={request}
          onSaved={onSaved}
          onDone={onDone}
        />
      )}
      renderMedia={(path, renderImage) => (
        <AttachmentMedia
          identity={identity}
          attachmentPath={path}
          userId={userId}
          training={training}
          renderImage={renderImage}
        />
      )}
    />
  );
}
