/** The overview tab: counts, toolbar, the list with its pager, and the summaries. */
import { memo, useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Card, ErrorLine, Note, Paragraph } from '../../browser/shell/pageParts';
import { Checkbox, RemovableChip } from '../../kit/choices';
import { Button } from '../../kit/phone/phoneControls';
import { Row } from '../../kit/phone/ui';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { t, uiTextsKey } from '../../language/i18n';
import { ChoiceRow, TextAction, useFieldStyle } from '../controls';
import { RetryNotice } from '../parts';
import { DataCardList } from './DataCardList';
import { DataCards } from './DataCards';
import { DataPanels } from './DataPanels';
import { DataTable } from './DataTable';
import { countText, DIMMED, ExportLink, MISSING } from './dataParts';
import { columnsFor, onPage, visibleColumns } from './dataQuery';
import { type DmFilterOptions, dmExportUrl } from './dataRequests';
import { EXPORT_KINDS, type ExportKind, MAX_SEARCH_LENGTH, PAGE_SIZES } from './dataVocabulary';
import { FieldGrid, FilterChips, FilterPanel } from './FilterPanel';
import { columnLabel } from './rowParts';
import type { OverviewState } from './useOverview';

/**
 * The Record type demands a text key for every ExportKind, so a kind added to that type doesn't
 * compile until it has a label here.
 */
const EXPORT_LABELS: Record<ExportKind, string> = {
  data: 'dataExportData',
  coded_cod_snapshot: 'dataExportCoded',
  smartva_input: 'dataExportSmartvaInput',
  smartva_results: 'dataExportSmartvaResults',
  smartva_likelihoods: 'dataExportSmartvaLikelihoods',
};

/**
 * All state comes in through the props and is handed on by spreading `view`, so a part picks what
 * it needs from OverviewState. `options` is taken out first because it isn't part of that state;
 * it is undefined as long as the caller has no filter options to give.
 */
export function Overview({ options, ...view }: OverviewState & { options: DmFilterOptions | undefined }) {
  const { query, onQuery, manage, counts, actions, coder, shown, toggle } = view;
  // The button's look and its announced state both come from the same flag in `shown`, so they
  // can't disagree.
  const toggleButton = (panel: keyof typeof shown, labelKey: string) => (
    <Button
      kind={shown[panel] ? 'primary' : 'secondary'}
      size="sm"
      label={t(labelKey)}
      expanded={shown[panel]}
      onPress={() => toggle(panel)}
      style={sheet.tool}
    />
  );
  // The cards and the column chooser are children of the same fragment, so the prefixes in their
  // keys keep them apart when both hold the same language key. A changed key makes React mount the
  // part anew, which also discards whatever state it held. The export panel asks for `manage` as
  // well as its flag, since the flag alone says nothing about who may export.
  return (
    <>
      {/* Memoised, so that a new page of the list doesn't wait for them: they would keep their language. */}
      <DataCards
        key={`cards ${uiTextsKey()}`}
        filters={view.filters}
        onCard={view.pickCard}
        kpi={counts.reply}
        loadedAt={counts.loadedAt?.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }) ?? MISSING}
        busy={counts.busy}
        stale={counts.stale}
        canRefresh={manage}
        refreshing={actions.refreshing}
        onRefresh={actions.refresh}
      />
      <View style={sheet.spread}>
        <SearchForm {...view} />
        <View style={sheet.shrink}>
          <Row>
            {toggleButton('filters', 'dataFilters')}
            {toggleButton('columns', 'dataColumns')}
            {manage && toggleButton('exports', 'dataExport')}
          </Row>
        </View>
      </View>
      {shown.filters && <FilterPanel {...{ query, options, onQuery }} />}
      {shown.columns && (
        <ColumnChooser
          key={`columns ${uiTextsKey()}`}
          redacted={view.redacted}
          choices={view.choices}
          chooseColumn={view.chooseColumn}
        />
      )}
      {shown.exports && manage && <ExportPanel {...view} />}
      <FilterChips {...{ query, onQuery }} />
      {coder ? (
        <RemovableChip
          label={t('dataCoderChip', { name: coder })}
          removeLabel={t('dataCoderChipRemove', { name: coder })}
          onRemove={() => view.pickCoder('')}
        />
      ) : null}
      <Messages {...view} />
      <Results {...view} />
      {view.list.reply && <Pager {...view} />}
      {manage && (
        <>
          <Row>
            <Button
              kind="secondary"
              size="sm"
              label={t(shown.summaries ? 'dataPanelsHide' : 'dataPanelsShow')}
              expanded={shown.summaries}
              onPress={() => toggle('summaries')}
              style={sheet.summaries}
            />
          </Row>
          {shown.summaries && (
            <DataPanels
              key={uiTextsKey()}
              request={view.request}
              filters={view.filters}
              options={options}
              treeProjects={view.treeProjects}
              workflowCounts={counts.reply?.workflow_counts}
              reload={view.reload}
              onFilter={view.filterTo}
              onCoder={view.pickCoder}
            />
          )}
          <TextAction label={t('dataOpenSync')} onPress={() => window.location.assign('/data-management/')} />
        </>
      )}
    </>
  );
}

