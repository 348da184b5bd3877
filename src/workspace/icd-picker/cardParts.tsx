/** What the picker's cards are made of. */
import { type ReactNode, useRef } from 'react';
import { type HostInstance, StyleSheet, useWindowDimensions, View } from 'react-native';
import { CheckMark } from '../../kit/choices';
import {
  Alert,
  Body,
  Button,
  Card,
  Chevron,
  font,
  gap,
  Muted,
  SectionTitle,
  uiRadius,
  useUi,
} from '../../kit/desk/formKit';
import { Touchable } from '../../kit/Touchable';
import { controls } from '../../kit/theme/theme';
import { type Load, useLoad } from '../../lib/useLoad';
import { errorMessage } from './pickerErrors';

/** Loads when the card opens and when a key changes. */
export const useCardLoad = <Data,>(load: () => Promise<Data>, keys: readonly unknown[]): Load<Data> =>
  useLoad(keys, load, { errorText: errorMessage });

/**
 * The text in `loading` stands in until `state` holds data or an error.
 */
export interface LoadViewProps<Data> {
  state: Load<Data>;
  loading: string;
  children: (data: Data) => ReactNode;
}

/**
 * Calls `children` only when there is something to show, so they never have to handle undefined.
 */
export function LoadView<Data>({ state: { data, error }, loading, children }: LoadViewProps<Data>) {
  // An error wins even when data is present as well.
  if (error) return <Alert variant="destructive">{error.text}</Alert>;
  // Only undefined means loading: null, 0 or an empty list is data and goes to `children`.
  return data === undefined ? <Muted>{loading}</Muted> : children(data);
}

export interface PanelProps {
  title: string;
  closeLabel?: string;
  onClose: () => void;
  testID: string;
  children: ReactNode;
}

/**
 * The button's accessible name joins label and title, so that cards open at the same time can be
 * told apart: a title of "Details" gives "Close Details".
 */
export function Panel({ title, closeLabel = 'Close', onClose, testID, children }: PanelProps) {
  return (
    <Card testID={testID}>
      <View style={sheet.titleRow}>
        <SectionTitle style={sheet.grow}>{title}</SectionTitle>
        <Button
          variant="outline"
          size="sm"
          label={closeLabel}
          accessibilityLabel={`${closeLabel} ${title}`}
          onPress={onClose}
        />
      </View>
      {children}
    </Card>
  );
}

export interface RevealProps {
  /**
   * Left out, the card opens without moving the list or the focus, and gets no minimum height.
   */
  scrollTo?: ((top: number) => void) | undefined;
  onBack?: (() => void) | undefined;
  children: ReactNode;
}

/** Brings a card into view when it opens, and the keyboard's focus past the results to it. */
export function Reveal({ scrollTo, onBack, children }: RevealProps) {
  const { height } = useWindowDimensions();
  const view = useRef<HostInstance>(null);
  // A ref, since changing it must not render again. It stays true while the card is mounted, so a
  // new opening needs a new mount to be scrolled to.
  const scrolled = useRef(false);
  return (
    <View
      ref={view}
      tabIndex={-1}
      onLayout={({ nativeEvent }) => {
        // Layout events come again whenever the size changes, as when the content arrives. Without
        // the flag each of them would pull the list and the focus back here.
        if (scrollTo && !scrolled.current) {
          // The negative `tabIndex` lets code focus the view while it stays out of the tab order.
          view.current?.focus();
          // The offset is relative to the direct parent, so `scrollTo` has to count from that same
          // parent.
          scrollTo(nativeEvent.layout.y);
        }
        // Set without `scrollTo` too, so that one passed in later doesn't move a card that is
        // already in view.
        scrolled.current = true;
      }}
      // The card is still loading when it is scrolled to; without this the list would end before its top is reached.
      style={[sheet.reveal, scrollTo && { minHeight: 0.7 * height }]}
    >
      {onBack && (
        <Button variant="ghost" size="sm" label="Back to results" onPress={onBack} style={sheet.start}>
          <Chevron direction="left" size={16} />
          <Body>Back to results</Body>
        </Button>
      )}
      {children}
    </View>
  );
}

export interface OptionRowProps {
  children: string;
  selected: boolean;
  disabled?: boolean | undefined;
  accessibilityLabel: string;
  onPress: () => void;
}

/**
 * Keeps no state of its own: a press only calls `onPress`, and the check mark follows when the
 * parent changes `selected`. The accessibility state repeats what the tint, mark and opacity show.
 */
export function OptionRow({ children, selected, disabled = false, accessibilityLabel, onPress }: OptionRowProps) {
  const { t } = useUi();
  return (
    <Touchable
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ selected, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={[sheet.option, selected && { backgroundColor: t.accent }, disabled && { opacity: 0.5 }]}
    >
      <View
        style={[
          sheet.check,
          selected ? { borderColor: t.primary, backgroundColor: t.primary } : { borderColor: t.input },
        ]}
      >
        {selected && <CheckMark color={t.primaryForeground} size={14} />}
      </View>
      <Body style={sheet.optionText}>{children}</Body>
    </Touchable>
  );
}

/**
 * The zero outline width in `reveal` keeps a browser from drawing a focus ring around the whole
 * card when it is focused by code.
 */
const sheet = StyleSheet.create({
  grow: { flex: 1 },
  start: { alignSelf: 'flex-start' },
  titleRow: { flexDirection: 'row', alignItems: 'center', gap: gap.sm },
  reveal: { gap: gap.xs, paddingHorizontal: gap.md, paddingVertical: gap.sm, outlineStyle: 'solid', outlineWidth: 0 },
  option: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: gap.md,
    minHeight: controls.minTouchTarget,
    paddingHorizontal: gap.sm,
    paddingVertical: gap.xs,
    borderRadius: uiRadius.md,
  },
  check: {
    width: 22,
    height: 22,
    borderWidth: 2,
    borderRadius: uiRadius.full,
    alignItems: 'center',
    justifyContent: 'center',
  },
  optionText: { flex: 1, fontSize: font.title, lineHeight: 24 },
});
