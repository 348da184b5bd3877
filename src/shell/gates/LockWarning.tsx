import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAppState } from '../../app-state/appState';
import { LOCK_WARNING_MS } from '../../app-state/autoLock';
import { TextLink } from '../../kit/phone/phoneControls';
import { Notice } from '../../kit/phone/phoneLists';
import { useShell } from '../../kit/shellContext';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';

/** Shortly before an idle phone locks itself. */
export function LockWarning() {
  const { lockWarning, activity } = useAppState();
  const { header } = useShell();
  const insets = useSafeAreaInsets();
  if (!lockWarning) return null;
  return (
    <View style={{ paddingHorizontal: spacing.md, paddingTop: spacing.xs + (header ? 0 : insets.top) }}>
      <Notice
        tone="warning"
        testID="lock-warning"
        action={<TextLink label={t('lockWarningStay')} onPress={activity} />}
      >
        {t('lockWarningText', { seconds: LOCK_WARNING_MS / 1000 })}
      </Notice>
    </View>
  );
}
