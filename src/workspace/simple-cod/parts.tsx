/** The boxes and labels of the simple cause-of-death panel. */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { BulletItem } from '../../kit/choices';
import { resultStop } from '../../kit/desk/arrowKeys';
import { CardInput } from '../../kit/phone/CardInput';
import { Field } from '../../kit/phone/Field';
import type { TextFieldProps } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';

export const Headline = ({ children }: { children: string }) => (
  <Text {...heading(2)} style={useUiStyles().headline}>
    {children}
  </Text>
);

export function RequiredLabel({ label }: { label: string }) {
  const styles = useUiStyles();
  const { ui } = useTheme();
  return (
    <Text style={styles.fieldLabel}>
      {label}
      <Text style={{ color: ui.destructiveText }}> *</Text>
    </Text>
  );
}

export const TintedBox = ({ children, testID }: { children: ReactNode; testID?: string }) => (
  <View testID={testID} style={[sheet.box, useUiStyles().secondary]}>
    {children}
  </View>
);

/** Small print in a tinted box, where the muted colour has too little contrast. */
export function TintedHint({ children }: { children: string }) {
  const { ui } = useTheme();
  return <Text style={[useUiStyles().muted, { color: ui.foreground }]}>{children}</Text>;
}

export function Notice({ title, items }: { title?: string; items: string[] }) {
  const styles = useUiStyles();
  const { typography } = useTheme();
  return (
    <TintedBox>
      {title ? <Text style={styles.fieldLabel}>{title}</Text> : null}
      {items.length === 1 ? (
        <Text style={[styles.text, typography.subhead]}>{items[0]}</Text>
      ) : (
        items.map((item) => (
          <BulletItem key={item} textStyle={typography.subhead}>
            {item}
          </BulletItem>
        ))
      )}
    </TintedBox>
  );
}

export function SummaryCard({ title, rows }: { title: string; rows: [label: string, value: string][] }) {
  const styles = useUiStyles();
  return (
    <TintedBox>
      <TintedHint>{title}</TintedHint>
      {rows.map(([label, value]) => (
        <View key={label}>
          <TintedHint>{label}</TintedHint>
          <Text style={styles.fieldLabel}>{value || '-'}</Text>
        </View>
      ))}
    </TintedBox>
  );
}

export function LongTextField({ label, required, ...input }: TextFieldProps & { label: string; required?: boolean }) {
  const styles = useUiStyles();
  return (
    <Field>
      {required ? <RequiredLabel label={label} /> : <Text style={styles.fieldLabel}>{label}</Text>}
      <CardInput multiline accessibilityLabel={label} {...input} style={sheet.longText} />
    </Field>
  );
}

export interface ResultLineProps {
  text: string;
  accessibilityLabel?: string;
  testID?: string;
  onPress: () => void;
}

export function ResultLine({ text, accessibilityLabel = text, testID, onPress }: ResultLineProps) {
  const styles = useUiStyles();
  const { ui } = useTheme();
  return (
    <Touchable
      {...resultStop}
      accessibilityLabel={accessibilityLabel}
      testID={testID}
      onPress={onPress}
      style={({ pressed }) => [sheet.result, { borderBottomColor: ui.separator }, pressed && styles.secondary]}
    >
      <Text style={styles.text}>{text}</Text>
    </Touchable>
  );
}

const sheet = StyleSheet.create({
  box: { gap: spacing.xxs, padding: spacing.sm, borderRadius: radius.md },
  longText: { minHeight: 80 },
  result: {
    minHeight: controls.minTouchTarget,
    justifyContent: 'center',
    padding: spacing.xs,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
});
