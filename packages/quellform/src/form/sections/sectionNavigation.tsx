/**
 * Where the interviewer is among the sections, and the way to any other: a rail beside a wide page, a strip with a
 * drawer above a narrower one.
 */
import { type ComponentType, Fragment, memo, type RefObject, useCallback, useRef, useState } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import type { UiMessages } from '../../engine/messages';
import { navigationStyles as styles } from '../../theme/styles';
import { Dialog } from '../dialog';
import { useElements } from '../elements';
import { fieldScrolling } from '../scrolling';
import type { SafeInsets } from '../types';
import { currentStep, StepCircle, stepName, VerticalStepper } from './sectionSteps';
import type { SectionItem } from './sections';

export const RAIL_LAYOUT_MIN_WIDTH = 900;
export const NARROW_LAYOUT_WIDTH = 600;

const STRIP_DOT_SIZE = 48;
/** What each further dot needs of the strip. */
const STRIP_DOT_SPACING = 72;
const UNMEASURED_STRIP_DOTS = 8;
/** Kept for the progress text when it stands under its dot. */
const HEADER_TEXT_ROOM = 220;

interface NavigationProps {
  items: readonly SectionItem[];
  messages: UiMessages;
  /** Whether many sections are still to appear. */
  moreToCome: boolean;
  onSelect: (name: string) => void;
}

function MoreNote({ messages, moreToCome }: Pick<NavigationProps, 'messages' | 'moreToCome'>) {
  const { Text } = useElements();
  if (!moreToCome || messages.moreSectionsNote === '') return null;
  return <Text style={styles.moreNote}>{messages.moreSectionsNote}</Text>;
}

export const SectionRail = memo(function SectionRail({ items, messages, moreToCome, onSelect }: NavigationProps) {
  const { View } = useElements();
  const box = useRef<unknown>(null);
  const keepBox = useCallback((node: unknown) => {
    box.current = node;
  }, []);
  return (
    <View ref={keepBox} role="navigation" aria-label={messages.sections} testID="section-rail" style={styles.rail}>
      <VerticalStepper items={items} onSelect={onSelect} scrollBox={box} />
      <MoreNote messages={messages} moreToCome={moreToCome} />
    </View>
  );
});

/** Whether the strip has no room for all its dots. */
export const isCondensed = (width: number, dots: number): boolean =>
  width > 0 ? dots > 1 && STRIP_DOT_SIZE + (dots - 1) * STRIP_DOT_SPACING > width : dots > UNMEASURED_STRIP_DOTS;

interface StripProps extends Pick<NavigationProps, 'items' | 'messages' | 'onSelect'> {
  condensed: boolean;
  activeIndex: number;
}

function Dot({ item, current, onSelect }: { item: SectionItem; current: boolean; onSelect: (name: string) => void }) {
  const { Pressable } = useElements();
  return (
    <Pressable
      role="button"
      aria-label={stepName(item)}
      {...currentStep(current)}
      testID="section-header-dot"
      onPress={() => onSelect(item.name)}
      style={styles.dotButton}
    >
      <StepCircle item={item} small />
    </Pressable>
  );
}

function StripContent({ items, messages, onSelect, condensed, activeIndex }: StripProps) {
  const { View, Text } = useElements();
  const active = items[activeIndex];
  if (!condensed) {
    return items.map((item, index) => (
      <Fragment key={item.name}>
        {index > 0 && <View style={[styles.stripLine, index <= activeIndex && styles.stripLineDone]} />}
        <Dot item={item} current={item.active} onSelect={onSelect} />
      </Fragment>
    ));
  }
  if (!active) return null;
  const done = items.filter(({ status }) => status === 'complete').length;
  return (
    <>
      <Text style={styles.stripCount}>{messages.sectionsDone(done)}</Text>
      <View style={[styles.stripLine, styles.stripLineDone, { flexGrow: Math.max(1, activeIndex) }]} />
      <Dot item={active} current onSelect={onSelect} />
      <View style={[styles.stripLine, { flexGrow: Math.max(1, items.length - activeIndex - 1) }]} />
      <Text style={styles.stripCount}>{messages.sectionsRemaining(items.length - done)}</Text>
    </>
  );
}

