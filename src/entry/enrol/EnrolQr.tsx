/** Enrolling with a scanned code: the scanner, the question whether the server is right, the choice of a project. */
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import type { ScannedQr } from '../../accounts/accountServer';
import type { EnrolledProject } from '../../accounts/enrolment';
import { heading } from '../../kit/accessibility';
import { Icon, icons } from '../../kit/icons';
import { Button, TextLink } from '../../kit/phone/phoneControls';
import { Card, ErrorNotice, ListRow, Notice, SeparatedRows } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { askForCamera, cameraPermission, QrScanner } from '../../platform/camera';
import { openAppSettings } from '../../platform/dialogs';
import type { Enrolment } from './useEnrol';

export function ScanQr({ enrol }: { enrol: Enrolment }) {
  const styles = useUiStyles();
  const [allowed, setAllowed] = useState<boolean | null>(null);
  useEffect(() => {
    let dropped = false;
    cameraPermission().then(
      ({ granted }) => dropped || setAllowed(granted),
      () => dropped || setAllowed(false),
    );
    return () => {
      dropped = true;
    };
  }, []);

  async function allow(): Promise<void> {
    const { granted, canAskAgain } = await askForCamera();
    setAllowed(granted);
    // Refused for good, the system asks no more.
    if (!granted && !canAskAgain) await openAppSettings();
  }

  return (
    <Screen title={t('welcomeScanTitle')}>
      {allowed && <QrScanner style={sheet.camera} onCode={enrol.review} />}
      {allowed === false && <Button label={t('enrolAllowCamera')} onPress={() => void allow().catch(() => {})} />}
      <ErrorNotice text={enrol.errorAt('code')} />
      <TextLink label={t('cancel')} disabled={enrol.busy} onPress={() => enrol.open('menu')} />
      {enrol.busy && <Text style={styles.muted}>{t('enrolWorking')}</Text>}
    </Screen>
  );
}

export function ConfirmQr({ enrol, scanned }: { enrol: Enrolment; scanned: ScannedQr }) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  const enrolsOnly = scanned.kind === 'enroll';
  return (
    <Screen title={t('enrolTitle')}>
      <View style={sheet.accepted}>
        <View style={[sheet.badge, { backgroundColor: ui.successTint }]}>
          <Icon name={icons.accepted} color={ui.success} size={32} />
        </View>
        <Text {...heading(2)} style={styles.headline}>
          {t('enrolCodeAccepted')}
        </Text>
        <Text style={styles.muted}>{t('enrolCheckServer')}</Text>
      </View>
      <Card grouped>
        <SeparatedRows>
          {/* On a line of its own: a value beside its label is cut, and this one has to be read to its end. */}
          <ListRow label={t('enrolledServer')} secondary={new URL(scanned.server).host} />
          {enrolsOnly && <ListRow label={t('interviewProject')} secondary={scanned.project} />}
        </SeparatedRows>
      </Card>
      <Notice tone="warning">{t(enrolsOnly ? 'enrolConfirmHint' : 'enrolConfirmSignInHint')}</Notice>
      <Button label={t('enrolConfirm')} loading={enrol.busy} onPress={enrol.submitQr} />
      <TextLink label={t('cancel')} disabled={enrol.busy} onPress={enrol.dropScanned} />
      <ErrorNotice text={enrol.errorAt('code')} />
    </Screen>
  );
}

/** For users with more than one project: the one that the phone belongs to. */
export function ChooseProject({ enrol, projects }: { enrol: Enrolment; projects: readonly EnrolledProject[] }) {
  const styles = useUiStyles();
  return (
    <Screen title={t('chooseProject')}>
      <Text style={styles.muted}>{t('enrolChooseProjectHint')}</Text>
      <Card grouped>
        <SeparatedRows>
          {projects.map(({ project_id, name }) => (
            <ListRow
              key={project_id}
              label={name}
              secondary={project_id}
              disabled={enrol.busy}
              onPress={() => enrol.pickProject(project_id)}
            />
          ))}
        </SeparatedRows>
      </Card>
      <ErrorNotice text={enrol.errorAt('code')} />
      {enrol.busy && <Text style={styles.muted}>{t('enrolWorking')}</Text>}
    </Screen>
  );
}

const sheet = StyleSheet.create({
  camera: { height: 240, borderRadius: radius.lg, overflow: 'hidden' },
  accepted: { alignItems: 'center', gap: spacing.xs, paddingVertical: spacing.sm },
  badge: { width: 64, height: 64, borderRadius: radius.full, alignItems: 'center', justifyContent: 'center' },
});
