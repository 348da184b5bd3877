/** The header's way to another app language, for people who cannot read the current one. */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAppState } from '../../app-state/appState';
import { Icon, icons } from '../../kit/icons';
import { ModalWindow } from '../../kit/ModalWindow';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useUiLanguages } from '../../server/uiPacks';
import { LANGUAGE_LIST_FROM, LanguageChoices, LanguageSheet, type LanguageSheetProps } from './LanguageSheet';

/**
 * Added to the top safe-area inset to place the menu. With an inset of 24 its top edge lies at 24
 * + 52 = 76, and on a device without an inset at 52.
 */
const BELOW_HEADER = 52;

export function LanguageButton({ color }: { color: string }) {
  const { uiLocale, chooseUiLocale } = useAppState();
  const languages = useUiLanguages();
  const [open, setOpen] = useState(false);
  // An app language that is not in the list falls back to the first entry. An empty list leaves
  // this undefined, so the label below reads it with ?. and an empty default.
  const current = languages.find(({ code }) => code === uiLocale) ?? languages[0];
  // Both components take LanguageSheetProps, so the one element below serves either. Three
  // languages open the small menu, four open the sheet.
  const Choice = languages.length >= LANGUAGE_LIST_FROM ? LanguageSheet : LanguageMenu;

  // Closes first and for any choice, so tapping the language already in use just dismisses the
  // list. Only a different code reaches chooseUiLocale.
  function choose(code: string): void {
    setOpen(false);
    // The language has changed at once; a choice that could not be stored lasts until the app ends.
    if (code !== uiLocale) chooseUiLocale(code).catch(() => {});
  }
  return (
    <>
      <Touchable
        accessibilityLabel={t('appLanguageMenu', { language: current?.label ?? '' })}
        accessibilityState={{ expanded: open }}
        onPress={() => setOpen(true)}
        style={sheet.button}
      >
        <Icon name={icons.language} size={24} color={color} />
      </Touchable>
      <Choice
        visible={open}
        title={t('appLanguage')}
        languages={languages}
        value={uiLocale}
        onChoose={choose}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

/** For a few languages: a small menu under the button. */
function LanguageMenu({ visible, title, languages, value, onChoose, onClose }: LanguageSheetProps) {
  const { ui, typography } = useTheme();
  const insets = useSafeAreaInsets();
  // Has to stay below the two hooks: React needs the same hooks in the same order on each render,
  // whether the menu is open or not. The full-size Pressable comes before the menu in the window,
  // so a tap beside the menu closes it while a tap on a row still reaches that row.
  if (!visible) return null;
  return (
    <ModalWindow label={title} onClose={onClose}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t('cancel')}
        onPress={onClose}
        style={StyleSheet.absoluteFill}
      />
      <View
        accessibilityRole="menu"
        accessibilityLabel={title}
        style={[
          sheet.menu,
          { top: insets.top + BELOW_HEADER, backgroundColor: ui.popover, borderColor: ui.border, boxShadow: ui.shadow },
        ]}
      >
        <Text style={[typography.caption, sheet.caption, { color: ui.mutedForeground }]}>{title}</Text>
        <LanguageChoices role="menuitem" languages={languages} value={value} onChoose={onChoose} />
      </View>
    </ModalWindow>
  );
}

const sheet = StyleSheet.create({
  button: {
    minWidth: controls.minHeight,
    minHeight: controls.minHeight,
    alignItems: 'center',
    justifyContent: 'center',
  },
  menu: {
    position: 'absolute',
    right: spacing.xs,
    minWidth: 200,
    padding: spacing.xxs,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: radius.lg,
  },
  caption: { paddingHorizontal: spacing.sm, paddingVertical: spacing.xs },
});