/**
 * Typed text stays a draft in this component. Enter or the button hands it to submitSearch, and
 * until then the query keeps its old search.
 */
function SearchForm({ query, redacted, submitSearch }: OverviewState) {
  const field = useFieldStyle();
  const { search } = query.filters;
  // The draft is stored with the search it was typed over. With 'fever' in force and 'fever c'
  // typed, the box holds { search: 'fever', text: 'fever c' }; if the search is then cleared
  // elsewhere, '' no longer equals 'fever' and the draft gives way to ''.
  const [box, setBox] = useState({ search, text: search });
  // Setting state while rendering makes React render again before it paints, so the old text
  // doesn't flash up as it could with an effect. The comparison ends the loop: after the update
  // both searches are equal.
  if (box.search !== search) setBox({ search, text: search });
  const label = t(redacted ? 'dataSearchMasked' : 'dataSearchPlaceholder');
  // The placeholder is gone once something is typed, so the same text also names the field for
  // screen readers. Enter can merely confirm a word in an input method, as for Japanese;
  // isComposing keeps that key press from starting a search.
  return (
    <View accessibilityRole="search" style={sheet.search}>
      <input
        type="text"
        enterKeyHint="search"
        aria-label={label}
        placeholder={label}
        maxLength={MAX_SEARCH_LENGTH}
        value={box.text}
        onChange={({ target }) => setBox({ search, text: target.value })}
        onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && submitSearch(box.text)}
        style={{ ...field, minWidth: 0, textOverflow: 'ellipsis' }}
      />
      <Button size="sm" label={t('dataSearch')} onPress={() => submitSearch(box.text)} style={sheet.tool} />
    </View>
  );
}

/**
 * Takes three props instead of the whole state, so that memo can skip it when something else
 * changes, such as the page. That works only while `choices` and `chooseColumn` keep their
 * identity between renders.
 */
const ColumnChooser = memo(function ColumnChooser({
  redacted,
  choices,
  chooseColumn,
}: Pick<OverviewState, 'redacted' | 'choices' | 'chooseColumn'>) {
  // `includes` below compares by identity, so visibleColumns has to return the very objects that
  // columnsFor returns. Copies would leave the boxes unticked.
  const visible = visibleColumns(redacted, choices);
  return (
    <Card>
      <View role="toolbar" aria-label={t('dataColumns')}>
        <FieldGrid>
          {columnsFor(redacted).map((column) => (
            <Checkbox
              key={column.key}
              label={columnLabel(column.key)}
              checked={visible.includes(column)}
              onChange={(checked) => chooseColumn(column.key, checked)}
              style={sheet.column}
            />
          ))}
        </FieldGrid>
      </View>
    </Card>
  );
});

/**
 * Every link carries the same exportParams and differs just in its kind. The links follow the
 * order of the keys in EXPORT_KINDS; the cast is needed because Object.keys gives plain strings.
 */
const ExportPanel = ({ exportParams }: OverviewState) => (
  <Card style={sheet.exports}>
    <Note>{t('dataExportNote')}</Note>
    <View style={sheet.links}>
      {(Object.keys(EXPORT_KINDS) as ExportKind[]).map((kind) => (
        <ExportLink key={kind} href={dmExportUrl(kind, exportParams)} label={t(EXPORT_LABELS[kind])} />
      ))}
    </View>
  </Card>
);

/**
 * Shows the outcome of an action and a failed load in one block, so that a single scroll brings
 * either into view.
 */
