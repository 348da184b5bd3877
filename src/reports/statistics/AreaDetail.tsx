/** One project's area on the overview: where it lies, how it is doing, the units below it, its causes and its staff. */
import { Fragment, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Card, ErrorLine, Headline, Note, Paragraph } from '../../browser/shell/pageParts';
import { browserErrorText } from '../../kit/browserErrorText';
import { Button } from '../../kit/phone/phoneControls';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import { TextAction } from '../controls';
import { Caption } from '../parts';
import { type Area, type AreaQuery, type AreaSummary, areaCsvUrl, getAreaStaff, type Transport } from './areaRequests';
import { canDrill, pipelineScale } from './areas';
import { CausesList, PipelineRow } from './bars';
import { Freshness, Medians, Warning, warningTexts } from './statsParts';

/**
 * Text keys for the link names a card may carry. A name that has no entry here draws nothing, so a
 * new kind of link stays hidden until its key is added.
 */
const LINK_LABELS = new Map([
  ['submitted', 'statsLinkSubmitted'],
  ['awaiting_coding', 'statsLinkAwaiting'],
  ['visit_notes', 'statsLinkVisitNotes'],
]);

export interface AreaDetailProps extends Area {
  summary: AreaSummary;
  /** The unit that opened by itself: there is nothing to see above it. */
  soleRoot: string | null;
  /**
   * Hides the CSV action here; OverviewTab also dims the tab and marks it as busy.
   */
  busy: boolean;
  request: Transport;
  /**
   * Picks the caption of the units list and goes into both the scale and the rows, which have to
   * agree on it.
   */
  showReported: boolean;
  /**
   * Gets only the chosen level: `{}` for all areas, `{ unit }` for a step of the path, or a row's
   * kind with its key. The present unit and site are not sent along.
   */
  onDrill: (area: Partial<Area>) => void;
  onOpenLink: (link: string) => void;
}

type Path = AreaSummary['breadcrumb'];

/**
 * The summary's own breadcrumb wins. Only when it is empty and a site is chosen is a path of one
 * step made up, named after the row with that key, or after the id itself if no row has it: site
 * "s1" without a row gives one step with "s1" as both id and name. With neither, the path stays
 * empty and AreaDetail draws none.
 */
function pathOf({ breadcrumb, rows }: AreaSummary, site: string | null): Path {
  if (breadcrumb.length > 0 || !site) return breadcrumb;
  return [{ org_unit_id: site, name: rows.find(({ key }) => key === site)?.name ?? site }];
}

/**
 * The units card is left out at a site, so the causes card then has the columns to itself. Staff
 * needs a definite area: a unit, a site or a project-wide summary; otherwise the block is not even
 * offered.
 */
export function AreaDetail(props: AreaDetailProps) {
  const { summary, unit, site, soleRoot, busy, request, onDrill, onOpenLink } = props;
  const { card, project_id: project, period } = summary;
  const path = pathOf(summary, site);
  const warnings = warningTexts(card.counts);
  const stations = summary.project_card?.stations;
  // The period comes from the summary and not from the filters, so the file covers the same time
  // as the figures on the screen.
  const download = () => window.location.assign(areaCsvUrl({ project, unit, site, period }));
  return (
    <>
      {path.length > 0 && <AreaPath path={path} soleRoot={soleRoot} onDrill={onDrill} />}
      <Card style={sheet.heading}>
        <Headline>{summary.unit?.name ?? (site ? path[0]?.name : summary.project_name)}</Headline>
        {warnings.length > 0 && (
          <View style={sheet.facts}>
            {warnings.map((text) => (
              <Warning key={text}>{text}</Warning>
            ))}
          </View>
        )}
        <View style={sheet.facts}>
          <Medians summary={summary} />
        </View>
        <Caption>{t('statsMediansAllTime')}</Caption>
        <View style={sheet.facts}>
          {Object.entries(card.links ?? {}).map(([name, link]) => {
            // An unknown name gives undefined here, which the next line returns and React draws as
            // nothing.
            const labelKey = LINK_LABELS.get(name);
            return labelKey && <TextAction key={name} label={t(labelKey)} onPress={() => onOpenLink(link)} />;
          })}
          {!busy && <TextAction label={t('statsCsv')} onPress={download} />}
        </View>
        <Freshness freshness={summary.freshness} />
      </Card>
      <View style={sheet.columns}>
        {!site && <Units {...props} />}
        <Card style={sheet.column}>
          <CausesList causes={card.causes} />
        </Card>
      </View>
      {stations && (
        <Card style={sheet.heading}>
          <Headline>{t('statsStationsHeading')}</Headline>
          <Paragraph>{t('statsStationsLine', { active: stations.active, never: stations.never_synced })}</Paragraph>
          {stations.latest_bundle_at_display ? (
            <Note>{t('statsStationsLatest', { time: stations.latest_bundle_at_display })}</Note>
          ) : null}
          {stations.oldest_last_bundle_at_display ? (
            <Note>{t('statsStationsOldest', { time: stations.oldest_last_bundle_at_display })}</Note>
          ) : null}
        </Card>
      )}
      {summary.unit || summary.project_wide || site ? <Staff request={request} area={{ project, unit, site }} /> : null}
    </>
  );
}

