/** Selects for filters and toolbars: a dropdown menu in a wide window, a bottom sheet in a narrow one. */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import {
  type HostInstance,
  KeyboardAvoidingView,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  TextInput,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { t } from '../language/i18n';
import { keyboardDismissMode } from '../platform/input';
import { CheckMark } from './choices';
import { ModalWindow } from './ModalWindow';
import { type ProjectChoice, projectSummary, toggleProject } from './projectSelection';
import { Strokes } from './Strokes';
import { Touchable } from './Touchable';
import { controls, radius, spacing, useTheme } from './theme/theme';

/**
 * Windows at least this wide get the menu, narrower ones the bottom sheet.
 */
const MENU_FROM_WIDTH = 768;
/**
 * The list inside Select has a lower cap of its own, 320, which leaves room for the search field
 * above it.
 */
const MENU_MAX_HEIGHT = 400;
/**
 * Replaces the 280 of the shared menu style for Select; ProjectSelect keeps 280 and repeats that
 * number when it works out its place.
 */
const SELECT_MENU_WIDTH = 360;
/**
 * The least distance between a menu and the window's edges, and extra room below the sheet's
 * content.
 */
const EDGE = 8;

/**
 * Styles shared by both selects, their layer and their rows. They are built again only when the
 * theme's colours or typography change.
 */
export function useSelectStyles() {
  const { colors, typography } = useTheme();
  return useMemo(() => {
    const row = { minHeight: controls.minTouchTarget, flexDirection: 'row', alignItems: 'center', gap: 8 } as const;
    const edged = { borderWidth: 1, borderColor: colors.borderStrong, borderRadius: radius.md };
    const surface = { backgroundColor: colors.surface };
    const text = { ...typography.body, color: colors.text };
    // The plain style pads a bare line of text up to the touch target, so it stands as high as a
    // control: a target of 44 and a line height of 24 would give 10 above and 10 below. A line
    // higher than the target gets no padding.
    return StyleSheet.create({
      field: { ...row, ...edged, ...surface, maxWidth: 320, paddingHorizontal: spacing.sm },
      line: { ...row, gap: spacing.xxs, alignSelf: 'flex-start', maxWidth: '100%' },
      fieldText: { ...text, flexShrink: 1 },
      plain: { ...text, paddingVertical: Math.max(0, controls.minTouchTarget - text.lineHeight) / 2 },
      muted: { color: colors.textMuted },
      detail: { ...typography.caption, color: colors.textMuted },
      grow: { flex: 1 },
      sheetLayer: { flex: 1, justifyContent: 'flex-end' },
      menuBackdrop: StyleSheet.absoluteFill,
      sheetBackdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0, 0, 0, 0.5)' },
      sheet: {
        ...surface,
        width: '100%',
        maxWidth: controls.contentMaxWidth,
        maxHeight: '80%',
        alignSelf: 'center',
        padding: spacing.xs,
        borderTopLeftRadius: 16,
        borderTopRightRadius: 16,
      },
      menu: { ...edged, ...surface, position: 'absolute', width: 280, maxHeight: MENU_MAX_HEIGHT, padding: 4 },
      search: { ...text, ...edged, minHeight: controls.minTouchTarget, margin: 4, paddingHorizontal: spacing.sm },
      option: { ...row, paddingHorizontal: spacing.sm, paddingVertical: 4, borderRadius: radius.sm },
      chosen: { backgroundColor: colors.accentSoft },
      optionText: text,
      checkSlot: { width: 16 },
      box: {
        width: 20,
        height: 20,
        borderWidth: 2,
        borderRadius: radius.sm,
        borderColor: colors.borderStrong,
        alignItems: 'center',
        justifyContent: 'center',
      },
      boxChecked: { borderColor: colors.accent, backgroundColor: colors.accent },
    });
  }, [colors, typography]);
}

/**
 * Where the control stands, in window coordinates; bottom is its lower edge, measured from the top
 * of the window.
 */
interface Anchor {
  x: number;
  width: number;
  bottom: number;
}

/**
 * The open state, position and focus handling that both selects share. The caller must put the
 * returned control ref on its touchable, or neither measuring nor the return of focus works.
 */
