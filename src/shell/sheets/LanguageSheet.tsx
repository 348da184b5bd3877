/** Choosing the language of the app itself. */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { MenuChoiceRow } from '../../kit/choices';
import { Icon, type IconName } from '../../kit/icons';
import { BottomSheet } from '../../kit/phone/BottomSheet';
import { SegmentedControl, useRowHeight } from '../../kit/phone/phoneControls';
import { ListRow } from '../../kit/phone/phoneLists';
import { useTheme } from '../../kit/theme/theme';
import { t, type UiLanguage } from '../../language/i18n';
import { useUiLanguages } from '../../server/uiPacks';

/** From this many languages on, they are offered in a sheet of their own. */
export const LANGUAGE_LIST_FROM = 4;

/**
 * A missing language or one without a reviewed value counts as not machine-translated, since
 * undefined says nothing about it. So 0.4 gives true, while 1, undefined and null give false.
 */
export const machineTranslated = (language: UiLanguage | null | undefined): boolean =>
  language?.reviewed !== undefined && language.reviewed < 1;

/**
 * Gives undefined rather than an empty string, because LanguageRow tests for undefined when it
 * picks the label's style.
 */
const translationNote = (language: UiLanguage | undefined): string | undefined =>
  machineTranslated(language) ? t('uiLanguageMachineTranslated') : undefined;

interface LanguageChoicesProps {
  languages: readonly UiLanguage[];
  /** The selected language's code. */
  value: string;
  onChoose: (code: string) => void;
  role?: 'menuitem' | undefined;
}

/**
 * Shared by the sheet here and the header's menu. It returns a bare array of rows, so the caller
 * supplies the container and its role, and passes menuitem when that container is a menu. The code
 * serves as React key and must therefore be unique in the list.
 */
export const LanguageChoices = ({ languages, value, onChoose, role }: LanguageChoicesProps) =>
  languages.map((language) => (
    <MenuChoiceRow
      key={language.code}
      role={role}
      label={language.label}
      language={language.language}
      detail={translationNote(language)}
      selected={language.code === value}
      onPress={() => onChoose(language.code)}
    />
  ));

/**
 * Also the props of the header's menu, which lets the button swap one for the other. The role is
 * left out because each container decides it for its own rows.
 */
export interface LanguageSheetProps extends Omit<LanguageChoicesProps, 'role'> {
  visible: boolean;
  title: string;
  onClose: () => void;
}

/**
 * Holds no state: the parent owns visible, and a choice closes the sheet only because the parent's
 * onChoose does so.
 */
export function LanguageSheet({ visible, title, languages, value, onChoose, onClose }: LanguageSheetProps) {
  return (
    <BottomSheet visible={visible} title={title} onClose={onClose}>
      <View accessibilityRole="radiogroup" accessibilityLabel={title} testID="language-sheet">
        <LanguageChoices languages={languages} value={value} onChoose={onChoose} />
      </View>
    </BottomSheet>
  );
}

interface UiLanguageRowProps {
  label: string;
  icon?: IconName | undefined;
  testID?: string | undefined;
}

/** The settings row for the app's language. */
export function UiLanguageRow(props: UiLanguageRowProps) {
  const { uiLocale, chooseUiLocale } = useAppState();
  const languages = useUiLanguages();
  return (
    <LanguageRow
      {...props}
      languages={languages}
      value={uiLocale}
      // The language has changed at once; a choice that could not be stored lasts until the app ends.
      onChoose={(code) => void chooseUiLocale(code).catch(() => {})}
    />
  );
}

/**
 * Takes the languages and the value as props instead of from the app state, so the row can be
 * rendered without a provider for that state.
 */
interface LanguageRowProps extends UiLanguageRowProps, Omit<LanguageChoicesProps, 'role'> {}

export function LanguageRow({ label, icon, testID, languages, value, onChoose }: LanguageRowProps) {
  const { ui, typography } = useTheme();
  const [open, setOpen] = useState(false);
  // Undefined when the value is not in the list. The row then shows no value and no note, but the
  // languages can still be chosen.
  const current = languages.find((language) => language.code === value);
  const note = translationNote(current);
  // Called before the branch on the number of languages, although only the short form uses the
  // result, so that the order of hooks stays the same when the list grows from three to four.
  const minHeight = useRowHeight(Boolean(note));
  // Serves both forms. Closing does nothing for the segmented control, which has no sheet.
  // Choosing the current value again is not passed on, so the parent hears of real changes only.
  const choose = (code: string) => {
    setOpen(false);
    if (code !== value) onChoose(code);
  };

  // The long form: a list row that opens the sheet. Its accessibility label joins the parts that
  // exist, for example "Language, MR, Machine-translated", and just "Language, EN" when there is
  // no note.
  if (languages.length >= LANGUAGE_LIST_FROM) {
    return (
      <>
        <ListRow
          testID={testID}
          icon={icon}
          label={label}
          secondary={note}
          value={current?.label}
          accessibilityLabel={[label, current?.label, note].filter(Boolean).join(', ')}
          onPress={() => setOpen(true)}
        />
        <LanguageSheet
          visible={open}
          title={label}
          languages={languages}
          value={value}
          onChoose={choose}
          onClose={() => setOpen(false)}
        />
      </>
    );
  }
  // The short form keeps the choice in the row itself, with the note under the label and the
  // languages as segments.
  return (
    <View style={[sheet.row, { minHeight }]} testID={testID}>
      {icon && (
        <View style={sheet.icon}>
          <Icon name={icon} size={24} color={ui.primary} />
        </View>
      )}
      <View style={[sheet.label, note !== undefined && sheet.noted]}>
        <Text style={[typography.body, { color: ui.foreground }]}>{label}</Text>
        {note ? <Text style={[typography.subhead, { color: ui.mutedForeground }]}>{note}</Text> : null}
      </View>
      <View style={sheet.control} testID="language-control">
        <SegmentedControl
          compact
          accessibilityLabel={label}
          options={languages.map(({ code, label: name, language }) => ({ value: code, label: name, language }))}
          value={value}
          onChange={choose}
        />
      </View>
    </View>
  );
}

/**
 * Wrapping follows the flex bases. With a note and no icon, label and control share a line from 16
 * + 80 + 12 + 200 + 16 = 324 points of width; an icon adds 24 + 4 + 12 = 40 to that. Below it the
 * control moves to the next line, where the automatic left margin keeps it at the end.
 */
const sheet = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    columnGap: 12,
    rowGap: 8,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  /** Lines the label up with those of the rows around it. */
  icon: { marginRight: 4 },
  label: { flexGrow: 1 },
  /** The note may take several lines, a single word must not. */
  noted: { flexBasis: 80, flexShrink: 1 },
  /** Where letters are large and the phone is small, the choice gets a line of its own. */
  control: { flexBasis: 200, flexGrow: 1, maxWidth: 240, marginLeft: 'auto' },
});
