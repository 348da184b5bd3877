import { useEffect, useId, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { MenuChoiceRow } from '../../kit/choices';
import { Icon, icons } from '../../kit/icons';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import { useUiLanguages } from '../../server/uiPacks';
import { useAppState } from '../session/appState';

export function UiLanguageSwitcher() {
  const { uiLocale, chooseUiLocale } = useAppState();
  return (
    <LanguageMenu
      id="ui-language"
      idSuffix={`-${useId()}`}
      name={t('appLanguage')}
      languages={useUiLanguages()}
      current={uiLocale}
      onSelect={(code) => chooseUiLocale(code).then(() => true)}
    />
  );
}

interface LanguageMenuProps {
  /** The start of its element ids. */
  id: string;
  idSuffix?: string;
  name: string;
  languages: readonly { code: string; label: string; language?: string | undefined }[];
  current: string;
  busy?: boolean;
  /** The menu closes when this gives true. */
  onSelect(code: string): Promise<boolean>;
}

export function LanguageMenu({
  id,
  idSuffix = '',
  name,
  languages,
  current,
  busy = false,
  onSelect,
}: LanguageMenuProps) {
  const { ui } = useTheme();
  const [open, setOpen] = useState(false);
  const [menuId, triggerId] = [`${id}-menu${idSuffix}`, `${id}-trigger${idSuffix}`];

  const close = useStableCallback(() => {
    setOpen(false);
    document.getElementById(triggerId)?.focus();
  });
  useEffect(() => {
    if (!open) return;
    const onKey = ({ key }: KeyboardEvent) => key === 'Escape' && close();
    const onPointer = ({ target }: Event) => !document.getElementById(menuId)?.contains(target as Node) && close();
    document.addEventListener('keydown', onKey);
    document.addEventListener('pointerdown', onPointer);
    return () => {
      document.removeEventListener('keydown', onKey);
      document.removeEventListener('pointerdown', onPointer);
    };
  }, [open, menuId, close]);

  return (
    <View id={menuId}>
      <Touchable
        id={triggerId}
        accessibilityLabel={name}
        accessibilityHint={languages.find(({ code }) => code === current)?.label ?? current}
        accessibilityState={{ expanded: open, busy }}
        // Not `disabled`: it has to take the focus back when the menu closes.
        onPress={() => busy || setOpen(!open)}
        style={[sheet.button, open && { backgroundColor: ui.accent }]}
      >
        {/* "文A" as a drawing: many computers have no font for its first letter. */}
        <Icon name={icons.language} size={24} color={ui.primary} />
      </Touchable>
      {open && (
        <View
          role="radiogroup"
          aria-label={name}
          style={[sheet.popover, { backgroundColor: ui.popover, borderColor: ui.border, boxShadow: ui.shadow }]}
        >
          {languages.map(({ code, label, language }) => (
            <MenuChoiceRow
              key={code}
              label={label}
              language={language}
              selected={code === current}
              disabled={busy}
              onPress={() =>
                onSelect(code).then(
                  (done) => done && close(),
                  () => {},
                )
              }
            />
          ))}
        </View>
      )}
    </View>
  );
}

const sheet = StyleSheet.create({
  button: {
    minWidth: controls.minHeight,
    minHeight: controls.minHeight,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.lg,
  },
  popover: {
    position: 'absolute',
    top: controls.minHeight + spacing.xxs,
    right: 0,
    minWidth: 200,
    padding: spacing.xxs,
    borderWidth: 1,
    borderRadius: radius.lg,
  },
});