function useList() {
  const control = useRef<HostInstance>(null);
  const [isOpen, setOpen] = useState(false);
  const [anchor, setAnchor] = useState<Anchor | null>(null);
  const wasOpen = useRef(false);
  // Gives focus back to the control once the list has closed. The ref remembers the previous
  // state, so the first run after mounting, when the list is closed too, doesn't grab the focus.
  useEffect(() => {
    if (wasOpen.current && !isOpen) control.current?.focus();
    wasOpen.current = isOpen;
  }, [isOpen]);
  // The old anchor is dropped first, since the control may have moved since the last time. The
  // measurement arrives through a callback; until then the menu uses its fallback position.
  const open = () => {
    setAnchor(null);
    setOpen(true);
    control.current?.measureInWindow((x, y, width, height) => setAnchor({ x, width, bottom: y + height }));
  };
  return { control, isOpen, anchor, open, close: () => setOpen(false) };
}

/**
 * What a select hands to the layer that shows its options.
 */
interface ListLayerProps {
  label: string;
  anchor: Anchor | null;
  /** The menu's horizontal place in a window of this width. */
  place: (windowWidth: number) => ViewStyle;
  onClose: () => void;
  children: ReactNode;
}

/**
 * Puts the options into a menu beside the control or a sheet at the bottom, decided anew whenever
 * the window's size changes. The sheet ignores both anchor and place.
 */
function ListLayer({ label, anchor, place, onClose, children }: ListLayerProps) {
  const styles = useSelectStyles();
  const { width, height } = useWindowDimensions();
  const insets = useSafeAreaInsets();
  // Zero until the first layout reports the real height; the menu then moves up if it would pass
  // the lower edge. In a window 800 high, a control ending at 700 asks for a top of 704, but a
  // menu 300 high gets 800 - 8 - 300 = 492.
  const [menuHeight, setMenuHeight] = useState(0);
  const isMenu = width >= MENU_FROM_WIDTH;
  // A control near the window's lower edge would otherwise open its options out of reach.
  const top = Math.max(EDGE, Math.min(anchor ? anchor.bottom + 4 : 32, height - EDGE - menuHeight));
  // The backdrop comes before the panel and so lies beneath it: a tap beside the options closes
  // the list, a tap on them doesn't. Only the sheet dims what is behind it.
  return (
    <ModalWindow label={label} onClose={onClose} animation={isMenu ? 'none' : 'slide'}>
      <KeyboardAvoidingView behavior="padding" style={styles.sheetLayer}>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t('closeList')}
          onPress={onClose}
          style={isMenu ? styles.menuBackdrop : styles.sheetBackdrop}
        />
        <View
          accessibilityViewIsModal
          onLayout={(event) => setMenuHeight(event.nativeEvent.layout.height)}
          style={
            isMenu ? [styles.menu, place(width), { top }] : [styles.sheet, { paddingBottom: insets.bottom + EDGE }]
          }
        >
          {children}
        </View>
      </KeyboardAvoidingView>
    </ModalWindow>
  );
}

interface OptionRowProps {
  label: string;
  detail?: string | undefined;
  checked: boolean;
  /**
   * Set for lists that allow several choices; otherwise the row acts as a radio button.
   */
  checkbox?: boolean;
  onPress: () => void;
}

/**
 * Joins both lines for screen readers, as in "Cedar, South", so options with equal labels can
 * still be told apart.
 */
const withDetail = ({ label, detail }: Omit<SelectOption, 'value'>) => (detail ? `${label}, ${detail}` : label);

/**
 * One option in either list. A checkbox row shows its state in the box, a radio row by its
 * background and a mark at the end. The slot for that mark is there even when empty, so the text
 * keeps its width when the choice changes.
 */
