/** What the worklist says besides its lists: ways to other work, and what became of interviews that were sent. */
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { icons } from '../../kit/icons';
import { ModalWindow } from '../../kit/ModalWindow';
import { Button } from '../../kit/phone/phoneControls';
import { Card, DetailsChip, ListRow, SeparatedRows } from '../../kit/phone/phoneLists';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { SupervisionEntry, TrainingCodingEntry, TrainingNotice, TrainingOnboarding } from '../../shell/entryCards';
import { codingNoticeText } from '../../standalone/adoption';
import { CODING_NOT_SENT } from '../../sync/upload/codingReceipt';
import { Notice } from './interviewCards';
import type { OnlineCase } from './interviewListItems';
import { hasCopyForCoding, type PausedProject, type WorklistState } from './worklistState';

interface GoRowsProps {
  /** Absent where the user registers no deaths. */
  onRegister?: (() => void) | undefined;
  registerClosed: boolean;
  onRegisteredDeaths?: (() => void) | undefined;
}

export function GoRows({ onRegister, registerClosed, onRegisteredDeaths }: GoRowsProps) {
  if (!onRegister && !onRegisteredDeaths) return null;
  return (
    <Card grouped>
      <SeparatedRows icon>
        {onRegister && (
          <ListRow icon={icons.register} label={t('registerDeath')} disabled={registerClosed} onPress={onRegister} />
        )}
        {onRegisteredDeaths && (
          <ListRow icon={icons.interviews} label={t('myRegisteredDeaths')} onPress={onRegisteredDeaths} />
        )}
      </SeparatedRows>
    </Card>
  );
}

interface WorklistFooterProps {
  account: AccountRecord;
  state: WorklistState;
  onlineCases: readonly OnlineCase[];
  onDismissCoding: () => void;
  onDismissHistory: () => void;
}

export function WorklistFooter(props: WorklistFooterProps) {
  const { account, state, onlineCases, onDismissCoding, onDismissHistory } = props;
  const { user_id: userId } = account;
  const { selectedProjectId, trainingProject, codingNotices, canCodeNow, superseded, serverKept } = state;
  const isTraining = selectedProjectId !== undefined && selectedProjectId === trainingProject;
  /** Their own lines in the list say it already. */
  const toldInList = new Set(
    [...state.cases, ...onlineCases].flatMap((line) => (line.code_now ? [line.unique_id] : [])),
  );
  const stored = (uniqueId: string) => t('storedInterviewId', { uniqueId });
  return (
    <>
      {isTraining && <TrainingNotice />}
      {isTraining && account.training_pending && <TrainingOnboarding userId={userId} />}
      {isTraining && account.training_coding_access && <TrainingCodingEntry userId={userId} />}
      {!isTraining && account.supervision_access && <SupervisionEntry userId={userId} />}
      {state.draftConflict && <Notice text={t('draftConflictNotice')} />}
      {codingNotices.map(({ draftId, code, codingSha256 }) => (
        <View key={`${draftId} ${codingSha256}`} style={sheet.notice}>
          <Notice
            text={
              code === CODING_NOT_SENT
                ? t('codingNotSent')
                : `${t('standaloneCodingRefusedTitle')} ${codingNoticeText(code)}`
            }
          />
          {code !== CODING_NOT_SENT && <DetailsChip code={code} />}
        </View>
      ))}
      {codingNotices.length > 0 && hasCopyForCoding(state) && <Notice text={t('codingKeptHint')} />}
      {codingNotices.length > 0 && <Button size="sm" kind="secondary" label={t('dismiss')} onPress={onDismissCoding} />}
      {canCodeNow
        .filter((uniqueId) => !toldInList.has(uniqueId))
        .map((uniqueId) => (
          <Notice key={uniqueId} text={t('readyForCodeOnWeb')} />
        ))}
      {superseded.map((uniqueId) => (
        <Notice key={uniqueId} text={`${t('supersededInterviewNotice')} ${stored(uniqueId)}`} />
      ))}
      {serverKept
        .filter(({ uniqueId }) => !superseded.includes(uniqueId))
        .map(({ uniqueId, locked }) => {
          const texts = [t('submissionHistoryNotice'), locked && t('submissionLockedNotice'), stored(uniqueId)];
          return <Notice key={uniqueId} text={texts.filter(Boolean).join(' ')} />;
        })}
      {(superseded.length + serverKept.length > 0 || state.draftConflict) && (
        <Button size="sm" kind="secondary" label={t('dismiss')} onPress={onDismissHistory} />
      )}
      {state.pausedProjects.map((project) => (
        <PausedProjectNotice key={project.projectId} project={project} state={state} />
      ))}
    </>
  );
}

function PausedProjectNotice({ project, state }: { project: PausedProject; state: WorklistState }) {
  const { projectId, projectName, refusal } = project;
  const { drafts, registrations, actions, revisions, trainingProject } = state;
  const waiting = [...drafts, ...registrations, ...actions, ...revisions];
  const count = waiting.filter(({ project_id }) => project_id === projectId).length;
  const texts = [
    t('pausedProjectTitle', { name: projectName ?? projectId, count }),
    t(projectId === trainingProject ? 'trainingClosedKept' : 'pausedProjectReason'),
    refusal && t('pausedProjectRefused'),
  ];
  return (
    <View style={sheet.notice}>
      <Notice text={texts.filter(Boolean).join(' ')} />
      {refusal && <DetailsChip code={refusal.code ?? String(refusal.status)} />}
    </View>
  );
}

/** Covers the screen until the project is on the phone; nothing takes it away before. */
export function FirstDownloadModal() {
  const { ui, typography } = useTheme();
  return (
    <ModalWindow label={t('firstDownloadTitle')} onClose={() => {}}>
      <View style={[sheet.backdrop, { backgroundColor: ui.scrim }]}>
        <View
          accessibilityRole="alert"
          accessibilityLabel={t('firstDownloadTitle')}
          style={[sheet.dialog, { backgroundColor: ui.popover }]}
        >
          <ActivityIndicator aria-hidden size="large" color={ui.primary} />
          <Text {...heading(2)} style={[typography.headline, sheet.centred, { color: ui.popoverForeground }]}>
            {t('firstDownloadTitle')}
          </Text>
          <Text style={[typography.body, sheet.centred, { color: ui.popoverForeground }]}>
            {t('firstDownloadMessage')}
          </Text>
        </View>
      </View>
    </ModalWindow>
  );
}

const sheet = StyleSheet.create({
  notice: { gap: spacing.xs },
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.md },
  dialog: { width: '100%', maxWidth: 420, borderRadius: radius.lg, padding: spacing.lg, gap: spacing.md },
  centred: { textAlign: 'center' },
});
