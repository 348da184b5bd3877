/** The small blocks that the administration pages share. */
import { type ReactNode, useEffect, useRef } from 'react';
import { type HostInstance, Pressable, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { heading } from '../kit/accessibility';
import { ModalWindow, type ModalWindowProps } from '../kit/ModalWindow';
import { Button, type ButtonProps, TextField, type TextFieldProps } from '../kit/phone/phoneControls';
import { useUiStyles } from '../kit/phone/ui';
import { spacing, useTheme } from '../kit/theme/theme';
import { t } from '../language/i18n';

interface BoxProps {
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
  testID?: string | undefined;
}

export const Stack = ({ style, ...box }: BoxProps) => <View {...box} style={[sheet.stack, style]} />;

export const SmallButton = (props: ButtonProps) => <Button kind="secondary" size="sm" style={sheet.small} {...props} />;

export function Input({ style, ...field }: TextFieldProps) {
  const { ui } = useTheme();
  return <TextField {...field} style={[sheet.input, { boxShadow: `inset 0 0 0 1px ${ui.input}` }, style]} />;
}

export function Line({ children, strong = false }: { children?: ReactNode; strong?: boolean }) {
  const { ui, typography } = useTheme();
  return <Text style={[typography.subhead, { color: ui.foreground }, strong && sheet.strong]}>{children}</Text>;
}

export const Subheading = ({ children }: { children?: ReactNode }) => (
  <Text {...heading(3)} style={useUiStyles().fieldLabel}>
    {children}
  </Text>
);

/** The outcome of an action, for screen readers too. Renders nothing without a text. */
export function Notice({ children }: { children?: string | undefined }) {
  const styles = useUiStyles();
  const line = useRef<HostInstance & Partial<Pick<Element, 'scrollIntoView'>>>(null);
  // The button that was pressed can be far below.
  useEffect(() => {
    if (children) line.current?.scrollIntoView?.({ block: 'nearest' });
  }, [children]);
  return children ? (
    <Text ref={line} role="alert" style={styles.text}>
      {children}
    </Text>
  ) : null;
}

/** A label above its controls. */
export function Group({ label, children, style }: BoxProps & { label: string }) {
  const styles = useUiStyles();
  return (
    <View role="group" aria-label={label} style={[sheet.group, style]}>
      <Text style={styles.muted}>{label}</Text>
      {children}
    </View>
  );
}

interface OverlayProps extends ModalWindowProps {
  /** Where the panel stands in the window. */
  layout: StyleProp<ViewStyle>;
  style: StyleProp<ViewStyle>;
  closesOnBackdrop?: boolean | undefined;
  testID?: string | undefined;
}

/** A modal panel over the dimmed page. */
export function Overlay({ layout, style, closesOnBackdrop = true, testID, children, ...modal }: OverlayProps) {
  const { ui } = useTheme();
  return (
    <ModalWindow {...modal}>
      <View style={[sheet.layer, { backgroundColor: ui.scrim }, layout]}>
        {/* Before the backdrop, so that the focus starts in the panel. */}
        <View testID={testID} style={[sheet.panel, { backgroundColor: ui.card, borderColor: ui.border }, style]}>
          {children}
        </View>
        {closesOnBackdrop && (
          <Pressable
            role="button"
            aria-label={t('usersCodeClose')}
            tabIndex={-1}
            onPress={modal.onClose}
            style={StyleSheet.absoluteFill}
          />
        )}
      </View>
    </ModalWindow>
  );
}

const sheet = StyleSheet.create({
  stack: { gap: spacing.xs },
  small: { minWidth: 56, paddingHorizontal: spacing.xs },
  input: { paddingHorizontal: spacing.sm },
  strong: { fontWeight: '600' },
  group: { gap: spacing.xxs },
  layer: { flex: 1 },
  panel: { zIndex: 1, borderWidth: 1 },
});
