/** What can still be recorded of an interview that was refused. Speaks the interview's language, not the app's. */
import { StyleSheet, Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { Button } from '../../kit/phone/phoneControls';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { translate } from '../../language/i18n';

/**
 * The panel holds no state of its own. Both choices come in as values and go out through
 * callbacks, so the caller has to pass the new value back for a press to show.
 */
interface RefusalPanelProps {
  /** The interview's language. */
  locale: string;
  /** Empty while nothing is chosen. */
  age: string;
  /**
   * Follows the same rule as the age: an empty string stands for no choice.
   */
  sex: string;
  onAge: (value: string) => void;
  onSex: (value: string) => void;
  onSave: () => void;
  onChangeConsent: () => void;
  onNew: () => void;
  /**
   * While true, the save button shows that it is loading and the other two buttons are disabled.
   * The choices themselves stay open to presses.
   */
  busy?: boolean | undefined;
}

/** The value and its label, or the label's text key. */
type Choice = { value: string; label: string } | { value: string; key: string };

/**
 * Ranges in digits carry a fixed label, the others a key that is looked up in the interview's
 * language. The values are what the callbacks receive, so changing one changes what the caller
 * gets.
 */
const AGE_GROUPS: readonly Choice[] = [
  { value: 'neonate', key: 'refusalPanelNeonate' },
  { value: 'child', key: 'refusalPanelChild' },
  { value: '15_49y', label: '15–49' },
  { value: '50_64y', label: '50–64' },
  { value: '65_plus', label: '65+' },
  { value: 'unknown', key: 'refusalPanelUnknown' },
];
/**
 * Shares the value 'unknown' with the age groups. They don't clash, as each list is drawn as its
 * own group with its own callback.
 */
const SEXES: readonly Choice[] = [
  { value: 'male', key: 'refusalPanelMale' },
  { value: 'female', key: 'refusalPanelFemale' },
  { value: 'unknown', key: 'refusalPanelUnknown' },
];

export function RefusalPanel({
  locale,
  age,
  sex,
  onAge,
  onSex,
  onSave,
  onChangeConsent,
  onNew,
  busy = false,
}: RefusalPanelProps) {
  const { ui, typography } = useTheme();
  // Looks a text up in the locale that was passed in, which may differ from the app's language.
  const text = (key: string) => translate(locale, key);
  // Draws one titled radio group, used for age and for sex. It is called as a plain function and
  // not used as a component: a component defined in here would be a new type at each render, and
  // React would mount its buttons anew.
  const choices = (title: string, list: readonly Choice[], chosen: string, choose: (value: string) => void) => (
    <View style={sheet.group}>
      <Text style={[typography.subhead, { fontWeight: '600', color: ui.foreground }]}>{title}</Text>
      <View accessibilityRole="radiogroup" accessibilityLabel={title} style={sheet.choices}>
        {list.map((choice) => {
          // The check for a key also tells the compiler which of the two shapes it has.
          const label = 'key' in choice ? text(choice.key) : choice.label;
          // An empty string matches no entry, so nothing is marked before a choice.
          const selected = choice.value === chosen;
          // Pressing the marked entry clears it: with 'child' chosen, a second press on it calls
          // choose(''). That way a slip can be taken back without picking something else.
          return (
            <Touchable
              key={choice.value}
              accessibilityRole="radio"
              accessibilityLabel={label}
              accessibilityState={{ checked: selected }}
              onPress={() => choose(selected ? '' : choice.value)}
              style={({ pressed }) => [
                sheet.choice,
                {
                  borderWidth: selected ? 2 : 1,
                  borderColor: selected ? ui.primary : ui.input,
                  backgroundColor: selected ? ui.primaryTint : ui.card,
                },
                pressed && { opacity: 0.85 },
              ]}
            >
              <Text style={[typography.body, { color: ui.foreground, fontWeight: selected ? '600' : '400' }]}>
                {label}
              </Text>
            </Touchable>
          );
        })}
      </View>
    </View>
  );
  // The three buttons call back at once, whether or not an age and a sex were chosen; any such
  // check is up to the caller.
  return (
    <View style={sheet.panel}>
      <Text {...heading(2)} style={[typography.headline, { color: ui.foreground }]}>
        {text('refusalPanelTitle')}
      </Text>
      <Text style={[typography.body, { color: ui.mutedForeground }]}>{text('refusalPanelLead')}</Text>
      {choices(text('refusalPanelAgeGroup'), AGE_GROUPS, age, onAge)}
      {choices(text('refusalPanelSex'), SEXES, sex, onSex)}
      <View style={sheet.buttons}>
        <Button label={text('refusalPanelSave')} loading={busy} onPress={onSave} />
        <Button kind="secondary" label={text('refusalPanelChangeConsent')} disabled={busy} onPress={onChangeConsent} />
        <Button kind="secondary" label={text('refusalPanelNew')} disabled={busy} onPress={onNew} />
      </View>
    </View>
  );
}

/**
 * The minimum width keeps short labels such as 65+ easy to hit, and the choices wrap onto further
 * rows on a narrow screen.
 */
const sheet = StyleSheet.create({
  panel: { gap: spacing.md },
  group: { gap: spacing.xs },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs },
  choice: {
    minHeight: controls.minHeight,
    minWidth: 88,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    borderRadius: radius.md,
  },
  buttons: { gap: spacing.sm, paddingTop: spacing.xs },
});
