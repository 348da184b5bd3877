/** The coded deaths by cause group, age and sex. It holds no query: every change goes back to the screen. */
import { type ReactNode, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Card, ErrorLine, Headline, Note, Paragraph } from '../../browser/shell/pageParts';
import { browserErrorText } from '../../kit/browserErrorText';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { useLoad } from '../../lib/useLoad';
import { ApiError } from '../../model/errors';
import type { WebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { capitalised } from '../../workspace/panels/answerText';
import { ChoiceRow, Labelled, SelectRow, TextAction, useFieldStyle } from '../controls';
import { formatCount, formatPercent } from '../format';
import { Caption, Spoken } from '../parts';
import {
  ALL_AGES,
  ageKey,
  CAUSES_ERROR_CODES,
  type CausesQuery,
  causesApiParams,
  groupsFor,
  parseCausesQuery,
  scopeSections,
  topCausesFor,
} from './causesQuery';
import { AgeSexTable, Dropped, ScopeTable, withShare } from './causeTables';
import { ExportLink, LabelledBar, Subheading } from './dataParts';
import { matchGender } from './dataQuery';
import {
  type CauseGroup,
  type CodAggregates,
  type CodScheme,
  codExportUrl,
  type DmFilterOptions,
  getCodAggregates,
  getCodSchemes,
} from './dataRequests';
import { DateInput, filterChoices } from './FilterPanel';
import { useFetched } from './useFetched';

/**
 * A 400 whose code is listed in CAUSES_ERROR_CODES gets its own text, under the key causesErr_
 * plus that code. Other errors, and a 400 without a code, get the general browser text.
 */
export const causesErrorText = (error: unknown): string =>
  error instanceof ApiError && error.status === 400 && CAUSES_ERROR_CODES.includes(error.code ?? '')
    ? t(`causesErr_${error.code}`)
    : browserErrorText(error);

/**
 * An open end of the period shows as an ellipsis: a start date alone reads "start → …". Without
 * either date the period is empty, and if nothing at all is left to join, the text says that all
 * is covered.
 */
function scopeText({ project, site, form_id, date_from, date_to, gender }: CausesQuery): string {
  const period = (date_from || date_to) && `${date_from || '…'} → ${date_to || '…'}`;
  return joined([project, site, form_id, period, capitalised(gender)], ' / ') || t('causesScopeAll');
}

/**
 * The screen above owns the query. A change passes the whole next query to onQuery, not just the
 * field that differs.
 */
interface ViewProps {
  query: CausesQuery;
  onQuery: (query: CausesQuery) => void;
}

interface CausesTabProps extends ViewProps {
  request: WebWorkspaceTransport;
  options: DmFilterOptions | undefined;
}

/**
 * The query becomes request parameters, and their reply feeds the summary and the charts. Kept
 * here are only things the query doesn't hold: the retry count, the open rows, the form ID being
 * typed and the name of the scheme in force.
 */
export function CausesTab({ request, options, ...view }: CausesTabProps) {
  // Part of both loads below, so one tap on retry repeats the list of schemes as well as the
  // figures.
  const [retries, setRetries] = useState(0);
  // Kept here and not in Causes, which is unmounted while there is no reply; open rows are thus
  // still open when the next one comes.
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const { form_id } = view.query;
  // The text is stored with the form ID it was typed over. Typing F1 over an empty ID gives an
  // empty form_id with text F1; once the query has F1, the two IDs differ and both become F1. A
  // form ID changed from elsewhere replaces the text in the same way.
  const [typed, setTyped] = useState({ form_id, text: form_id });
  if (typed.form_id !== form_id) setTyped({ form_id, text: form_id });
  // Built from the committed form ID, so typing alone changes no request.
  const params = causesApiParams(view.query);
  // A tap on the link also leaves the form ID's field, and follows the link before the address has answered.
  const exported = causesApiParams(parseCausesQuery({ ...view.query, form_id: typed.text }));
  // Without the list, the select still offers the scheme in force.
  const schemes = useLoad([request], () => getCodSchemes(request), { version: retries }).data?.data ?? [];
  // Until a reply is there, the summary and the charts are left out, while the controls and the
  // export link stay.
  const { data: reply, error, loading } = useFetched(request, getCodAggregates, params, retries, causesErrorText);
  // The scheme in force stays named while other filters are loading.
  const [applied, setApplied] = useState<string>();
  // Set during render, and it settles because the two are equal on the next pass. If loading ends
  // without a reply, the name is cleared.
  if (!loading && applied !== reply?.filters?.scheme_code) setApplied(reply?.filters?.scheme_code);

  function toggle(id: string): void {
    // A copy, since React would ignore the same Set with other contents. The delete answers false
    // when the ID was not there, which is when it has to be added: a closed row opens, an open one
    // closes.
    const next = new Set(expanded);
    if (!next.delete(id)) next.add(id);
    setExpanded(next);
  }

  return (
    <>
      <Controls
        {...view}
        {...{ options, schemes, applied }}
        formId={typed.text}
        onFormId={(text) => setTyped({ form_id, text })}
      />
      {/* Always there: a live region that appears with its text is not announced. */}
      <View role="status">
        {loading && <Note>{t('loading')}</Note>}
        {reply && (
          <Paragraph>
            {t('causesSummary', {
              coded: formatCount(reply.summary?.matched_total ?? 0),
              scheme: reply.summary?.scheme_used ?? '',
              scope: scopeText(view.query),
            })}
          </Paragraph>
        )}
      </View>
      {error ? (
        <View>
          <ErrorLine>{error}</ErrorLine>
          <TextAction label={t('statsRetry')} onPress={() => setRetries(retries + 1)} />
        </View>
      ) : null}
      {reply && <Causes {...view} {...{ reply, expanded }} onToggle={toggle} />}
      <View>
        <ExportLink href={codExportUrl(exported)} label={t('causesExport')} />
        <Caption>{t('causesExportNote')}</Caption>
      </View>
    </>
  );
}

interface ControlsProps extends ViewProps {
  options: DmFilterOptions | undefined;
  schemes: readonly CodScheme[];
  /** The scheme that the server took. */
  applied: string | undefined;
  /** As it is typed. */
  formId: string;
  onFormId: (text: string) => void;
}

/**
 * Each control sends a changed query straight up, except the form ID, which stays with the parent
 * as text until it is committed.
 */
function Controls({ query, onQuery, options, schemes, applied, formId, onFormId }: ControlsProps) {
  // Makes the handler for one field: set('site') returns a function that puts its value into site
  // and leaves the rest of the query alone.
  const set = (key: keyof CausesQuery) => (value: string) => onQuery({ ...query, [key]: value });
  // The scheme asked for comes before the one the server took. If the list has A and B and the
  // scheme is C, the select offers C, A, B, with C's code as its label.
  const scheme = query.scheme_code || applied || '';
  const listed = schemes.map(({ scheme_code, scheme_name }) => ({ value: scheme_code, label: scheme_name }));
  // Also while no scheme is in force: the browser would show the first one as chosen, which then can't be chosen.
  const unlisted = listed.some(({ value }) => value === scheme) ? [] : [{ value: scheme, label: scheme }];
  // Until the filter options arrive the lists are empty; the project select then stays away, as it
  // also does for a single project.
  const projects = options?.projects ?? [];
  const genders = options?.genders ?? [];
  // With a project chosen, only its sites are offered. Without one, the same site ID may come from
  // several projects, so duplicates are removed below, where the IDs become option keys.
  const sites = (options?.sites ?? [])
    .filter(({ project_id }) => !query.project || project_id === query.project)
    .map(({ site_id }) => site_id);
  // Choosing a project also clears the site, which may not belong to the new project. For the
  // gender, the query's own value is the fallback when no listed one matches.
  return (
    <Card>
      <View style={sheet.controls}>
        <SelectRow
          label={t('causesScheme')}
          options={[...unlisted, ...listed]}
          value={scheme}
          onChange={set('scheme_code')}
        />
        {projects.length > 1 && (
          <SelectRow
            {...filterChoices('project', projects)}
            value={query.project}
            onChange={(project) => onQuery({ ...query, project, site: '' })}
          />
        )}
        <SelectRow {...filterChoices('site', [...new Set(sites)])} value={query.site} onChange={set('site')} />
        <SelectRow
          {...filterChoices('gender', genders)}
          value={matchGender(genders, query.gender) || query.gender}
          onChange={set('gender')}
        />
        <FormInput value={query.form_id} text={formId} onType={onFormId} onCommit={set('form_id')} />
        <DateInput label={t('dataFilterDateFrom')} value={query.date_from} onChange={set('date_from')} />
        <DateInput label={t('dataFilterDateTo')} value={query.date_to} onChange={set('date_to')} />
      </View>
    </Card>
  );
}

/**
 * Here value is the committed form ID, and text is what stands in the field.
 */
interface FormInputProps {
  value: string;
  text: string;
  onType: (text: string) => void;
  onCommit: (formId: string) => void;
}

/**
 * Typing reports only the text; leaving the field or pressing Enter commits it. This keeps a
 * half-typed ID out of the query, and so out of the requests.
 */
function FormInput({ value, text, onType, onCommit }: FormInputProps) {
  const field = useFieldStyle();
  // Blanks around the ID don't count: F1 with spaces is no change from F1. Leaving the field after
  // Enter commits nothing more, as the query has the ID by then. An emptied field commits an empty
  // string, which lifts the filter.
  const commit = () => text.trim() !== value && onCommit(text.trim());
  return (
    <Labelled label={t('causesForm')}>
      <input
        type="text"
        aria-label={t('causesForm')}
        maxLength={64}
        value={text}
        onChange={({ target }) => onType(target.value)}
        onBlur={commit}
        onKeyDown={({ key }) => key === 'Enter' && commit()}
        style={{ ...field, width: 150 }}
      />
    </Labelled>
  );
}

interface CausesProps extends ViewProps {
  reply: CodAggregates;
  expanded: ReadonlySet<string>;
  onToggle: (id: string) => void;
}

/**
 * What remains in rows is expanded and onToggle, which go to the table of each section.
 */
function Causes({ reply, query, onQuery, ...rows }: CausesProps) {
  // Opening a row or typing a form ID renders this again with the same reply, and the sections
  // need not be rebuilt for that.
  const sections = useMemo(() => scopeSections(reply), [reply]);
  const summary = reply.summary ?? {};
  const ages = summary.age_filters ?? [];
  // The age picks the top causes and the groups out of the summary. The age and sex table and the
  // sections are not given it, so they show the whole reply. In the query, all ages is stored as
  // an empty string and not as its key.
  const age = ageKey(query.age, ages);
  // BarList prints label, so the display label has to take its place.
  const top = topCausesFor(summary, age).map((cause) => ({ ...cause, label: cause.display_label }));
  const groups = groupsFor(summary, age);
  const ageSex = summary.age_sex_distribution ?? [];
  return (
    <>
      {ages.length > 1 && (
        <ChoiceRow
          label={t('causesAgeFilter')}
          options={ages.map(({ key, label }) => ({ value: key, label }))}
          value={age}
          onChange={(key) => onQuery({ ...query, age: key === ALL_AGES ? '' : key })}
        />
      )}
      <View style={sheet.charts}>
        <View style={sheet.chart}>
          <Block titleKey="causesTopHeading" count={top.length}>
            <BarList rows={top} />
          </Block>
        </View>
        <View style={sheet.chart}>
          <Block titleKey="causesGroupsHeading" count={groups.length}>
            <BarList rows={groups} />
          </Block>
        </View>
      </View>
      <Block titleKey="causesAgeSexHeading" count={ageSex.length}>
        <AgeSexTable rows={ageSex} />
      </Block>
      <Block titleKey="causesCategoriesHeading" count={sections.length}>
        {sections.map((section) => (
          <View key={section.key}>
            <Subheading>{section.label}</Subheading>
            <Caption>{t('causesScopeTotal', { total: formatCount(section.total) })}</Caption>
            {section.tree.length > 0 && <ScopeTable section={section} {...rows} />}
            {section.unmatched > 0 && <Caption>{t('causesUnmatched', { count: section.unmatched })}</Caption>}
          </View>
        ))}
      </Block>
      <Dropped sections={sections} />
    </>
  );
}

/**
 * The count decides between content and the note for an empty block; the heading stays in both
 * cases.
 */
const Block = ({ titleKey, count, children }: { titleKey: string; count: number; children: ReactNode }) => (
  <Card style={sheet.block}>
    <Headline>{t(titleKey)}</Headline>
    {count > 0 ? children : <Note>{t('causesEmpty')}</Note>}
  </Card>
);

/**
 * The bar's width is held between 1 and 100, so that a tiny share still shows and a rounded one
 * can't overflow: 0.2 becomes 1, 42 stays 42, and 100.1 becomes 100. The figure and the spoken
 * label keep the real percentage. Groups have no rank, so their labels alone must tell their keys
 * apart.
 */
const BarList = ({ rows }: { rows: readonly (CauseGroup & { rank?: number })[] }) =>
  rows.map(({ rank, label, coded_count: count = 0, percent = 0 }) => (
    <Spoken key={`${rank} ${label}`} label={t('causesCauseRow', { label, count, percent: formatPercent(percent) })}>
      <LabelledBar
        label={rank ? `${rank}. ${label}` : label}
        figure={withShare(formatCount(count), percent)}
        width={Math.max(1, Math.min(100, percent))}
      />
    </Spoken>
  ));

/**
 * Two charts stand side by side when the row has room for 2 × 360 = 720 plus the gap; otherwise
 * the second wraps below. Shrinking lets a chart fit a screen narrower than 360.
 */
const sheet = StyleSheet.create({
  controls: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  charts: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  chart: { flexBasis: 360, flexGrow: 1, flexShrink: 1 },
  block: { flexGrow: 1 },
});
