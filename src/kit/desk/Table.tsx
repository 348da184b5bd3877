/** A data table of the browser front end, made of real table elements: screen readers then name a cell's row and column. */
import { type CSSProperties, createContext, type ReactNode, useContext, useId, useMemo } from 'react';
import { controls, radius, spacing, type Theme, useTheme } from '../theme/theme';
import { PAGE_FONT_FAMILY } from '../theme/webPalette';
import { Chevron } from './formKit';
import { StyleRules } from './StyleRules';

export interface TableColumn {
  key: string;
  title: string;
  /** Only screen readers get the title, as above a column of buttons. */
  titleHidden?: boolean | undefined;
  /** Points, or a share such as "20%". */
  width?: number | string | undefined;
  /** Right-aligned, with digits of equal width. */
  numeric?: boolean | undefined;
  /** Its cells name their rows. */
  rowHeader?: boolean | undefined;
  sortable?: boolean | undefined;
  /** The accessible name of its sort button, instead of the title. */
  sortLabel?: string | undefined;
  /** Stays at the right edge while the table scrolls sideways. */
  sticky?: boolean | undefined;
  /** For its header and cells. */
  style?: CSSProperties | undefined;
}

interface TableSort {
  key: string;
  direction: 'asc' | 'desc';
}

const SORT_STATES = { asc: 'ascending', desc: 'descending' } as const;

function layoutOf(
  id: string,
  columns: readonly TableColumn[],
  centred: boolean,
  { ui, typography: { subhead, caption } }: Theme,
) {
  const cells = columns.map(
    ({ numeric, sticky, style }): CSSProperties => ({
      padding: `10px ${spacing.sm}px`,
      borderTop: `1px solid ${ui.separator}`,
      fontWeight: 'inherit',
      verticalAlign: centred ? 'middle' : 'top',
      textAlign: numeric ? 'right' : 'left',
      ...(numeric && { fontVariantNumeric: 'tabular-nums' }),
      // A shadow, since a collapsed border would scroll away.
      ...(sticky && { position: 'sticky', right: 0, background: 'inherit', boxShadow: `inset 1px 0 ${ui.separator}` }),
      ...style,
    }),
  );
  const styles = {
    frame: { overflowX: 'auto', borderRadius: radius.lg, background: ui.card, outlineColor: ui.ring },
    table: {
      width: '100%',
      borderCollapse: 'collapse',
      color: ui.foreground,
      font: `${subhead.fontSize}px/${subhead.lineHeight}px ${PAGE_FONT_FAMILY}`,
    },
    head: { borderTop: 0, fontSize: caption.fontSize, fontWeight: 600, color: ui.mutedForeground },
    sortableHead: { paddingTop: 0, paddingBottom: 0, verticalAlign: 'middle' },
    sort: {
      display: 'flex',
      alignItems: 'center',
      gap: spacing.xxs,
      minHeight: controls.minTouchTarget,
      padding: 0,
      border: 0,
      background: 'none',
      font: 'inherit',
      color: 'inherit',
      whiteSpace: 'nowrap',
      cursor: 'pointer',
    },
    sorted: { color: ui.foreground },
    plain: { background: ui.card },
    total: { background: ui.secondary, fontWeight: 600 },
    inherited: { background: 'inherit' },
    selected: { background: ui.primaryTint },
    warning: { background: ui.warning, color: ui.warningForeground, boxShadow: `inset 3px 0 ${ui.warningBorder}` },
    hidden: { display: 'block', width: 1, height: 1, overflow: 'hidden', clipPath: 'inset(50%)' },
    caption: { height: 1, marginTop: -1, overflow: 'hidden', clipPath: 'inset(50%)' },
    below: { padding: `0 ${spacing.sm}px ${spacing.sm}px` },
  } satisfies Record<string, CSSProperties>;
  const classes = columns.map((_, at) => `cell${id.replace(/\W/g, '')}-${at}`);
  const rules = Object.fromEntries(cells.map((style, at) => [`.${classes[at]}`, style]));
  return { columns, classes, rules, ...styles };
}

