/** The tables of the causes tab. */
import { type CSSProperties, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Card, Headline, Note } from '../../browser/shell/pageParts';
import { Chevron } from '../../kit/desk/formKit';
import { Table, type TableColumn, TableRow } from '../../kit/desk/Table';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { StatPressable, TextAction } from '../controls';
import { formatPercent } from '../format';
import { Caption } from '../parts';
import { ageSexTotals, type CauseNode, type ScopeSection } from './causesQuery';
import { MISSING, Subheading } from './dataParts';
import type { AgeSexRow } from './dataRequests';

const CELL: CSSProperties = { padding: `${spacing.xxs}px ${spacing.xs}px`, height: 32, verticalAlign: 'middle' };
const CHEVRON_SIZE = 16;
/**
 * One step is a chevron and the gap behind it. A group draws its chevron before its label, so an
 * entry without one, a level further down, starts exactly below the label of its parent.
 */
const INDENT = CHEVRON_SIZE + spacing.xxs;

/** The first column names the rows; the others hold numbers. */
const columnsOf = (first: string, ...numbers: string[]): TableColumn[] => [
  { key: first, title: t(first), rowHeader: true, style: CELL },
  ...numbers.map((key) => ({
    key,
    title: t(key),
    numeric: true,
    // In a narrow window the total stays in sight.
    sticky: key === 'causesColTotal',
    width: '14%',
    style: { ...CELL, whiteSpace: 'nowrap' },
  })),
];
/**
 * Both tables that use this must give their cells in the same order, with the total last.
 */
const BY_SEX = ['causesColMale', 'causesColFemale', 'causesColUnknown', 'causesColTotal'];

/**
 * Expects a percentage, not a fraction: 5 of 20 has to come in as 25.
 */
export const withShare = (count: number | string, percent: number): string => `${count} · ${formatPercent(percent)}%`;

/**
 * The share of a row comes with the reply, while the bottom line is added up here from the rows
 * given and shows no share. Missing counts are shown as 0, just as the sums treat them.
 */
export function AgeSexTable({ rows }: { rows: readonly AgeSexRow[] }) {
  const { male, female, unknown, total } = ageSexTotals(rows);
  return (
    <Table label={t('causesAgeSexHeading')} columns={columnsOf('causesColAgeBand', ...BY_SEX)} minWidth={320}>
      {rows.map((row) => (
        <TableRow
          key={row.age_band}
          cells={[
            row.age_band,
            row.male_count ?? 0,
            row.female_count ?? 0,
            row.unknown_count ?? 0,
            withShare(row.total_count ?? 0, row.total_percent ?? 0),
          ]}
        />
      ))}
      <TableRow total cells={[t('causesColTotal'), male, female, unknown, total]} />
    </Table>
  );
}

/**
 * The open rows are kept by the caller, in one set for all sections.
 */
interface ScopeTableProps {
  section: ScopeSection;
  /** Row ids, of all sections. */
  expanded: ReadonlySet<string>;
  /**
   * Gets the id with the section in it, in the form that `expanded` holds.
   */
  onToggle: (id: string) => void;
}

