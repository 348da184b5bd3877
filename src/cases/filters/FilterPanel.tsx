/** What every filter bar is made of: the button, the panel that it opens and the chips of what is applied. */
import type { ReactNode, Ref } from 'react';
import { type HostInstance, ScrollView, Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { RemovableChip } from '../../kit/choices';
import { ModalWindow } from '../../kit/ModalWindow';
import { Button } from '../../kit/phone/phoneControls';
import { Scrim } from '../../kit/Scrim';
import { Touchable } from '../../kit/Touchable';
import { useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { keyboardDismissMode } from '../../platform/input';
import { useFilterStyles } from './filterStyles';

export interface FilterPanelProps {
  open: boolean;
  title: string;
  onClose: () => void;
  /**
   * Stays below the scrolling body, so its buttons remain in reach however long the filters are.
   */
  footer?: ReactNode;
  children?: ReactNode;
}

/** A side panel in a wide window, a bottom sheet in a narrow one. */
export function FilterPanel({ open, title, onClose, footer, children }: FilterPanelProps) {
  // Both hooks run before the early return, because React needs the same hooks in the same order
  // on every render, whether the panel is open or closed.
  const styles = useFilterStyles();
  const { narrow } = useTheme();
  // Closing unmounts the children, so any state held inside them is lost.
  if (!open) return null;
  // The window, the close button and the scrim share one onClose, so a caller has a single place
  // to handle every way out. The panel and the scrim are siblings: the modal flag on the panel
  // makes VoiceOver skip the scrim, which is why the header needs a close button of its own.
  return (
    <ModalWindow label={title} animation={narrow ? 'slide' : 'fade'} onClose={onClose}>
      <View style={styles.layer}>
        <View accessibilityViewIsModal style={styles.panel}>
          <View style={styles.panelHeader}>
            <Text {...heading(2)} style={styles.panelTitle}>
              {title}
            </Text>
            <Button kind="secondary" size="sm" label={t('supervisionClose')} onPress={onClose} />
          </View>
          <ScrollView contentContainerStyle={styles.panelBody} keyboardDismissMode={keyboardDismissMode}>
            {children}
          </ScrollView>
          <View style={styles.panelFooter}>{footer}</View>
        </View>
        <Scrim label={t('closeList')} onPress={onClose} />
      </View>
    </ModalWindow>
  );
}

/**
 * Its heading is level 3, one below the panel's title at level 2, so a screen reader can move from
 * section to section.
 */
export function FilterSection({ title, children }: { title: string; children?: ReactNode }) {
  const styles = useFilterStyles();
  return (
    <View style={styles.section}>
      <Text {...heading(3)} style={styles.sectionTitle}>
        {title}
      </Text>
      <View style={styles.group}>{children}</View>
    </View>
  );
}

export interface FilterChip {
  /**
   * Serves as the React key, so it has to be unique among the chips of one row.
   */
  key: string;
  label: string;
  /**
   * Has to lift this one criterion in the owner's state. The chip doesn't hide itself; it goes
   * when the owner renders the row without it.
   */
  clear: () => void;
}

/**
 * The link to clear everything is drawn even with no chips, so the caller decides whether the row
 * appears at all.
 */
export function AppliedChips({ chips, onClearAll }: { chips: readonly FilterChip[]; onClearAll: () => void }) {
  const styles = useFilterStyles();
  return (
    <View style={styles.wrap}>
      {chips.map(({ key, label, clear }) => (
        <RemovableChip key={key} label={label} removeLabel={t('removeFilter', { label })} onRemove={clear} />
      ))}
      <Touchable accessibilityLabel={t('clearAll')} hitSlop={8} onPress={onClearAll}>
        <Text style={styles.link}>{t('clearAll')}</Text>
      </Touchable>
    </View>
  );
}

export interface FilterButtonProps {
  label: string;
  /**
   * Replaces the visible text for a screen reader, so the number in the badge has to be part of
   * it.
   */
  a11yLabel: string;
  count: number;
  expanded: boolean;
  onPress: () => void;
  ref?: Ref<HostInstance> | undefined;
  testID?: string | undefined;
}

/**
 * A count of 0 leaves the badge out. The test compares with 0 and yields a boolean, because a bare
 * 0 would itself be rendered, and React Native rejects text outside a Text.
 */
export function FilterButton({ label, a11yLabel, count, expanded, onPress, ref, testID }: FilterButtonProps) {
  const styles = useFilterStyles();
  return (
    <Touchable
      ref={ref}
      testID={testID}
      accessibilityLabel={a11yLabel}
      accessibilityState={{ expanded }}
      onPress={onPress}
      style={styles.button}
    >
      <Text style={styles.buttonText}>{label}</Text>
      {count !== 0 && (
        <View style={styles.badge}>
          <Text style={styles.badgeText}>{count}</Text>
        </View>
      )}
    </Touchable>
  );
}
