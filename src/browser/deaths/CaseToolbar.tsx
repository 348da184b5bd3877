/*
 * Lays out the bar above a list of deaths: the caller's actions on the left, the choice of project
 * and the refresh button on the right, and further content below. It keeps no state: the chosen
 * project and the refreshing flag come in as props, and presses go out through onProject and
 * onRefresh.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useUiStyles } from '../../kit/phone/ui';
import type { ProjectChoice } from '../../kit/projectSelection';
import { ProjectSelect, type SelectOption } from '../../kit/Select';
import { Strokes } from '../../kit/Strokes';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';

const REFRESH_PATH = 'M4.5 10a7.8 7.8 0 0 1 14.5 -1.5M19.5 4v4.5H15M19.5 14a7.8 7.8 0 0 1 -14.5 1.5M4.5 20v-4.5H9';

/**
 * Disabled also means busy to a screen reader, since the toolbar disables the button just while a
 * refresh runs. The icon has no text, so the label carries its meaning.
 */
export function RefreshIconButton({ onPress, disabled = false }: { onPress: () => void; disabled?: boolean }) {
  const { colors } = useTheme();
  return (
    <Touchable
      accessibilityLabel={t('refresh')}
      accessibilityState={{ disabled, busy: disabled }}
      disabled={disabled}
      onPress={onPress}
      style={[
        sheet.refresh,
        { borderColor: colors.borderStrong, backgroundColor: colors.surface, opacity: disabled ? 0.5 : 1 },
      ]}
    >
      <Strokes path={REFRESH_PATH} size={22} color={colors.text} />
    </Touchable>
  );
}

/**
 * Renames value and label to the id and name that ProjectSelect takes.
 */
export const projectChoicesOf = (options: readonly SelectOption[]): ProjectChoice[] =>
  options.map(({ value, label }) => ({ id: value, name: label }));

export interface CaseToolbarProps {
  actions?: ReactNode;
  projects: readonly ProjectChoice[];
  /**
   * Undefined for no choice, which is handed to ProjectSelect as an empty list; an empty list
   * coming back gives undefined again.
   */
  project: string | undefined;
  onProject: (id: string | undefined) => void;
  refreshing: boolean;
  onRefresh: () => void;
  children?: ReactNode;
}

export function CaseToolbar({
  actions,
  projects,
  project,
  onProject,
  refreshing,
  onRefresh,
  children,
}: CaseToolbarProps) {
  const styles = useUiStyles();
  return (
    <View style={[styles.card, sheet.card]}>
      <View style={styles.row}>
        <View style={[styles.row, sheet.actions]}>{actions}</View>
        <View style={sheet.end}>
          <View style={sheet.project}>
            <ProjectSelect projects={projects} value={project ? [project] : []} onChange={([id]) => onProject(id)} />
          </View>
          <RefreshIconButton disabled={refreshing} onPress={onRefresh} />
        </View>
      </View>
      {children}
    </View>
  );
}

/**
 * The automatic left margin keeps the project and refresh group at the right edge, and both groups
 * may shrink on a narrow screen.
 */
const sheet = StyleSheet.create({
  card: { padding: spacing.sm },
  actions: { flexGrow: 1, flexShrink: 1 },
  end: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs, flexShrink: 1, marginLeft: 'auto' },
  project: { flexShrink: 1 },
  refresh: {
    width: controls.minTouchTarget,
    height: controls.minTouchTarget,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: radius.md,
  },
});
