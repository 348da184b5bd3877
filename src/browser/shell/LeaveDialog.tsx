import { useSyncExternalStore } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { browserErrorText } from '../../kit/browserErrorText';
import { ModalWindow } from '../../kit/ModalWindow';
import { Button } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import {
  leaveCanSave,
  leaveDialogOpen,
  leavePage,
  leaveSaveFailed,
  saveAndLeave,
  stayOnPage,
  subscribeLeaveDialog,
} from './navigationGuard';

export const LeaveDialog = () => (useSyncExternalStore(subscribeLeaveDialog, leaveDialogOpen) ? <Question /> : null);

function Question() {
  const { ui } = useTheme();
  const styles = useUiStyles();
  const { busy, message, attempt } = useAction();
  return (
    <ModalWindow label={t('leaveTitle')} onClose={stayOnPage}>
      <View style={[sheet.backdrop, { backgroundColor: ui.scrim }]}>
        <View style={[styles.card, sheet.panel]}>
          <Text {...heading(2)} style={styles.headline}>
            {t('leaveTitle')}
          </Text>
          <Text style={styles.text}>{t(leaveSaveFailed() ? 'leaveBodyFailed' : 'leaveBody')}</Text>
          {message ? (
            <Text role="alert" style={styles.error}>
              {message}
            </Text>
          ) : null}
          <View style={sheet.choices}>
            <Button kind="secondary" label={t('leaveStay')} onPress={stayOnPage} />
            {leaveCanSave() && (
              <Button
                label={t(busy ? 'leaveSaving' : 'leaveSaveAndLeave')}
                disabled={busy}
                onPress={() => attempt(saveAndLeave, browserErrorText)}
              />
            )}
            <Button kind="danger" label={t('leaveWithoutSaving')} onPress={leavePage} />
          </View>
        </View>
      </View>
    </ModalWindow>
  );
}

const sheet = StyleSheet.create({
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.md },
  panel: { width: '100%', maxWidth: 400, padding: spacing.lg },
  choices: { gap: spacing.xs, marginTop: spacing.xxs },
});