const LayoutContext = createContext<ReturnType<typeof layoutOf> | null>(null);

export interface TableProps {
  /** What screen readers call the table. */
  label: string;
  /** Names the table itself; `label` then names only the region in which it scrolls. */
  caption?: string | undefined;
  /** Keep its identity, and memoised rows are not rendered again. */
  columns: readonly TableColumn[];
  sort?: TableSort | undefined;
  onSort?: ((key: string) => void) | undefined;
  /** In a narrower place the table scrolls sideways, also by keyboard. */
  minWidth?: number | undefined;
  /** Cells stand in the middle of their row, level with a button beside them. */
  centred?: boolean | undefined;
  testID?: string | undefined;
  /** `TableRow`s, or components that render them. */
  children?: ReactNode;
}

export function Table({
  label,
  caption,
  columns,
  sort,
  onSort,
  minWidth,
  centred = false,
  testID,
  children,
}: TableProps) {
  const theme = useTheme();
  const id = useId();
  const layout = useMemo(() => layoutOf(id, columns, centred, theme), [id, columns, centred, theme]);
  return (
    <section aria-label={label} tabIndex={minWidth ? 0 : undefined} style={layout.frame}>
      <StyleRules rules={layout.rules} />
      <table aria-label={caption ? undefined : label} data-testid={testID} style={{ ...layout.table, minWidth }}>
        {caption ? <caption style={layout.caption}>{caption}</caption> : null}
        <thead>
          <tr style={layout.plain}>
            {columns.map(({ key, title, titleHidden, width, sortable, sortLabel }, at) => {
              const direction = sort?.key === key ? sort.direction : undefined;
              return (
                <th
                  key={key}
                  scope="col"
                  className={layout.classes[at]}
                  aria-sort={direction ? SORT_STATES[direction] : sortable ? 'none' : undefined}
                  style={{
                    ...layout.head,
                    ...(onSort && layout.sortableHead),
                    ...(direction && layout.sorted),
                    width,
                  }}
                >
                  {sortable && onSort ? (
                    <button type="button" aria-label={sortLabel} onClick={() => onSort(key)} style={layout.sort}>
                      {title}
                      {direction && <Chevron size={14} direction={direction === 'asc' ? 'up' : 'down'} />}
                    </button>
                  ) : (
                    <span style={titleHidden ? layout.hidden : undefined}>{title}</span>
                  )}
                </th>
              );
            })}
          </tr>
        </thead>
        <LayoutContext value={layout}>{children}</LayoutContext>
      </table>
    </section>
  );
}

export interface TableRowProps {
  /** One per column. Plain text needs no `Text` around it. */
  cells: readonly ReactNode[];
  /** Spans all columns under the cells, such as the row's editor. */
  below?: ReactNode;
  selected?: boolean | undefined;
  /** Tinted, with an edge. A cell must say why. */
  warning?: boolean | undefined;
  /** The row of sums. */
  total?: boolean | undefined;
  id?: string | undefined;
  testID?: string | undefined;
}

export function TableRow({ cells, below, selected = false, warning, total, id, testID }: TableRowProps) {
  const layout = useContext(LayoutContext);
  if (!layout) throw new Error('TableRow must be used inside Table');
  const look = selected ? 'selected' : warning ? 'warning' : total ? 'total' : 'plain';
  return (
    <tbody id={id} data-testid={testID} style={layout[look]}>
      <tr aria-current={selected || undefined} style={warning ? undefined : layout.inherited}>
        {layout.columns.map(({ key, rowHeader }, at) => {
          const Cell = rowHeader ? 'th' : 'td';
          return (
            <Cell key={key} scope={rowHeader ? 'row' : undefined} className={layout.classes[at]}>
              {cells[at]}
            </Cell>
          );
        })}
      </tr>
      {below ? (
        <tr>
          <td colSpan={layout.columns.length} style={layout.below}>
            {below}
          </td>
        </tr>
      ) : null}
    </tbody>
  );
}