/**
 * The "all areas" step and the separator after it stand or fall together: for A above B the line
 * reads "All areas › A › B", but with a sole root "A › B". The last step is the present place and
 * therefore plain text. That also covers the single step pathOf makes from a site: its id is never
 * passed on as a unit.
 */
function AreaPath({ path, soleRoot, onDrill }: { path: Path } & Pick<AreaDetailProps, 'soleRoot' | 'onDrill'>) {
  const { ui, fontSize } = useTheme();
  return (
    <View role="toolbar" aria-label={t('statsPath')} style={sheet.path}>
      {!soleRoot && <TextAction label={t('statsAllAreas')} onPress={() => onDrill({})} />}
      {path.map(({ org_unit_id: unit, name }, at) => (
        <Fragment key={unit}>
          {(at > 0 || !soleRoot) && (
            <Text aria-hidden style={{ color: ui.mutedForeground }}>
              ›
            </Text>
          )}
          {at < path.length - 1 ? (
            <TextAction label={name} onPress={() => onDrill({ unit })} />
          ) : (
            <Text aria-current="location" style={{ color: ui.foreground, fontSize: fontSize.body, fontWeight: '700' }}>
              {name}
            </Text>
          )}
        </Fragment>
      ))}
    </View>
  );
}

function Units({ summary: { rows }, showReported, onDrill, onOpenLink }: AreaDetailProps) {
  // One scale is worked out from all the rows together and handed to each of them, so that their
  // bars can be compared with one another.
  const scale = pipelineScale(rows, showReported);
  return (
    <Card style={sheet.column}>
      <Headline>{t('statsRowsHeading')}</Headline>
      <Caption>{t(showReported ? 'statsPipelineKey' : 'statsPipelineKeyNoRegister')}</Caption>
      {rows.map((row) => {
        // A row without this link gets no link action. Opening is decided separately by canDrill;
        // the row's kind then serves as the field name, so a row of kind "unit" with key "u7"
        // calls onDrill with `{ unit: "u7" }`.
        const link = row.links?.submitted;
        return (
          <PipelineRow
            key={row.key}
            row={row}
            scale={scale}
            showReported={showReported}
            onOpen={canDrill(row) ? () => onDrill({ [row.kind]: row.key }) : undefined}
            link={link ? { label: t('statsLinkSubmitted'), onPress: () => onOpenLink(link) } : undefined}
          />
        );
      })}
      {rows.length === 0 && <Note>{t('statsNoRows')}</Note>}
    </Card>
  );
}

/**
 * The open state lives here and the parent gives no key, so the list stays open when the user
 * moves to another unit or site of the same project.
 */
function Staff({ request, area }: { request: Transport; area: AreaQuery }) {
  const [expanded, setExpanded] = useState(false);
  // The key is null while the block is closed. It lists the single fields because the parent
  // builds a new area object at each render, and the object itself would look changed every time.
  const { data, error, loading } = useLoad(
    expanded ? [request, area.project, area.unit, area.site] : null,
    () => getAreaStaff(request, area),
    { errorText: browserErrorText },
  );
  // Before data arrives the length is undefined, not 0, so the "none" note cannot show during
  // loading. For redacted identities another note takes its place, while rows that still come are
  // drawn either way.
  return (
    <>
      <Button
        kind="secondary"
        size="sm"
        label={t(expanded ? 'statsStaffHide' : 'statsStaffShow')}
        expanded={expanded}
        onPress={() => setExpanded(!expanded)}
        style={sheet.toggle}
      />
      {expanded && (
        <Card>
          <Headline>{t('statsStaffHeading')}</Headline>
          {loading && <Note>{t('statsStaffLoading')}</Note>}
          <ErrorLine>{error?.text}</ErrorLine>
          {data?.staff_identity_redacted ? (
            <Note>{t('statsStaffRedacted')}</Note>
          ) : (
            data?.interviewers.length === 0 && <Note>{t('statsStaffNone')}</Note>
          )}
          {data?.interviewers.map((person, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: names can repeat, and the list is only ever replaced whole
            <Paragraph key={at}>
              {t('statsStaffRow', {
                name: person.name,
                registered: person.cases_registered,
                started: person.interviews_started,
                submitted: person.submitted,
                inProgress: person.in_progress,
                attempts: person.contact_attempts_30_days,
              })}
            </Paragraph>
          ))}
          {data?.truncated && <Note>{t('statsStaffTruncated')}</Note>}
        </Card>
      )}
    </>
  );
}

/**
 * The two columns stand side by side where both fit at 380 plus the gap; otherwise they wrap, and
 * each grows to the full line. The path's negative margin takes back part of the height that the
 * touch target adds.
 */
const sheet = StyleSheet.create({
  path: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: spacing.xs,
    minHeight: controls.minTouchTarget,
    marginVertical: -spacing.xs,
  },
  heading: { gap: spacing.xxs },
  facts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.lg },
  columns: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  column: { flexGrow: 1, flexShrink: 1, flexBasis: 380 },
  toggle: { alignSelf: 'flex-start' },
});
