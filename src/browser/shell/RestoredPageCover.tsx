import { StyleSheet, View } from 'react-native';
import { ModalWindow } from '../../kit/ModalWindow';
import { Button } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useAppState } from '../session/appState';
import { ErrorLine, Note } from './pageParts';

/**
 * Hides a page that "Back" brought out of the browser's cache, with its open dialogs, until it is known whose it is:
 * somebody else may sit here now. Its own user finds it as it was.
 */
export function RestoredPageCover() {
  const { restored, error, reload } = useAppState();
  const { ui } = useTheme();
  const styles = useUiStyles();
  if (!restored) return null;
  return (
    <ModalWindow label={t('appName')} animation="none" onClose={() => {}}>
      <View testID="restored-page-cover" style={[sheet.cover, { backgroundColor: ui.page }]}>
        <View style={[styles.card, sheet.card]}>
          {error ? (
            <>
              <ErrorLine>{error}</ErrorLine>
              <Button label={t('retry')} onPress={reload} />
            </>
          ) : (
            <Note>{t('loading')}</Note>
          )}
        </View>
      </View>
    </ModalWindow>
  );
}

const sheet = StyleSheet.create({
  cover: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.md },
  card: { width: '100%', maxWidth: 480, gap: spacing.md },
});