function OptionRow({ label, detail, checked, checkbox = false, onPress }: OptionRowProps) {
  const styles = useSelectStyles();
  const { colors } = useTheme();
  return (
    <Touchable
      accessibilityRole={checkbox ? 'checkbox' : 'radio'}
      accessibilityLabel={withDetail({ label, detail })}
      accessibilityState={{ checked }}
      onPress={onPress}
      style={[styles.option, checked && !checkbox && styles.chosen]}
    >
      {checkbox && (
        <View style={[styles.box, checked && styles.boxChecked]}>
          {checked && <CheckMark color={colors.surface} />}
        </View>
      )}
      <View style={styles.grow}>
        <Text style={styles.optionText}>{label}</Text>
        {detail ? <Text style={styles.detail}>{detail}</Text> : null}
      </View>
      {!checkbox && <View style={styles.checkSlot}>{checked && <CheckMark color={colors.accent} />}</View>}
    </Touchable>
  );
}

function ChevronDown({ size = 20 }: { size?: number }) {
  return <Strokes path="M6 9l6 6l6 -6" size={size} color={useTheme().colors.textMuted} />;
}

export interface SelectOption {
  /**
   * Must be unique within the options: it serves as the row's key and finds the chosen option.
   */
  value: string;
  label: string;
  /** A second line, which is searched too. */
  detail?: string | undefined;
}

export interface SelectProps {
  label: string;
  placeholder: string;
  options: readonly SelectOption[];
  /**
   * A value that no option has, such as an empty one, makes the field show the placeholder.
   */
  value: string;
  /**
   * Also called when the option already chosen is tapped again.
   */
  onChange: (value: string) => void;
  searchable?: boolean | undefined;
  searchLabel?: string | undefined;
  testID?: string | undefined;
}

/**
 * A single choice from a list, with an optional search. The value belongs to the caller; only the
 * search text and the open state live here.
 */
export function Select(props: SelectProps) {
  const { label, placeholder, options, value, onChange, searchable, searchLabel = label, testID } = props;
  const styles = useSelectStyles();
  const { colors } = useTheme();
  const { control, isOpen, anchor, open, close } = useList();
  const [search, setSearch] = useState('');
  // Looked up in all options, not in the filtered ones, so the field keeps its text while a search
  // hides the chosen row.
  const chosen = options.find((option) => option.value === value);
  const query = search.trim().toLowerCase();
  // Label and detail are joined by a space, so one query can run from the end of the first into
  // the second. An empty query is part of every text and leaves the list whole.
  const shown = options.filter((option) => `${option.label} ${option.detail ?? ''}`.toLowerCase().includes(query));
  // Lines the menu up with the control's left edge, but keeps it inside the window: with a width
  // of 1000 and a control at 900, left becomes 1000 - 360 - 8 = 632. Before the control is
  // measured it is 12.
  const place = (windowWidth: number) => ({
    width: SELECT_MENU_WIDTH,
    left: anchor ? Math.max(EDGE, Math.min(anchor.x, windowWidth - SELECT_MENU_WIDTH - EDGE)) : 12,
  });
  return (
    <>
      <Touchable
        ref={control}
        testID={testID}
        accessibilityLabel={chosen ? `${label}: ${withDetail(chosen)}` : label}
        accessibilityState={{ expanded: isOpen }}
        onPress={() => {
          // Cleared on opening, which covers every way the list may have been closed before.
          setSearch('');
          open();
        }}
        style={[styles.field, { maxWidth: '100%', alignSelf: 'stretch' }]}
      >
        <View style={styles.grow}>
          <Text numberOfLines={1} style={[styles.fieldText, !chosen && styles.muted]}>
            {chosen?.label ?? placeholder}
          </Text>
          {chosen?.detail ? (
            <Text numberOfLines={1} style={styles.detail}>
              {chosen.detail}
            </Text>
          ) : null}
        </View>
        <ChevronDown />
      </Touchable>
      {isOpen && (
        <ListLayer label={label} anchor={anchor} place={place} onClose={close}>
          {searchable && (
            <TextInput
              autoFocus
              accessibilityLabel={searchLabel}
              placeholder={searchLabel}
              placeholderTextColor={colors.textMuted}
              value={search}
              onChangeText={setSearch}
              style={styles.search}
            />
          )}
          <ScrollView
            accessibilityRole="radiogroup"
            accessibilityLabel={label}
            keyboardShouldPersistTaps="handled"
            style={{ maxHeight: 320 }}
          >
            {shown.map((option) => (
              <OptionRow
                key={option.value}
                label={option.label}
                detail={option.detail}
                checked={option.value === value}
                onPress={() => {
                  // One tap settles a single choice, so the list closes without waiting for the
                  // caller to pass the new value.
                  close();
                  onChange(option.value);
                }}
              />
            ))}
            {shown.length === 0 && (
              <View style={styles.option}>
                <Text style={[styles.optionText, styles.muted]}>{t('pickerNoMatch')}</Text>
              </View>
            )}
          </ScrollView>
        </ListLayer>
      )}
    </>
  );
}

