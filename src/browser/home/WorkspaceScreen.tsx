/** By its mode the home page, a coder's or reviewer's queue, or one open case. */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { View } from 'react-native';
import type { WorkspaceMode } from '../../coding/contracts/workspace';
import { browserErrorText } from '../../kit/browserErrorText';
import { Button } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import type { AccessSummary } from '../../model/access';
import { ApiError } from '../../model/errors';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { ErrorCode } from '../../server/errorCodes';
import { takeTrainingRedirect, trainingAreas } from '../../server/training';
import { routeParam } from '../../shell/navigation';
import { openServerPage } from '../../shell/roles';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { useAppState } from '../session/appState';
import { loadBrowserSession } from '../session/browserSession';
import { deferred } from '../shell/DeferredScreen';
import { ErrorLine, Note } from '../shell/pageParts';
import { WebShell } from '../shell/WebShell';
import { Home } from './Home';

const QueueHost = deferred(async () => (await import('./QueueHost')).QueueHost);
const CaseHost = deferred(async () => (await import('./CaseHost')).CaseHost);

const MODES: readonly WorkspaceMode[] = ['coding', 'reviewing', 'view'];

function mayUseMode(access: AccessSummary, mode: WorkspaceMode, training: boolean): boolean {
  if (mode === 'view') return true;
  if (training) return trainingAreas(access).includes(mode === 'coding' ? 'coding' : 'review');
  return (mode === 'coding' ? ['coder', 'coding_tester'] : ['reviewer']).some((role) => access.roles.includes(role));
}

/** Rights can change at any time, so the page asks for them anew. The data is null while another user takes over. */
function useFreshSession(mode: WorkspaceMode | undefined) {
  const { bootstrap, reload } = useAppState();
  const userId = bootstrap?.user.user_id;
  return useLoad(
    userId ? [userId, mode] : null,
    async (isCurrent) => {
      const result = await loadBrowserSession();
      if (!result.authenticated) {
        throw new ApiError(result.actionCode ? 403 : 401, result.actionCode ?? ErrorCode.UNAUTHORIZED);
      }
      if (!isCurrent()) return null;
      const reloaded = reload();
      if (result.bootstrap.user.user_id === userId) return result.bootstrap;
      // Somebody else has signed in meanwhile; the app state takes them over, which loads again.
      await reloaded;
      return null;
    },
    { errorText: browserErrorText },
  );
}

export interface WorkspaceScreenProps {
  forcedMode?: WorkspaceMode | undefined;
  training?: boolean | undefined;
}

export function WorkspaceScreen({ forcedMode, training = false }: WorkspaceScreenProps) {
  const { bootstrap } = useAppState();
  const router = useRouter();
  const params = useLocalSearchParams();
  const vaSid = routeParam(params, 'vaSid')?.trim() || undefined;
  const named = MODES.find((name) => name === routeParam(params, 'mode'));
  // "View case" of a trainee's history: opened for coding, a case that nobody holds would close at once.
  const asked = training && vaSid && named === 'view' ? named : (forcedMode ?? named);
  /** None: the home page. */
  const mode = asked === 'view' && !vaSid ? undefined : asked;
  const { data: session, error, reload } = useFreshSession(mode);

  useEffect(() => {
    if (!mode && bootstrap && takeTrainingRedirect(bootstrap.access)) router.replace('/training');
  }, [mode, bootstrap, router]);

  if (!session) {
    return (
      <WebShell title={t('workspaceTitle')}>
        {error ? <ErrorLine>{error.text}</ErrorLine> : <Note>{t('loading')}</Note>}
        {error && (
          <Row>
            <Button label={t('retry')} onPress={reload} />
          </Row>
        )}
      </WebShell>
    );
  }
  if (!mode) return <Home session={session} />;
  if (!mayUseMode(session.access, mode, training)) return <Refusal session={session} mode={mode} />;
  if (vaSid) return <CaseHost session={session} mode={mode} vaSid={vaSid} training={training} />;
  return <QueueHost session={session} mode={mode === 'reviewing' ? mode : 'coding'} training={training} />;
}

function Refusal({ session: { user, access }, mode }: { session: ClientBootstrap; mode: WorkspaceMode }) {
  const router = useRouter();
  const styles = useUiStyles();
  const open = (path: string) => () => openServerPage(user.user_id, path);
  return (
    <WebShell title={t('workspaceTitle')}>
      <ContextualHelpBanner screen={mode === 'reviewing' ? 'reviewing' : 'coding'} />
      <View style={styles.card}>
        <ErrorLine>{t('serverForbidden')}</ErrorLine>
        <Note>{t('codingReviewPending')}</Note>
        <Row>
          <Button kind="secondary" size="sm" label={t('home')} onPress={() => router.replace('/workspace')} />
          <Button kind="secondary" size="sm" label={t('homeOpenHelp')} onPress={open('/help/coding-workflow')} />
          {access.demo_coding.available && (
            <Button size="sm" label={t('homePracticeDemoCoding')} onPress={open('/help/demo-coding')} />
          )}
        </Row>
      </View>
    </WebShell>
  );
}

export const CodingScreen = () => <WorkspaceScreen forcedMode="coding" />;
export const ReviewingScreen = () => <WorkspaceScreen forcedMode="reviewing" />;
export const TrainingCodingScreen = () => <WorkspaceScreen forcedMode="coding" training />;
export const TrainingReviewScreen = () => <WorkspaceScreen forcedMode="reviewing" training />;