function Messages({ actions: { success, error }, list, counts, onReload }: OverviewState) {
  const { ui, typography } = useTheme();
  // A list error goes before a counts error. If an action has failed too, its text is shown in
  // place of the load error, but the retry button stays because the load still has to be repeated.
  const loadError = list.error || counts.error;
  // Empty while there is nothing to report, since the block isn't rendered then; hence the `?.` in
  // the effect.
  const block = useRef<HTMLDivElement>(null);
  // The row that was decided on can be far below, and so is the way to the next page.
  useEffect(() => {
    // An error of the counts alone doesn't move the page. 'nearest' scrolls as little as possible,
    // and not at all if the block is already in view.
    if (success || error || list.error) block.current?.scrollIntoView({ block: 'nearest' });
  }, [success, error, list.error]);
  // Must stay below the hooks, which React needs to run in the same order on each render.
  if (!success && !error && !loadError) return null;
  return (
    <div ref={block} style={{ display: 'grid', gap: spacing.xs }}>
      {loadError ? <RetryNotice onRetry={onReload}>{error || loadError}</RetryNotice> : <ErrorLine>{error}</ErrorLine>}
      {success ? (
        <Text role="alert" style={[typography.subhead, { color: ui.success }]}>
          {success}
        </Text>
      ) : null}
    </div>
  );
}

/**
 * While the list is stale, the previous rows stay on show, dimmed and with a line that says so,
 * and the total line is held back because it would describe another query. The empty card waits
 * for `list.current`, so it can't appear before an answer to the present query.
 */
function Results({ list, rows, columns, handlers, query, onQuery, lastPage, narrow }: OverviewState) {
  // Being busy dims the list only when it has rows, which keeps the first loading note readable.
  const hasRows = rows.length > 0;
  const page = { rows, columns, handlers, query };
  return (
    <View aria-busy={list.busy} style={[sheet.results, ((list.busy && hasRows) || list.stale) && { opacity: DIMMED }]}>
      {list.stale && hasRows && <Paragraph>{t('dataShowingPrevious')}</Paragraph>}
      {list.reply && !list.stale && (
        <View role="status">
          <Note>{t('dataTotalLine', { total: countText(list.reply.total), page: query.page, last: lastPage })}</Note>
        </View>
      )}
      {!list.reply && !list.error && (
        <View style={sheet.loading}>
          <Note>{t('loading')}</Note>
        </View>
      )}
      {list.current && !hasRows && (
        <Card>
          <Paragraph>{t('dataNoRows')}</Paragraph>
        </Card>
      )}
      {/* The rows are memoised, and would keep their language. */}
      {hasRows &&
        (narrow ? (
          <DataCardList key={uiTextsKey()} {...page} />
        ) : (
          <DataTable key={uiTextsKey()} {...page} onQuery={onQuery} />
        ))}
    </View>
  );
}

/**
 * Holds no page of its own: it builds the next query and hands it to onQuery. It is rendered once
 * there is a reply.
 */
function Pager({ query, onQuery, lastPage }: OverviewState) {
  // The caller works out `disabled`. Page 1 blocks the way back, so page 0 is never asked for, and
  // `>=` also covers an address beyond the end: on page 5 of 3 the next button is off, while the
  // previous one leads to 4.
  const step = (labelKey: string, page: number, disabled: boolean) => (
    <Button
      kind="secondary"
      size="sm"
      label={t(labelKey)}
      disabled={disabled}
      onPress={() => onQuery(onPage(query, page))}
      style={sheet.tool}
    />
  );
  // A new size starts again at page 1, because the same page number would mean other rows: page 4
  // begins at row 61 with 20 rows a page, but at row 151 with 50. The choices are strings, so the
  // size is turned back into a number.
  return (
    <View style={sheet.spread}>
      <Row>
        {step('dataPrevious', query.page - 1, query.page === 1)}
        {step('dataNext', query.page + 1, query.page >= lastPage)}
      </Row>
      <ChoiceRow
        label={t('dataPageSize')}
        options={PAGE_SIZES.map((size) => ({ value: String(size), label: String(size) }))}
        value={String(query.size)}
        onChange={(size) => onQuery({ ...onPage(query, 1), size: Number(size) })}
      />
    </View>
  );
}

/**
 * The search starts at 320 wide, grows to 520 and may shrink; when the tools no longer fit beside
 * it, they wrap below. The loading note's height keeps what follows from jumping up.
 */
const sheet = StyleSheet.create({
  spread: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'flex-end',
    justifyContent: 'space-between',
    gap: spacing.xs,
  },
  shrink: { flexShrink: 1 },
  search: { flexDirection: 'row', flexBasis: 320, flexGrow: 1, flexShrink: 1, maxWidth: 520, gap: spacing.xs },
  tool: { minHeight: controls.minTouchTarget, minWidth: 0, paddingHorizontal: spacing.md },
  column: { minHeight: 32 },
  exports: { gap: 0 },
  links: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.lg },
  summaries: { marginTop: spacing.md },
  results: { gap: spacing.xs },
  loading: { minHeight: 240 },
});
