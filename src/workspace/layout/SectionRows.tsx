/*
 * Turns the categories of a case into pressable rows with an icon, a name and the numbers of
 * responses and attachments. It holds no state: the selected code comes in as a prop, and a press
 * only reports the code through onSelect, so a row is highlighted once the owner passes that code
 * back. The props type and the row style are exported for the components that place the list.
 */
import { StyleSheet, Text, View } from 'react-native';
import type { WorkspaceCategory } from '../../coding/contracts/workspace';
import { Icon, icons, sectionIcon } from '../../kit/icons';
import { Touchable } from '../../kit/Touchable';
import { controls, spacing, useTheme } from '../../kit/theme/theme';

/**
 * The code identifies a category here: it is the React key, the mark of the selected row and the
 * argument of onSelect, so it has to be unique within the list.
 */
export interface SectionListProps {
  categories: readonly WorkspaceCategory[];
  selectedCode: string;
  onSelect: (code: string) => void;
}

/** One row per category of the case. */
export function SectionRows({ categories, selectedCode, onSelect }: SectionListProps) {
  const { ui, typography } = useTheme();
  return categories.map(({ code, nav_label, icon_name, count = 0, attachment_count: attachments = 0 }) => {
    const selected = code === selectedCode;
    // On the filled background of the selected row, icon, name and numbers all take the one
    // contrasting colour; elsewhere each keeps its own.
    const tone = (color: string) => (selected ? ui.primaryForeground : color);
    const countStyle = [typography.subhead, { color: tone(ui.mutedForeground) }];
    // Says what the bare numbers mean. Zero counts become false and are filtered out: a category
    // "Story" with 3 responses and no attachments is read as "Story, 3 responses".
    const spoken = [nav_label, count > 0 && `${count} responses`, attachments > 0 && `${attachments} attachments`];
    return (
      <Touchable
        key={code}
        accessibilityLabel={spoken.filter(Boolean).join(', ')}
        accessibilityState={{ selected }}
        onPress={() => onSelect(code)}
        style={({ pressed }) => [
          sectionRow,
          (selected || pressed) && { backgroundColor: selected ? ui.primary : ui.muted },
        ]}
      >
        <Icon name={sectionIcon(icon_name)} size={24} color={tone(ui.primary)} />
        <Text style={[typography.body, sheet.label, { color: tone(ui.foreground) }]}>{nav_label}</Text>
        {count > 0 && <Text style={countStyle}>{count}</Text>}
        {attachments > 0 && (
          <View style={sheet.attachments}>
            <Icon name={icons.attachments} size={16} color={tone(ui.mutedForeground)} />
            <Text style={countStyle}>{attachments}</Text>
          </View>
        )}
      </Touchable>
    );
  });
}

const sheet = StyleSheet.create({
  row: {
    minHeight: controls.minHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xxs,
  },
  label: { flex: 1 },
  attachments: { flexDirection: 'row', alignItems: 'center' },
});

/**
 * Shared so that other rows, such as the closing row of the sliding panel, line up with the
 * categories.
 */
export const sectionRow = sheet.row;