export interface ProjectSelectProps {
  projects: readonly ProjectChoice[];
  /** Empty means all projects; a single choice is a list of at most one id. */
  value: readonly string[];
  /**
   * Gets an empty list when all projects are meant, never a list to be read as "none".
   */
  onChange: (ids: string[]) => void;
  multiple?: boolean | undefined;
  disabled?: boolean | undefined;
  /** A borderless line of text instead of a field. */
  fieldRow?: boolean | undefined;
}

/**
 * Filters by project, with one choice or several. Without projects it shows nothing, and a lone
 * project is plain text, as there is nothing to choose.
 */
export function ProjectSelect(props: ProjectSelectProps) {
  const { projects, value, onChange, multiple = false, disabled = false, fieldRow = false } = props;
  const styles = useSelectStyles();
  const { control, isOpen, anchor, open, close } = useList();
  const title = t('filterProject');
  const [only] = projects;
  // These early returns must stay below the hooks, because React needs the same hooks in the same
  // order when the number of projects changes.
  if (!only) return null;
  if (projects.length === 1) {
    return <Text numberOfLines={1} style={styles.plain}>{`${title}: ${only.name}`}</Text>;
  }

  const summary = projectSummary(projects, value);
  // The full list in display order, which toggleProject needs to order its result and to notice
  // that everything has been chosen.
  const ids = projects.map(({ id }) => id);
  // With several choices the list stays open for the next tap; a single choice closes it.
  const choose = (next: string[]) => {
    if (!multiple) close();
    onChange(next);
  };
  // Lines the menu up with the control's right edge: a control at 600 with a width of 300 in a
  // window of 1000 gives right = 100. For one at 8 with a width of 100 in a window of 800, the
  // bound 800 - 280 - 8 = 512 replaces 692, which puts the menu's left edge at 8.
  const place = (windowWidth: number) => ({
    // The second bound keeps the menu of a short control at the left edge inside the window.
    right: anchor ? Math.max(EDGE, Math.min(windowWidth - anchor.x - anchor.width, windowWidth - 280 - EDGE)) : 12,
  });
  // With several choices, an empty value ticks every row, yet the first tap on a project narrows
  // the selection to that one instead of removing it. With a single choice, an empty value ticks
  // only the row for all projects.
  return (
    <>
      <Touchable
        ref={control}
        accessibilityLabel={`${title}: ${summary}`}
        accessibilityState={{ expanded: isOpen, disabled }}
        disabled={disabled}
        onPress={open}
        style={[fieldRow ? styles.line : styles.field, disabled && { opacity: 0.5 }]}
      >
        <Text numberOfLines={1} style={[styles.fieldText, fieldRow ? styles.muted : { flexGrow: 1 }]}>
          {fieldRow ? summary : `${title}: ${summary}`}
        </Text>
        <ChevronDown size={fieldRow ? 18 : 20} />
      </Touchable>
      {isOpen && (
        <ListLayer label={title} anchor={anchor} place={place} onClose={close}>
          <ScrollView
            role={multiple ? 'group' : 'radiogroup'}
            accessibilityLabel={title}
            keyboardDismissMode={keyboardDismissMode}
          >
            <OptionRow
              label={t('filterAllProjects')}
              checked={value.length === 0}
              checkbox={multiple}
              onPress={() => choose([])}
            />
            {projects.map(({ id, name }) => (
              <OptionRow
                key={id}
                label={name}
                checked={multiple ? value.length === 0 || value.includes(id) : value[0] === id}
                checkbox={multiple}
                onPress={() => choose(multiple ? toggleProject(value, id, ids) : [id])}
              />
            ))}
          </ScrollView>
        </ListLayer>
      )}
    </>
  );
}
