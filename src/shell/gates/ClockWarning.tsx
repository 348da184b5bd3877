/** Interviews are stamped with the phone's time, so a phone that is far off is warned about, and at the worst stopped. */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useKeyboardOpen } from '../../kit/phone/keyboard';
import { Button } from '../../kit/phone/phoneControls';
import { Notice } from '../../kit/phone/phoneLists';
import { Row, Screen, useUiStyles } from '../../kit/phone/ui';
import { useShell } from '../../kit/shellContext';
import { spacing, useTheme } from '../../kit/theme/theme';
import { useAction } from '../../kit/useAction';
import { formatWhen } from '../../language/dateText';
import { t } from '../../language/i18n';
import * as dialogs from '../../platform/dialogs';
import { forgetPhoneClock, recheckPhoneClock, usePhoneClock } from '../../server/phoneClock';
import { clockMessage } from './clockText';

export const openDateSettings = (): Promise<void> =>
  dialogs
    .openDateSettings()
    .catch(dialogs.openAppSettings)
    .catch(() => {});

/** Far from any network only the user can tell, and a clock that was set right must not keep stopping the work. */
const askWhetherRight = () =>
  dialogs.showAlert(t('clockAskTitle'), t('clockAskBody', { now: formatWhen(new Date().toISOString()) }), [
    { text: t('clockOpenSettings'), onPress: () => void openDateSettings() },
    { text: t('clockIsRight'), onPress: () => void forgetPhoneClock().catch(() => {}) },
  ]);

/** On the band, buttons in the usual colours would drown in its ground. */
function ClockActions({ onBand = false }: { onBand?: boolean }) {
  const { colors } = useTheme();
  const { server } = useShell();
  const { busy, run } = useAction();
  const [failed, setFailed] = useState(false);

  async function recheck(): Promise<void> {
    if (!server) return;
    await run(async () => {
      const isMeasured = await recheckPhoneClock(server);
      setFailed(!isMeasured);
      if (!isMeasured) askWhetherRight();
    });
  }
  return (
    <>
      <Row>
        <Button
          label={t('clockOpenSettings')}
          {...(onBand && { labelColor: colors.warning, style: { backgroundColor: colors.onAccent } })}
          onPress={() => void openDateSettings()}
        />
        <Button
          kind="secondary"
          {...(onBand && { labelColor: colors.onAccent, style: [sheet.outlined, { borderColor: colors.onAccent }] })}
          label={t('clockRecheck')}
          loading={busy}
          disabled={busy || !server}
          onPress={() => void recheck()}
        />
      </Row>
      {failed && <Notice tone="error">{t('clockRecheckFailed')}</Notice>}
    </>
  );
}

/**
 * A band below the header, on every screen of an account with a server. It makes room for the keyboard: on a small phone
 * with large text nothing would be left of the field that is being filled in.
 */
export function ClockWarning() {
  const { server, header } = useShell();
  const { clock, level } = usePhoneClock();
  const keyboardOpen = useKeyboardOpen();
  const insets = useSafeAreaInsets();
  const { colors, typography } = useTheme();
  if (!server || !clock || level === 'ok' || keyboardOpen) return null;
  return (
    <View
      accessibilityRole="alert"
      style={[sheet.band, { paddingTop: spacing.sm + (header ? 0 : insets.top), backgroundColor: colors.warning }]}
      testID="clock-warning"
    >
      <Text style={[typography.body, { color: colors.onAccent }]}>{clockMessage(clock)}</Text>
      <ClockActions onBand />
    </View>
  );
}

/** Covers a screen on which times are recorded; the screen keeps what was typed. */
export function ClockBlock() {
  const { server } = useShell();
  const { clock } = usePhoneClock();
  const { ui } = useTheme();
  const styles = useUiStyles();
  if (!server || !clock) return null;
  return (
    <View style={[StyleSheet.absoluteFill, { backgroundColor: ui.page }]} accessibilityViewIsModal testID="clock-block">
      <Screen title={t('clockBlockTitle')}>
        <Notice tone="warning">{clockMessage(clock)}</Notice>
        <Text style={styles.text}>{t('clockBlockBody')}</Text>
        <ClockActions />
      </Screen>
    </View>
  );
}

const sheet = StyleSheet.create({
  outlined: { backgroundColor: 'transparent', borderWidth: 1 },
  band: { gap: spacing.xs, paddingHorizontal: spacing.md, paddingBottom: spacing.sm },
});
