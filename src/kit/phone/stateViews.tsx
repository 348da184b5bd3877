/** What a screen or a list shows when it is empty, failed, still loading or cut off from the network. */
import { ActivityIndicator, StyleSheet, Text, View, type ViewProps } from 'react-native';
import { t } from '../../language/i18n';
import { heading } from '../accessibility';
import { Strokes } from '../Strokes';
import { symbolStrokes } from '../symbols';
import { controls, radius, spacing, useTheme } from '../theme/theme';
import { Button, TextLink } from './phoneControls';

/**
 * Maps the names used by callers to symbol names. Its keys are the type of the `name` prop of
 * StateIcon, and StateView passes its `kind` straight in, so "empty" and "error" have to stay
 * among them.
 */
const DRAWINGS = {
  empty: 'list',
  error: 'warning',
  offline: 'wifi_off',
  eye: 'visibility',
  eyeOff: 'visibility_off',
};

interface StateIconProps {
  name: keyof typeof DRAWINGS;
  color: string;
  size?: number | undefined;
}

/**
 * A symbol without strokes falls back to an empty path instead of passing on a missing one.
 */
export const StateIcon = ({ name, color, size = 24 }: StateIconProps) => (
  <Strokes path={symbolStrokes(DRAWINGS[name]) ?? ''} color={color} size={size} />
);

interface StateViewProps {
  kind?: 'empty' | 'error' | undefined;
  title: string;
  hint?: string | undefined;
  actionLabel?: string | undefined;
  onAction?: (() => void) | undefined;
  /**
   * The label is also the React key, so two links of one view must not share a label.
   */
  links?: readonly { label: string; disabled?: boolean | undefined; onPress: () => void }[] | undefined;
}

/**
 * Title and icon are there in either kind; the rest appears only when given. The button needs both
 * its label and its handler, so one without the other draws nothing.
 */
export function StateView({ kind = 'empty', title, hint, actionLabel, onAction, links = [] }: StateViewProps) {
  const { ui, typography } = useTheme();
  const failed = kind === 'error';
  // Only a failure has the alert role; an empty list is no reason to interrupt. The test id
  // follows the kind, for example "state-error".
  return (
    <View {...(failed && { accessibilityRole: 'alert' })} style={sheet.state} testID={`state-${kind}`}>
      <StateIcon name={kind} size={40} color={failed ? ui.destructiveText : ui.mutedForeground} />
      <Text {...heading(2)} style={[typography.headline, sheet.centred, { color: ui.foreground }]}>
        {title}
      </Text>
      {hint ? <Text style={[typography.body, sheet.centred, { color: ui.mutedForeground }]}>{hint}</Text> : null}
      {actionLabel && onAction ? <Button label={actionLabel} onPress={onAction} /> : null}
      {links.length > 0 && (
        <View style={sheet.links}>
          {links.map(({ label, disabled, onPress }) => (
            <TextLink key={label} label={label} disabled={disabled} onPress={onPress} />
          ))}
        </View>
      )}
    </View>
  );
}

/** In the place of a screen that has nothing to show yet. */
export function FullSpinner() {
  const { ui } = useTheme();
  return (
    <View style={[sheet.spinner, { backgroundColor: ui.page }]}>
      <ActivityIndicator accessibilityLabel={t('loading')} size="large" color={ui.primary} />
    </View>
  );
}

/** Around the outline of what is being loaded; screen readers hear only that it is. */
export function LoadingOutline({ style, children }: Pick<ViewProps, 'style' | 'children'>) {
  // Being `accessible` makes the outline one element for screen readers, with the loading label as
  // its name, so the placeholders inside are not visited one by one.
  return (
    <View
      accessible
      accessibilityRole="progressbar"
      accessibilityLabel={t('loading')}
      accessibilityState={{ busy: true }}
      aria-busy
      style={style}
      testID="state-loading"
    >
      {children}
    </View>
  );
}

/**
 * The widths double as React keys within a card, so they have to differ from one another.
 */
const BARS = ['55%', '35%', '80%'] as const;

/**
 * Each placeholder is a card with one bar for each entry of BARS, so the default of 3 cards draws
 * 9 bars. A count of 0 leaves the loading element in place, with nothing in it.
 */
export function SkeletonCards({ count = 3 }: { count?: number | undefined }) {
  const { ui } = useTheme();
  // The cards are hidden from assistive technology; the outline around them says that something is
  // loading.
  return (
    <LoadingOutline style={sheet.skeletons}>
      {Array.from({ length: count }, (_, card) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the placeholders are all alike
        <View key={card} aria-hidden style={[sheet.skeleton, { backgroundColor: ui.card }]}>
          {BARS.map((width) => (
            <View key={width} style={[sheet.bar, { width, backgroundColor: ui.muted }]} />
          ))}
        </View>
      ))}
    </LoadingOutline>
  );
}

export function OfflineNotice() {
  const { ui, typography } = useTheme();
  // The role makes it an alert when it appears. The text takes the width left beside the icon, so
  // a long message wraps instead of running out of the box.
  return (
    <View
      accessibilityRole="alert"
      style={[sheet.offline, { backgroundColor: ui.warning, borderColor: ui.warningBorder }]}
      testID="state-offline"
    >
      <StateIcon name="offline" size={20} color={ui.warningForeground} />
      <Text style={[typography.subhead, sheet.offlineText, { color: ui.warningForeground }]}>{t('offlineNotice')}</Text>
    </View>
  );
}

const sheet = StyleSheet.create({
  state: { alignItems: 'center', gap: spacing.sm, paddingVertical: spacing.xl, paddingHorizontal: spacing.md },
  centred: { textAlign: 'center' },
  spinner: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  links: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', columnGap: spacing.lg },
  skeletons: { gap: spacing.sm },
  skeleton: { borderRadius: radius.lg, padding: controls.cardPadding, gap: spacing.sm },
  bar: { height: 12, borderRadius: radius.sm },
  offline: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    borderRadius: radius.lg,
    borderWidth: 1,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xs,
  },
  offlineText: { flex: 1 },
});
