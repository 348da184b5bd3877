/** On a narrow window the categories lie in a panel that slides over the case from the left. */
import { useEffect, useState } from 'react';
import {
  Animated,
  PanResponder,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon, icons } from '../../kit/icons';
import { useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { onBackKey } from '../../platform/input';
import { type SectionListProps, SectionRows, sectionRow } from './SectionRows';

/**
 * Used twice: as the least sideways movement that counts as a swipe, and added back on release,
 * because the distance starts again from zero once the swipe is recognised.
 */
const SWIPE_START = 12;
const SWIPE_DISTANCE = 40;
const SLIDE_MS = 180;
const MAX_WIDTH = 320;
/** As wide as the margin of the page, so that it covers no text. */
const TAB_WIDTH = spacing.sm;

/**
 * Keeps the state of the panel in two flags: open is what the user wants, shown is whether the
 * panel is mounted. They differ while it slides out, when open is already false and shown is still
 * true.
 */
function useRail() {
  const [open, setOpen] = useState(false);
  /** Stays true while the panel slides out. */
  const [shown, setShown] = useState(false);
  // Set during the render, so that React renders again at once and the panel is mounted together
  // with the change of open. The check on shown ends the repetition after one round.
  if (open && !shown) setShown(true);
  // Made in a state initialiser, as is the responder below, so that one instance lasts as long as
  // the component. A new value on a later render would lose the place of a running slide.
  const [slide] = useState(() => new Animated.Value(0));
  const [swipe] = useState(() =>
    PanResponder.create({
      // The capture phase comes before the children, so a swipe that begins on the tab or on a row
      // is still caught. A move of 15 across and 5 down is taken; one of 15 across and 20 down is
      // left to the scrolling list.
      onMoveShouldSetPanResponderCapture: (_, { dx, dy }) => Math.abs(dx) > SWIPE_START && Math.abs(dy) <= SWIPE_START,
      onPanResponderTerminationRequest: () => false,
      // A dx of 30 counts as 42 and is enough, while 28 counts as exactly 40 and is not. The sign
      // decides the rest: to the right opens, to the left closes, and a swipe towards the present
      // state changes nothing.
      onPanResponderRelease: (_, { dx }) => {
        // The distance is counted from where the swipe was recognised.
        if (Math.abs(dx) + SWIPE_START > SWIPE_DISTANCE) setOpen(dx > 0);
      },
    }),
  );

  // Runs the slide towards whatever open asks for. After sliding out, the callback clears shown
  // and the panel is unmounted; after sliding in, it sets a value that is already true.
  useEffect(() => {
    if (!shown) return;
    const useNativeDriver = process.env.EXPO_OS !== 'web';
    const animation = Animated.timing(slide, { toValue: open ? 1 : 0, duration: SLIDE_MS, useNativeDriver });
    // An animation that is stopped reports finished as false. Without this check, opening the
    // panel again during its slide out would let the old callback set shown to its outdated value.
    animation.start(({ finished }) => finished && setShown(open));
    return () => animation.stop();
  }, [open, shown, slide]);

  // Listens for the back key only while the panel is open, so that the key closes the panel first
  // and keeps its usual effect at other times. The function that onBackKey returns serves as the
  // cleanup.
  useEffect(() => {
    if (!open) return;
    return onBackKey(() => {
      setOpen(false);
      return true;
    });
  }, [open]);

  return { open, setOpen, shown, slide, swipeHandlers: swipe.panHandlers };
}

export function PhoneSectionRail({ onSelect, ...list }: SectionListProps) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  const insets = useSafeAreaInsets();
  // Three quarters of the window up to the limit: a window of 360 gives 270, one of 500 would give
  // 375 and is held at 320.
  const width = Math.min(MAX_WIDTH, 0.75 * useWindowDimensions().width);
  const { open, setOpen, shown, slide, swipeHandlers } = useRail();
  const close = () => setOpen(false);
  // At 0 the panel lies just outside the left edge, at 1 it is fully in. With a width of 270,
  // halfway is -135.
  const translateX = slide.interpolate({ inputRange: [0, 1], outputRange: [-width, 0] });
  return (
    <View style={sheet.overlay}>
      {open ? (
        <Pressable
          aria-hidden
          tabIndex={-1}
          testID="section-rail-scrim"
          onPress={close}
          style={[StyleSheet.absoluteFill, { backgroundColor: ui.scrim }]}
        />
      ) : (
        <View {...swipeHandlers} style={sheet.tabArea}>
          <Touchable
            accessibilityLabel="Show section names"
            accessibilityState={{ expanded: false }}
            testID="section-rail-tab"
            onPress={() => setOpen(true)}
            style={sheet.tabTarget}
          >
            <View style={[sheet.tab, { backgroundColor: ui.primary, boxShadow: ui.shadow }]}>
              <Icon name={icons.chevronRight} size={TAB_WIDTH} color={ui.primaryForeground} />
            </View>
          </Touchable>
        </View>
      )}
      {shown && (
        <Animated.View
          {...swipeHandlers}
          role="navigation"
          aria-label="Case categories"
          accessibilityViewIsModal={open}
          style={[
            sheet.panel,
            { width, backgroundColor: ui.card, borderRightColor: ui.border, boxShadow: ui.shadow },
            { pointerEvents: open ? 'auto' : 'none', transform: [{ translateX }] },
          ]}
        >
          <Touchable
            accessibilityLabel="Hide section names"
            accessibilityState={{ expanded: true }}
            onPress={close}
            style={sectionRow}
          >
            <Icon name={icons.dismiss} size={24} color={ui.primary} />
            <Text style={styles.headline}>Sections</Text>
          </Touchable>
          <ScrollView
            showsVerticalScrollIndicator={false}
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={{ paddingBottom: insets.bottom + spacing.md }}
          >
            <SectionRows
              {...list}
              onSelect={(code) => {
                // Closes even when the row of the category already selected is pressed, since
                // nothing here compares the codes.
                close();
                onSelect(code);
              }}
            />
          </ScrollView>
        </Animated.View>
      )}
    </View>
  );
}

/**
 * The overlay covers the whole case but takes no touches itself, so the case stays usable around
 * the tab. Its hidden overflow clips the panel while that is still outside the left edge.
 */
const sheet = StyleSheet.create({
  overlay: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'box-none' },
  tabArea: { position: 'absolute', left: 0, top: '40%' },
  // Padding, since a hit slop doesn't reach beyond the parent view.
  tabTarget: { paddingVertical: spacing.xs, paddingRight: spacing.lg },
  tab: {
    width: TAB_WIDTH,
    height: 64,
    alignItems: 'center',
    justifyContent: 'center',
    borderTopRightRadius: radius.lg,
    borderBottomRightRadius: radius.lg,
  },
  panel: { position: 'absolute', top: 0, bottom: 0, left: 0, borderRightWidth: 1 },
});
