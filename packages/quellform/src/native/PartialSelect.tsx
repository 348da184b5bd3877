/** The phone's list for one part of a date: a button that opens all choices, and a field to type a year directly. */
import { useState } from 'react';
import {
  Modal,
  Pressable,
  ScrollView,
  type StyleProp,
  StyleSheet,
  Text,
  TextInput,
  useColorScheme,
  View,
  type ViewStyle,
} from 'react-native';
import { foldDigits } from '../controls/numberText';
import type { SelectElementProps, SelectOption } from '../controls/types';
import { fieldScrolling } from '../form/scrolling';
import { defaultDarkFormTheme, defaultFormTheme, type FormTheme, useFormTheme } from '../theme/theme';
import { applyNativeTheme } from '../theme/themeBridge';

/** The form's theme; outside a form, the built-in one for the phone's colour scheme. */
const useColours = (): FormTheme => {
  // Asked for even inside a form, where the answer goes unused, because hooks must run in the same
  // order on every render. A phone without a preference gets the light theme.
  const dark = useColorScheme() === 'dark';
  return useFormTheme() ?? (dark ? defaultDarkFormTheme : defaultFormTheme);
};

interface OptionListProps extends SelectElementProps {
  /**
   * What the list draws, in place of `options`: the empty choice first, then the others.
   */
  entries: readonly SelectOption[];
  colours: FormTheme;
  onClose: () => void;
}

/**
 * Mounted only while the list is open, so the typed field starts blank each time. The field keeps
 * its own text, and `type` merely watches it for a year that can be chosen.
 */
function OptionList({ entries, colours, onClose, ...props }: OptionListProps) {
  const { value, onValueChange, typedEntry = false, disabled = false, accessibilityLabel, testID = '' } = props;
  // Both ways of choosing end here. The typed field isn't itself disabled, so this check is what
  // stops a year typed into a disabled control. The value is reported before the list closes.
  const choose = (chosen: string) => {
    if (disabled) return;
    onValueChange(chosen);
    onClose();
  };
  // Runs on every keystroke and chooses as soon as the text is a year on offer, with no button to
  // confirm. Digits of other scripts are folded first, so "२०२४" finds the entry "2024".
  const type = (typed: string) => {
    const year = foldDigits(typed);
    // Asking for four digits also keeps out the empty text: the empty choice is an entry too, and
    // clearing the field would otherwise match it and wipe the answer.
    if (/^\d{4}$/.test(year) && entries.some((entry) => entry.value === year)) choose(year);
  };
  const text = applyNativeTheme(styles.text, colours);
  return (
    <Modal transparent animationType="fade" accessibilityLabel={accessibilityLabel} onRequestClose={onClose}>
      <View style={styles.screen}>
        <Pressable
          role="button"
          aria-label="Close options"
          testID={`${testID}-backdrop`}
          onPress={onClose}
          style={[StyleSheet.absoluteFill, { backgroundColor: colours.scrim }]}
        />
        <View
          testID={`${testID}-surface`}
          style={[styles.surface, { backgroundColor: colours.surface, borderColor: colours.border }]}
        >
          {typedEntry && (
            <TextInput
              aria-label={accessibilityLabel}
              autoCorrect={false}
              keyboardType="number-pad"
              maxLength={4}
              placeholder="YYYY"
              placeholderTextColor={colours.textMuted}
              testID={`${testID}-typed`}
              onChangeText={type}
              style={[styles.typed, text, { color: colours.text, borderColor: colours.borderStrong }]}
            />
          )}
          <ScrollView {...fieldScrolling} testID={`${testID}-options`}>
            {entries.map((entry) => (
              <Pressable
                key={entry.value}
                role="button"
                aria-selected={entry.value === value}
                disabled={disabled}
                testID={`${testID}-option-${entry.value || 'empty'}`}
                onPress={() => choose(entry.value)}
                style={[styles.option, entry.value === value && { backgroundColor: colours.primarySoft }]}
              >
                <Text style={[text, { color: colours.text }]}>{entry.label}</Text>
              </Pressable>
            ))}
          </ScrollView>
        </View>
      </View>
    </Modal>
  );
}

/**
 * Keeps only whether the list is open. The value belongs to the caller, so a choice shows on the
 * button once it comes back through `value`.
 */
export function PartialSelect(props: SelectElementProps) {
  const { value, options, emptyOptionLabel = '', disabled = false, accessibilityLabel, style, testID } = props;
  const colours = useColours();
  const [open, setOpen] = useState(false);
  // The empty choice appears exactly once and in front, whether or not the options bring their
  // own; theirs is dropped along with its label. Options of "", "2023" and "2024" thus make three
  // entries, not four.
  const entries = [{ value: '', label: emptyOptionLabel }, ...options.filter((option) => option.value !== '')];
  // Undefined for a value that isn't on offer, such as 1900 in a list that starts at 2023. The
  // button then shows the empty label in the muted colour, while the caller's value stays as it
  // is.
  const chosen = entries.find((entry) => entry.value === value)?.label;
  const text = applyNativeTheme(styles.text, colours);
  return (
    <>
      <Pressable
        role="button"
        aria-label={accessibilityLabel}
        accessibilityValue={{ text: chosen || emptyOptionLabel }}
        aria-disabled={disabled}
        aria-expanded={open}
        disabled={disabled}
        hitSlop={{ top: 9, bottom: 9, left: 12, right: 12 }}
        testID={testID}
        onPress={() => setOpen((before) => !before)}
        style={[styles.button, applyNativeTheme(style, colours) as StyleProp<ViewStyle>]}
      >
        <Text numberOfLines={1} style={[text, styles.chosen, { color: chosen ? colours.text : colours.textMuted }]}>
          {chosen || emptyOptionLabel}
        </Text>
        <Text aria-hidden style={{ color: colours.textMuted }}>
          ▾
        </Text>
      </Pressable>
      {open && <OptionList {...props} entries={entries} colours={colours} onClose={() => setOpen(false)} />}
    </>
  );
}

/**
 * Theme colours are added at render, when the theme is known. The button is 26 high and its
 * hitSlop adds 9 above and 9 below, which makes 44 to touch. A long label shrinks so that the
 * arrow keeps its place.
 */
const styles = StyleSheet.create({
  text: { fontSize: 16 },
  button: { minHeight: 26, flexDirection: 'row', alignItems: 'center', gap: 4 },
  chosen: { flexShrink: 1 },
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  surface: {
    width: '90%',
    maxWidth: 420,
    maxHeight: '80%',
    borderWidth: 1,
    borderRadius: 12,
    overflow: 'hidden',
    elevation: 8,
    boxShadow: '0 4px 16px rgba(0, 0, 0, 0.25)',
  },
  typed: { minHeight: 48, margin: 12, borderWidth: 1, borderRadius: 8, paddingHorizontal: 12 },
  option: { minHeight: 48, justifyContent: 'center', paddingHorizontal: 16 },
});