interface SectionHeaderBarProps extends NavigationProps {
  compact?: boolean;
  /** Counted from 1. */
  current: number;
  total: number;
  open: boolean;
  onOpen: () => void;
  /** Is given the drawer's button, which gets the focus back when the drawer closes. */
  toggleRef: RefObject<unknown>;
}

export const SectionHeaderBar = memo(function SectionHeaderBar({
  compact = false,
  current,
  total,
  items,
  messages,
  moreToCome,
  open,
  onOpen,
  onSelect,
  toggleRef,
}: SectionHeaderBarProps) {
  const { View, Text, Pressable } = useElements();
  const [width, setWidth] = useState(0);
  const activeIndex = Math.max(
    0,
    items.findIndex(({ active }) => active),
  );
  const condensed = isCondensed(width, items.length);
  const progress = messages.sectionProgress(current, total);
  const activeLabel = items.find(({ active }) => active)?.label.replace(/^\d+\. /, '');
  const underDot = Math.round((activeIndex * (width - STRIP_DOT_SIZE)) / (items.length - 1));
  const shift =
    condensed || compact || items.length <= 1 ? 0 : Math.max(0, Math.min(underDot, width - HEADER_TEXT_ROOM));
  const keepToggle = useCallback(
    (node: unknown) => {
      toggleRef.current = node;
    },
    [toggleRef],
  );
  return (
    <View style={styles.header}>
      <View
        testID="section-progress"
        onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
        style={styles.strip}
      >
        <StripContent {...{ items, messages, onSelect, condensed, activeIndex }} />
      </View>
      <Pressable
        ref={keepToggle}
        role="button"
        aria-label={`${messages.sections}: ${progress}${activeLabel ? ` · ${activeLabel}` : ''}`}
        aria-expanded={open}
        {...({ 'aria-haspopup': 'dialog' } as object)}
        testID="section-drawer-toggle"
        onPress={onOpen}
        style={styles.headerRow}
      >
        <View style={[styles.headerLead, shift > 0 && { marginLeft: shift }]}>
          <Text numberOfLines={1} style={styles.headerText}>
            {progress}
          </Text>
          {!compact && moreToCome && messages.moreSectionsNote !== '' && (
            <Text style={styles.moreNoteInline}>{messages.moreSectionsNote}</Text>
          )}
        </View>
        <View style={styles.headerHintRow}>
          <View aria-hidden style={styles.menuBars}>
            <View style={styles.menuBar} />
            <View style={styles.menuBar} />
            <View style={styles.menuBar} />
          </View>
          <Text style={styles.headerHint}>{messages.sections}</Text>
        </View>
      </Pressable>
    </View>
  );
});

interface SectionDrawerProps extends NavigationProps {
  open: boolean;
  onClose: () => void;
  portalThemeStyle?: StyleProp<ViewStyle>;
  safeInsets?: SafeInsets | undefined;
  toggleRef: RefObject<unknown>;
}

const PANEL_PADDING = 10;

export const SectionDrawer: ComponentType<SectionDrawerProps> = memo(function SectionDrawer({
  items,
  messages,
  moreToCome,
  onClose,
  onSelect,
  open,
  portalThemeStyle,
  safeInsets = { top: 0, bottom: 0 },
  toggleRef,
}: SectionDrawerProps) {
  const { ScrollView } = useElements();
  if (!open) return null;
  const insets = {
    paddingTop: PANEL_PADDING + safeInsets.top,
    paddingBottom: PANEL_PADDING + safeInsets.bottom,
  };
  return (
    <Dialog
      id="section-drawer"
      part="section-drawer"
      title={messages.sections}
      closeLabel={messages.close}
      onClose={onClose}
      look={{
        overlay: styles.overlay,
        scrim: styles.scrim,
        panel: [styles.panel, insets],
        header: styles.panelHeader,
        title: styles.panelTitle,
        close: styles.closeButton,
      }}
      glyph={styles.closeGlyph}
      openedBy={toggleRef}
      portalThemeStyle={portalThemeStyle}
    >
      <ScrollView {...fieldScrolling} style={styles.panelList}>
        <VerticalStepper
          roomy
          items={items}
          onSelect={(name) => {
            onSelect(name);
            onClose();
          }}
        />
        <MoreNote messages={messages} moreToCome={moreToCome} />
      </ScrollView>
    </Dialog>
  );
});