export function ScopeTable({ section, expanded, onToggle }: ScopeTableProps) {
  const { ui, typography } = useTheme();
  // Two sections can have the same category, and so the same node key. Without the section in
  // front, opening it in one would open it in the other.
  const idOf = (node: CauseNode) => `${section.key}|${node.key}`;
  // Puts a parent directly before its children and leaves out everything below a closed node. A
  // descendant whose id is still in the set shows up open again when its parent is reopened.
  const flatten = (nodes: CauseNode[]): CauseNode[] =>
    nodes.flatMap((node) => [node, ...(expanded.has(idOf(node)) ? flatten(node.children) : [])]);

  function nameOf(node: CauseNode) {
    const { label, level, children } = node;
    const open = expanded.has(idOf(node));
    const indent = { marginLeft: level * INDENT };
    // An entry without children has nothing to open, so it is plain text and not a control.
    if (children.length === 0) return <div style={indent}>{label}</div>;
    return (
      <StatPressable
        label={t(open ? 'causesCollapse' : 'causesExpand', { label })}
        selected={open}
        onPress={() => onToggle(idOf(node))}
        style={[sheet.group, indent]}
      >
        <View>
          <Chevron expanded={open} size={CHEVRON_SIZE} color={ui.primary} />
        </View>
        <Text style={[typography.subhead, sheet.label, level === 0 && sheet.strong, { color: ui.primary }]}>
          {label}
        </Text>
      </StatPressable>
    );
  }

  // The level is part of the key because names can contain a slash: a category called 'A/B' and
  // the subcategory B of A both have the key 'A/B'. The share is of the section, so 5 deaths of 20
  // give 25; a section without coded deaths shows the bare number instead of dividing by zero.
  return (
    <Table label={section.label} columns={columnsOf('causesColGrouping', ...BY_SEX)} minWidth={440}>
      {flatten(section.tree).map((node) => (
        <TableRow
          key={`${node.level} ${node.key}`}
          cells={[
            nameOf(node),
            node.male,
            node.female,
            node.unknown,
            <span key="total" style={{ fontWeight: 600 }}>
              {section.total > 0 ? withShare(node.total, (100 * node.total) / section.total) : node.total}
            </span>,
          ]}
        />
      ))}
    </Table>
  );
}

/**
 * Sets the order of the lists. Entries are picked by these exact strings, which also complete the
 * text key of the caption, so a change here needs a matching text.
 */
const REASONS = [
  'not_included_in_scheme',
  'not_eligible_for_coding',
  'icd11_not_included_in_scheme',
  'icd11_scheme_has_no_icd11_rows',
];

/** The coded deaths that match no reporting category. */
export function Dropped({ sections }: { sections: readonly ScopeSection[] }) {
  const [shown, setShown] = useState(false);
  // The total decides whether the card appears and is named on the button; sections that add
  // nothing to it are filtered out below.
  const count = sections.reduce((sum, { unmatched }) => sum + unmatched, 0);
  if (count === 0) return null;
  return (
    <Card>
      <Headline>{t('causesDroppedHeading')}</Headline>
      <TextAction
        label={shown ? t('causesDroppedHide') : t('causesDroppedShow', { count })}
        onPress={() => setShown(!shown)}
      />
      {shown &&
        sections
          .filter(({ unmatched }) => unmatched > 0)
          .map((section) => (
            <View key={section.key} style={sheet.dropped}>
              <Subheading>{section.label}</Subheading>
              {REASONS.map((reason) => (
                <DroppedFor key={reason} reason={reason} section={section} />
              ))}
            </View>
          ))}
    </Card>
  );
}

function DroppedFor({ reason, section }: { reason: string; section: ScopeSection }) {
  const entries = section.dropped.filter(({ category }) => category === reason);
  // The ICD-11 reasons are passed over when they have no entries, while the first two then say
  // that there are none.
  if (entries.length === 0 && reason.startsWith('icd11_')) return null;
  const caption = t(`causesDropped_${reason}`);
  // `||` also replaces an empty code with the sign for a missing one, while `??` leaves a count of
  // 0 as it is.
  return (
    <>
      <Caption>{caption}</Caption>
      {entries.length === 0 ? (
        <Note>{t('causesDroppedNone')}</Note>
      ) : (
        <Table label={caption} columns={columnsOf('causesColIcd', 'causesColCount')} minWidth={200}>
          {entries.map(({ icd_code, unmatched_count }) => (
            <TableRow key={icd_code ?? ''} cells={[icd_code || MISSING, unmatched_count ?? 0]} />
          ))}
        </Table>
      )}
    </>
  );
}

/**
 * The group's height equals that of CELL, so rows that open and rows that don't are laid out for
 * the same height.
 */
const sheet = StyleSheet.create({
  group: { minHeight: 32, flexDirection: 'row', alignItems: 'center', gap: spacing.xxs },
  label: { flexShrink: 1, textAlign: 'left' },
  strong: { fontWeight: '600' },
  dropped: { maxWidth: 480, gap: spacing.xxs },
});
