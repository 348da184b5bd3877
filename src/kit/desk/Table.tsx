/** A data table of the browser front end, made of real table elements: screen readers then name a cell's row and column. */
import { type CSSProperties, createContext, type ReactNode, useContext, useMemo } from 'react';
import { radius, spacing, type Theme, useTheme } from '../theme/theme';
import { PAGE_FONT_FAMILY } from '../theme/webPalette';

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
}

export interface TableSort {
  key: string;
  direction: 'asc' | 'desc';
}

function layoutOf(columns: readonly TableColumn[], centred: boolean, { ui, typography: { subhead, caption } }: Theme) {
  const cells = columns.map(
    ({ numeric }): CSSProperties => ({
      padding: `10px ${spacing.sm}px`,
      borderTop: `1px solid ${ui.separator}`,
      fontWeight: 400,
      verticalAlign: centred ? 'middle' : 'top',
      textAlign: numeric ? 'right' : 'left',
      ...(numeric && { fontVariantNumeric: 'tabular-nums' }),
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
    sort: { padding: 0, border: 0, background: 'none', font: 'inherit', color: 'inherit', cursor: 'pointer' },
    selected: { background: ui.primaryTint },
    warning: { background: ui.warning, color: ui.warningForeground, boxShadow: `inset 3px 0 ${ui.warningBorder}` },
    hidden: { display: 'block', width: 1, height: 1, overflow: 'hidden', clipPath: 'inset(50%)' },
    below: { padding: `0 ${spacing.sm}px ${spacing.sm}px` },
  } satisfies Record<string, CSSProperties>;
  return { columns, cells, ...styles };
}

const LayoutContext = createContext<ReturnType<typeof layoutOf> | null>(null);

export interface TableProps {
  /** What screen readers call the table. */
  label: string;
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

export function Table({ label, columns, sort, onSort, minWidth, centred = false, testID, children }: TableProps) {
  const theme = useTheme();
  const layout = useMemo(() => layoutOf(columns, centred, theme), [columns, centred, theme]);
  return (
    <section aria-label={label} tabIndex={minWidth ? 0 : undefined} style={layout.frame}>
      <table aria-label={label} data-testid={testID} style={{ ...layout.table, minWidth }}>
        <thead>
          <tr>
            {columns.map(({ key, title, titleHidden, width, sortable, sortLabel }, at) => {
              const direction = sort?.key === key ? sort.direction : undefined;
              return (
                <th
                  key={key}
                  scope="col"
                  aria-sort={direction && (direction === 'asc' ? 'ascending' : 'descending')}
                  style={{ ...layout.cells[at], ...layout.head, width }}
                >
                  {sortable && onSort ? (
                    <button type="button" aria-label={sortLabel} onClick={() => onSort(key)} style={layout.sort}>
                      {title}
                      {direction && <span aria-hidden>{direction === 'asc' ? '\u00a0▲' : '\u00a0▼'}</span>}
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
  id?: string | undefined;
  testID?: string | undefined;
}

export function TableRow({ cells, below, selected = false, warning, id, testID }: TableRowProps) {
  const layout = useContext(LayoutContext);
  if (!layout) throw new Error('TableRow must be used inside Table');
  return (
    <tbody id={id} data-testid={testID} style={selected ? layout.selected : warning ? layout.warning : undefined}>
      <tr aria-current={selected || undefined}>
        {layout.columns.map(({ key, rowHeader }, at) => {
          const Cell = rowHeader ? 'th' : 'td';
          return (
            <Cell key={key} scope={rowHeader ? 'row' : undefined} style={layout.cells[at]}>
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
