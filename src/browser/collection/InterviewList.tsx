/** The user's own interviews: the drafts, then those that were submitted. */
import { useRouter } from 'expo-router';
import { memo, useMemo } from 'react';
import { CaseCard, useCaseCardStyles } from '../../cases/caseCard';
import {
  type AdvancedFilter,
  EMPTY_ADVANCED,
  type FilterableRow,
  matchesAdvanced,
  matchesSearchText,
} from '../../cases/filters/advancedFilter';
import { useAreaFilter } from '../../cases/filters/areaFilter';
import { CaseFilterBar } from '../../cases/filters/CaseFilterBar';
import { Button } from '../../kit/phone/phoneControls';
import { formatDisplayTimestamp } from '../../language/dateText';
import { t } from '../../language/i18n';
import type { IntakeContext } from '../../model/access';
import { isInternalPlaceholderUnit } from '../../server/orgUnits';
import { projectOptionsOf } from '../deaths/deathRows';
import { intakeHref } from '../deaths/intakeRoutes';
import { useAppState } from '../session/appState';
import { Note } from '../shell/pageParts';

/**
 * Items are narrowed to the project first, then matched against the filters, and those that pass
 * become cards in the order they came. The area filter supplies the unit options and the lookup
 * that gives each item its area name, which is used for matching, for searching and on the card.
 * Filter changes go up through `onFilters` as partial updates and return as props, so the list
 * holds no filter state itself. Each card opens the interview form, either to resume a draft or to
 * revise a submission.
 */
type Text = string | null | undefined;

export interface InterviewItem extends FilterableRow {
  kind: 'draft' | 'submitted';
  draft_id: string;
  project_id: string;
  site_id: string;
  va_sid?: Text;
  org_unit_id?: Text;
  org_unit_name?: Text;
  site_name?: Text;
  deceased_name?: Text;
  unique_id?: Text;
  updated_at?: Text;
  /**
   * Of unknown type, so the card shows it only after checking that it is a number.
   */
  sections_saved?: unknown;
}

export interface InterviewFilters {
  search: string;
  status: 'all' | 'in_progress' | 'submitted';
  unit: string | undefined;
  advanced: AdvancedFilter;
}

/**
 * Names every filter, so that merging it over the current ones, as "clear all" does, leaves none
 * of them set.
 */
export const NO_FILTERS: InterviewFilters = { search: '', status: 'all', unit: undefined, advanced: EMPTY_ADVANCED };

/**
 * Translates an item's kind into the value of the status filter: a draft is found under
 * `in_progress`.
 */
const STATUS_OF_KIND = { draft: 'in_progress', submitted: 'submitted' };

interface InterviewListProps {
  items: readonly InterviewItem[];
  contexts: readonly IntakeContext[];
  project: string | undefined;
  training: boolean;
  /** Held by the page, so that they outlast a look at the other tab. */
  filters: InterviewFilters;
  onFilters: (changes: Partial<InterviewFilters>) => void;
}

