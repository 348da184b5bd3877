/** A warning for browsers that lay some screens out wrongly. */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { t } from '../language/i18n';
import { ConfirmDialog } from './ConfirmDialog';
import { Icon, icons } from './icons';
import { Touchable } from './Touchable';
import { controls, useTheme } from './theme/theme';

/** Judged by the youngest style feature that the screens rely on; the phone has no such test. */
export function outdatedBrowser(): boolean {
  // The cast makes every step optional, as CSS and its supports function exist only in browsers.
  const styles = (globalThis as { CSS?: { supports?: (property: string, value: string) => boolean } }).CSS;
  // Where nothing can be asked, the answer is false, so no warning is due. Otherwise a browser
  // that refuses the dvh unit counts as outdated.
  return styles?.supports ? !styles.supports('height', '100dvh') : false;
}

/**
 * Draws the warning button without testing the browser itself; whoever renders it decides with
 * outdatedBrowser.
 */
export function OutdatedBrowserNotice() {
  const { colors } = useTheme();
  const [open, setOpen] = useState(false);
  // There is nothing to decide here, so the OK button and the back key both just close the dialog.
  const close = () => setOpen(false);
  return (
    <>
      <Touchable
        accessibilityLabel={t('outdatedBrowserTitle')}
        hitSlop={8}
        onPress={() => setOpen(true)}
        style={sheet.button}
        testID="outdated-browser-warning"
      >
        <Icon name={icons.warning} size={26} color={colors.warning} />
      </Touchable>
      {open && (
        <ConfirmDialog
          title={t('outdatedBrowserTitle')}
          message={t('outdatedBrowserWarning')}
          confirmLabel={t('ok')}
          cancelLabel={null}
          onConfirm={close}
          onCancel={close}
        />
      )}
    </>
  );
}

const sheet = StyleSheet.create({
  button: {
    width: controls.minTouchTarget,
    height: controls.minTouchTarget,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
