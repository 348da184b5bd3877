import { StyleSheet, Text, View } from 'react-native';
import { Icon, icons } from '../../kit/icons';
import { Button } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { spacing, useTheme } from '../../kit/theme/theme';
import type { AccessProject } from '../../model/access';
import { Headline } from '../shell/pageParts';
import { projectSubline, type RoleBlock, rolesOfBlock } from './homeRules';

/** In a narrow window only the first block is a whole card. */
export function RoleBlocks({ blocks, projects }: { blocks: RoleBlock[]; projects: readonly AccessProject[] }) {
  const { narrow } = useTheme();
  if (blocks.length === 0) return null;
  return (
    <View style={narrow ? sheet.column : sheet.grid}>
      {blocks.map((block, index) =>
        narrow && index > 0 ? (
          <BlockRow key={block.key} block={block} />
        ) : (
          <BlockCard key={block.key} block={block} subline={projectSubline(projects, rolesOfBlock(block.key))} />
        ),
      )}
    </View>
  );
}

function BlockCard({ block, subline }: { block: RoleBlock; subline: string }) {
  const styles = useUiStyles();
  const { narrow, typography, colors } = useTheme();
  return (
    <View style={[styles.card, !narrow && sheet.cell]}>
      <View>
        <Headline>{block.title}</Headline>
        {subline ? (
          <Text numberOfLines={1} style={styles.muted}>
            {subline}
          </Text>
        ) : null}
      </View>
      <View style={[sheet.grid, sheet.metrics]}>
        {block.metrics.map(({ label, value }) => (
          <View key={label} style={sheet.metric}>
            <Text style={[typography.largeTitle, { color: colors.text }]}>{value}</Text>
            <Text style={styles.muted}>{label}</Text>
          </View>
        ))}
      </View>
      <Row>
        <Button size="sm" label={block.cta} onPress={block.onPress} />
      </Row>
    </View>
  );
}

function BlockRow({ block: { title, metrics, cta, onPress } }: { block: RoleBlock }) {
  const styles = useUiStyles();
  const { colors } = useTheme();
  const [first] = metrics;
  return (
    <Touchable
      accessibilityLabel={`${title}: ${first?.value} ${first?.label}. ${cta}`}
      onPress={onPress}
      style={[styles.card, sheet.row]}
    >
      <View style={sheet.rowTexts}>
        <Text numberOfLines={1} style={styles.fieldLabel}>
          {title}
        </Text>
        <Text numberOfLines={1} style={styles.muted}>
          {first?.label}
        </Text>
      </View>
      <Text style={styles.headline}>{first?.value}</Text>
      <Icon name={icons.chevronRight} color={colors.textMuted} />
    </Touchable>
  );
}

const sheet = StyleSheet.create({
  column: { gap: spacing.xs },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  cell: { flexGrow: 1, flexShrink: 1, flexBasis: '45%', minWidth: 280 },
  metrics: { flexGrow: 1, alignContent: 'flex-start', columnGap: spacing.md },
  metric: { minWidth: 96, flexGrow: 1, flexBasis: 104 },
  row: { flexDirection: 'row', alignItems: 'center', paddingVertical: spacing.sm },
  rowTexts: { flex: 1 },
});
