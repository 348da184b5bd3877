/** A supervisor corrects a submitted interview. Nothing of it is stored on the phone. */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { ActivityIndicator } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { RedirectHome } from '../../app-state/goHome';
import { useAccount } from '../../app-state/useAccount';
import { previewItem, RevisionForm } from '../../interview/revision/RevisionForm';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { Notice } from '../../kit/phone/phoneLists';
import { Screen } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { useIsOffline } from '../../server/network';
import { goBack } from '../../shell/goBack';
import { routeParam } from '../../shell/navigation';
import { type CorrectionInput, useCorrection, useCorrectionLoading } from './useSupervisorRevision';

const PARAMS = ['userId', 'draftId', 'vaSid', 'projectId', 'siteId'];

export function SupervisorRevision() {
  const { holdRefresh } = useAppState();
  const offline = useIsOffline();
  const router = useRouter();
  const params = useLocalSearchParams();
  const [userId = '', draft_id, va_sid, project_id, site_id] = PARAMS.map((name) => routeParam(params, name));
  const account = useAccount(userId);
  const isComplete = account && draft_id && va_sid && project_id && site_id;
  const { data, error, loading, reload, loadWith } = useCorrectionLoading(
    userId,
    isComplete ? { draft_id, va_sid, project_id, site_id } : undefined,
  );
  useEffect(holdRefresh, [holdRefresh]);

  if (!account) return <RedirectHome />;
  const onLeave = () => goBack(router, account);
  if (data && !error && !loading) {
    const onUnreadable = (failure: Error) => void loadWith(() => Promise.reject(failure));
    return <CorrectionForm {...{ userId, onLeave, onUnreadable }} correction={data} />;
  }
  return (
    <Screen title={t('supervisionEditInterview')}>
      {offline && <Notice tone="warning">{t('supervisionNeedsConnection')}</Notice>}
      {!error && !offline && <ActivityIndicator accessibilityLabel={t('loading')} />}
      <ErrorText text={error?.text} />
      {error && <Button label={t('refresh')} onPress={() => void reload()} />}
      <Button kind="secondary" label={t('cancel')} onPress={onLeave} />
    </Screen>
  );
}

function CorrectionForm(input: CorrectionInput) {
  const { interview, display, store, initialData, name } = input.correction;
  const { form, isUnsent, busy, complete, back, leaveDialog } = useCorrection(input);
  const title = t('supervisionEditInterview');
  return (
    <RevisionForm
      {...{ form, title, name, display, store, initialData, busy }}
      label={title}
      draftId={interview.draft_id}
      saveState={isUnsent ? 'unsaved' : 'saved'}
      menuItems={[previewItem(form)]}
      onBack={back}
      onComplete={complete}
    >
      {leaveDialog && (
        <ConfirmDialog
          title={t('supervisionEditLeaveTitle')}
          message={t('supervisionEditLeaveMessage')}
          confirmLabel={t('leaveAnyway')}
          cancelLabel={t('stay')}
          {...leaveDialog}
        />
      )}
    </RevisionForm>
  );
}