export function InterviewList({ items, contexts, project, training, filters, onFilters }: InterviewListProps) {
  const { bootstrap } = useAppState();
  // Done before the units are collected, so the area filter is not given units that occur only in
  // another project's interviews.
  const ofProject = useMemo(() => items.filter((item) => !project || item.project_id === project), [items, project]);
  const units = useMemo(
    () => ofProject.map((item) => ({ id: item.org_unit_id, name: item.org_unit_name })),
    [ofProject],
  );
  const { orgLookup, unitOptions, unitMatches } = useAreaFilter(bootstrap?.access.projects, contexts, units, project);
  // Must stay below the hooks, which have to run in the same order on every render. It tests all
  // items: if there are interviews but none in this project, the filter bar stays and the note at
  // the end is shown instead.
  if (items.length === 0) return <Note>{t('noInterviewsYet')}</Note>;

  const projectNames = new Map(projectOptionsOf(contexts).map(({ value, label }) => [value, label]));
  const cards = ofProject.flatMap((item) => {
    const entry = orgLookup.byId.get(item.org_unit_id ?? '');
    // The name from the lookup comes first, and the one stored with the item serves when its unit
    // is unknown there. With neither, the area is empty and the card shows the site's name.
    const area = (entry?.name ?? item.org_unit_name ?? '').trim();
    const projectName = projectNames.get(item.project_id);
    const place = [area, entry?.breadcrumb, entry?.code, item.site_name, projectName];
    // All four conditions must hold. The search also covers the breadcrumb, unit code, site and
    // project, so an interview can be found by a place that its card does not show.
    const matches =
      (filters.status === 'all' || filters.status === STATUS_OF_KIND[item.kind]) &&
      unitMatches(filters.unit, item.org_unit_id, area) &&
      matchesAdvanced(item, filters.advanced) &&
      matchesSearchText(filters.search, [item.deceased_name, item.unique_id, ...place, item.date_of_death]);
    // The kind is part of the key, so a draft and a submission with the same `draft_id` would stay
    // apart. The project's name is passed on only when the contexts span more than one project, as
    // it would otherwise be the same on each card.
    return matches ? (
      <InterviewCard
        key={`${item.kind}:${item.draft_id}`}
        item={item}
        area={area || item.site_name}
        projectName={projectNames.size > 1 ? projectName : undefined}
        training={training}
      />
    ) : (
      []
    );
  });

  return (
    <>
      <CaseFilterBar
        search={filters.search}
        onSearch={(search) => onFilters({ search })}
        statusChips={[
          { key: 'all', label: t('filterAll') },
          { key: 'in_progress', label: t('filterInProgress') },
          { key: 'submitted', label: t('filterSubmitted') },
        ]}
        status={filters.status}
        onStatus={(status) => onFilters({ status })}
        allStatus="all"
        units={unitOptions}
        unitTrail={(name) => orgLookup.byName.get(name)?.trail}
        unit={filters.unit}
        onUnit={(unit) => onFilters({ unit })}
        advanced={filters.advanced}
        onAdvanced={(advanced) => onFilters({ advanced })}
        reportedLabel={t('filterDateStarted')}
        onClearAll={() => onFilters(NO_FILTERS)}
      />
      {cards.length > 0 ? cards : <Note>{t('noMatchingCases')}</Note>}
    </>
  );
}

interface InterviewCardProps {
  item: InterviewItem;
  area: Text;
  projectName: string | undefined;
  training: boolean;
}

/**
 * Skips rendering while its props stay the same, so typing in the search box does not redraw the
 * cards that remain.
 */
const InterviewCard = memo(function InterviewCard({ item, area, projectName, training }: InterviewCardProps) {
  // Renders again when the language changes.
  useAppState();
  const router = useRouter();
  const styles = useCaseCardStyles();
  const { kind, draft_id, sections_saved: count, updated_at } = item;
  const isDraft = kind === 'draft';
  // Entries that come out false or empty are dropped. A draft with 0 saved sections still gets its
  // line, because the test is for a number and not for a truthy count; a submitted interview never
  // gets one.
  const extra = Object.entries({
    sections: isDraft && typeof count === 'number' && t('sectionsSaved', { count }),
    updated: updated_at && t('metaUpdated', { value: formatDisplayTimestamp(updated_at) }),
    project: projectName && t('metaProject', { value: projectName }),
  }).flatMap(([key, text]) => (text ? { key, text } : []));
  // A draft is opened by its id alone. A revision also carries project, site and `va_sid`, under
  // names of their own, so the form can tell it from a draft to resume.
  const params = isDraft
    ? { draftId: draft_id }
    : {
        revisionDraftId: draft_id,
        revisionProjectId: item.project_id,
        revisionSiteId: item.site_id,
        revisionVaSid: item.va_sid,
      };
  // The title falls back from the name to the `unique_id` and then to the `draft_id`. The
  // `unique_id` is passed as the case id only beside a name, so it does not appear twice.
  return (
    <CaseCard
      testID={`interview-card-${kind}-${draft_id}`}
      title={item.deceased_name || item.unique_id || draft_id}
      caseId={item.deceased_name ? item.unique_id : undefined}
      ageYears={item.age_years}
      sex={item.deceased_sex}
      dateOfDeath={item.date_of_death}
      area={isInternalPlaceholderUnit(area) ? undefined : area}
      extra={extra}
      badges={[isDraft ? { label: t('draftInProgress'), tone: 'accent' } : { label: t('filterSubmitted') }]}
      actions={
        <Button
          size="sm"
          kind={isDraft ? 'primary' : 'secondary'}
          label={t(isDraft ? 'resumeInterview' : 'reviseInterview')}
          style={styles.actionButton}
          onPress={() => router.push(intakeHref('interview', training, params))}
        />
      }
    />
  );
});
