/** The drop-down field of desk forms, with a menu placed where it fits. */
import { useRef, useState } from 'react';
import {
  type AccessibilityValue,
  FlatList,
  type HostInstance,
  Pressable,
  ScrollView,
  type StyleProp,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { t as translate } from '../../language/i18n';
import { keyboardDismissMode } from '../../platform/input';
import { ModalWindow } from '../ModalWindow';
import { Touchable } from '../Touchable';
import { arrowKeys } from './arrowKeys';
import { CHIP_MIN_WIDTH, Chevron, ControlText, FieldButton, gap, HIT_SLOP, uiRadius, useUi } from './formKit';

interface MenuOption {
  value: string;
  label: string;
  accessibilityLabel?: string | undefined;
  dimmed?: boolean | undefined;
}

export interface MenuSelectProps {
  triggerLabel: string;
  valueText: string;
  accessibilityValue?: AccessibilityValue | undefined;
  options: readonly MenuOption[];
  selected?: string | null | undefined;
  onSelect: (value: string) => void;
  style?: StyleProp<ViewStyle>;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

const EDGE = gap.sm;
const TRIGGER_DISTANCE = 4;
const ROW_GAP = 4;
const ROWS_SHOWN = 7;
const DRAW_ALL_UP_TO = 20;

/** Below the trigger if the menu fits there, else above it, else as low as the window allows. */
export function menuTop(
  trigger: Rectangle,
  menuHeight: number,
  windowHeight: number,
  topInset = 0,
  bottomInset = 0,
): number {
  const upper = topInset + EDGE;
  const lower = windowHeight - bottomInset - EDGE;
  const below = trigger.y + trigger.height + TRIGGER_DISTANCE;
  if (below + menuHeight <= lower) return below;
  const above = trigger.y - TRIGGER_DISTANCE - menuHeight;
  return above >= upper ? above : Math.max(upper, lower - menuHeight);
}

export function MenuSelect({
  triggerLabel,
  valueText,
  accessibilityValue,
  options,
  selected,
  onSelect,
  style,
}: MenuSelectProps) {
  const { t } = useUi();
  const triggerRef = useRef<HostInstance>(null);
  const [trigger, setTrigger] = useState<Rectangle | null>(null);
  const toggle = () => {
    if (trigger) setTrigger(null);
    else triggerRef.current?.measureInWindow((x, y, width, height) => setTrigger({ x, y, width, height }));
  };
  return (
    <>
      <FieldButton
        ref={triggerRef}
        accessibilityLabel={triggerLabel}
        accessibilityValue={accessibilityValue}
        accessibilityState={{ expanded: trigger !== null }}
        onPress={toggle}
        style={style}
      >
        <ControlText style={{ flexShrink: 1 }}>{valueText}</ControlText>
        <Chevron direction="down" size={18} color={t.mutedForeground} />
      </FieldButton>
      {trigger && (
        <Menu
          label={triggerLabel}
          trigger={trigger}
          options={options}
          selected={selected}
          onClose={() => setTrigger(null)}
          onSelect={(value) => {
            setTrigger(null);
            onSelect(value);
          }}
        />
      )}
    </>
  );
}

interface MenuProps extends Pick<MenuSelectProps, 'options' | 'selected' | 'onSelect'> {
  label: string;
  trigger: Rectangle;
  onClose: () => void;
}

function Menu({ label, trigger, options, selected, onClose, onSelect }: MenuProps) {
  const { t, controlHeight } = useUi();
  const window = useWindowDimensions();
  const insets = useSafeAreaInsets();
  const [height, setHeight] = useState<number | null>(null);

  const minWidth = Math.max(trigger.width, CHIP_MIN_WIDTH);
  const left = Math.min(Math.max(EDGE, trigger.x), window.width - EDGE - minWidth);
  const pitch = controlHeight + ROW_GAP;
  const room = window.height - insets.top - insets.bottom - 3 * EDGE;
  const maxHeight = Math.max(controlHeight, Math.min(ROWS_SHOWN * pitch, room));

  const option = (item: MenuOption) => (
    <Touchable
      key={item.value}
      accessibilityRole="menuitem"
      accessibilityLabel={item.accessibilityLabel ?? item.label}
      accessibilityState={{ selected: item.value === selected }}
      hitSlop={HIT_SLOP}
      onPress={() => onSelect(item.value)}
      style={[
        sheet.option,
        { height: controlHeight },
        item.value === selected && { backgroundColor: t.accent },
        item.dimmed && { opacity: 0.45 },
      ]}
    >
      <ControlText numberOfLines={1}>{item.label}</ControlText>
    </Touchable>
  );

  const scrolling = { keyboardShouldPersistTaps: 'handled', keyboardDismissMode } as const;
  // The selected option opens as the third row, in sight of what comes before it.
  const first = Math.max(0, options.findIndex((item) => item.value === selected) - 2);

  return (
    <ModalWindow label={label} onClose={onClose} animation="none">
      <View {...arrowKeys('menuitem')} style={sheet.backdrop}>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={translate('closeMenu')}
          onPress={onClose}
          style={sheet.backdrop}
        />
        <View
          accessibilityRole="menu"
          accessibilityLabel={label}
          onLayout={(event) => setHeight(event.nativeEvent.layout.height)}
          style={[
            sheet.panel,
            { backgroundColor: t.popover, borderColor: t.border, boxShadow: t.shadow },
            { left, minWidth, maxWidth: window.width - EDGE - left },
            height === null
              ? { top: 0, opacity: 0 }
              : { top: menuTop(trigger, height, window.height, insets.top, insets.bottom) },
          ]}
        >
          {options.length > DRAW_ALL_UP_TO ? (
            <FlatList
              {...scrolling}
              data={options}
              renderItem={({ item }) => option(item)}
              keyExtractor={(item) => item.value}
              getItemLayout={(_, index) => ({ length: pitch, offset: pitch * index, index })}
              initialNumToRender={9}
              windowSize={3}
              initialScrollIndex={first}
              style={{ maxHeight }}
            />
          ) : (
            <ScrollView {...scrolling} style={{ maxHeight }}>
              {options.map(option)}
            </ScrollView>
          )}
        </View>
      </View>
    </ModalWindow>
  );
}

const sheet = StyleSheet.create({
  backdrop: StyleSheet.absoluteFill,
  panel: { position: 'absolute', borderWidth: 1, borderRadius: uiRadius.md, padding: 4 },
  option: {
    marginBottom: ROW_GAP,
    paddingHorizontal: 12,
    borderRadius: uiRadius.sm,
    justifyContent: 'center',
  },
});
