/*
 * Shows one reported death as a card with the actions the user may take on it. deathActions picks
 * and orders the actions; coding gets its own button, and linkOf gives the others a label key and
 * a route for the router. A changed identifier is reported to the list through onChanged.
 */
import { type Href, useRouter } from 'expo-router';
import { memo } from 'react';
import { Text, View } from 'react-native';
import { CaseCard, useCaseCardStyles } from '../../cases/caseCard';
import { otherDraftWarning } from '../../cases/caseCardTexts';
import { IdentifierFacts } from '../../cases/identifiers/IdentifierFacts';
import type { WorkspaceApi } from '../../coding/workspaceApi';
import { Button } from '../../kit/phone/phoneControls';
import { t } from '../../language/i18n';
import { CodeNowButton } from '../../queue/CodeNowButton';
import { isInternalPlaceholderUnit } from '../../server/orgUnits';
import { AddIdentifierAction } from '../identifiers/AddIdentifierAction';
import { useAppState } from '../session/appState';
import {
  type CaseListRow,
  type DeathAction,
  type DeathRights,
  deathActions,
  deathBadges,
  unitNameOf,
} from './deathRows';
import { intakeHref } from './intakeRoutes';

/**
 * The memoised card skips a render when these keep their identity, so the list should pass the
 * same rights, api and onChanged from one render to the next.
 */
interface DeathCardProps {
  row: CaseListRow;
  rights: DeathRights;
  api: WorkspaceApi | undefined;
  onChanged: () => void;
}

/**
 * Gives the label key and the route for an action. Code is excluded from the type because it opens
 * through its own button rather than a plain link.
 */
function linkOf(
  action: Exclude<DeathAction, 'code'>,
  row: CaseListRow,
  training: boolean,
  interviewer: boolean,
): [string, Href] {
  const deathId = row.death_id;
  switch (action) {
    case 'resume': {
      const place = { projectId: row.project_id, siteId: row.site_id, orgUnitId: row.org_unit_id };
      return ['resumeInterview', intakeHref('interview', training, { draftId: row.my_draft_id, ...place })];
    }
    case 'start':
      return ['startInterview', intakeHref('interview', training, { deathId })];
    case 'edit': {
      // Who also interviews elsewhere would not find a colleague's death among their own.
      const isColleagues = interviewer && row.registered_by_me === false;
      // Becomes 'mine' just where the user may not interview the case and it is not known to be a
      // colleague's; otherwise false. With can_interview false and registered_by_me false, an
      // interviewer gets false, while a user who is no interviewer gets 'mine'.
      const registered = row.can_interview === false && !isColleagues && 'mine';
      return ['editRegistration', intakeHref('registration', training, { deathId, registered })];
    }
    case 'view':
      return ['viewDetails', intakeHref('case', training, { deathId })];
  }
}

/** Memoised, because every key typed into the search renders the list. */
export const DeathCard = memo(function DeathCard({ row, rights, api, onChanged }: DeathCardProps) {
  const { bootstrap, reload } = useAppState();
  const router = useRouter();
  const styles = useCaseCardStyles();
  const training = bootstrap?.scope === 'training';
  // An empty unit name falls through to the site. A placeholder unit is left off the card further
  // down.
  const area = unitNameOf(row) || row.site_name;

  const actions = deathActions(row, rights).map((action, index) => {
    if (action === 'code') {
      // Without the workspace api or a va_sid there is nothing to open, so no button appears. When
      // access is lost, the session reload finishes before the route is replaced.
      return api && row.va_sid ? (
        <CodeNowButton
          key={action}
          api={api}
          vaSid={row.va_sid}
          onOpen={(vaSid) => router.push(intakeHref('coding', training, { vaSid, mode: 'coding' }))}
          onAccessLost={() => void reload().then(() => router.replace('/workspace'))}
        />
      ) : null;
    }
    // The code action has returned above, which narrows the type to what linkOf accepts.
    const [labelKey, href] = linkOf(action, row, training, rights.interviewer);
    return (
      <Button
        key={action}
        size="sm"
        kind={index === 0 ? 'primary' : 'secondary'}
        label={t(labelKey)}
        style={styles.actionButton}
        onPress={() => router.push(href)}
      />
    );
  });

  // The unique_id serves as title for a case without a name and is then not repeated as caseId.
  // The notices need a strict true, so a null or absent flag shows none.
  return (
    <CaseCard
      testID={`death-card-${row.death_id}`}
      title={row.deceased_name || row.unique_id || ''}
      titleTestID="death-card-title"
      caseId={row.deceased_name ? row.unique_id : undefined}
      ageYears={row.age_years}
      sex={row.deceased_sex}
      dateOfDeath={row.date_of_death}
      area={isInternalPlaceholderUnit(area) ? undefined : area}
      lastContactAt={row.last_contact_at}
      nextVisitAt={row.next_visit_at}
      latitude={row.latitude}
      longitude={row.longitude}
      badges={deathBadges(row)}
      actions={
        <>
          {actions}
          <AddIdentifierAction row={row} onChanged={onChanged} buttonStyle={styles.actionButton} />
        </>
      }
    >
      <IdentifierFacts identifiers={row.identifiers} variant="card" />
      {row.other_draft_active === true && (
        <View style={[styles.noticeBanner, styles.noticeBannerWarning]}>
          <Text style={styles.noticeWarningText}>
            {otherDraftWarning(row.other_draft_started_at, row.other_draft_started_by)}
          </Text>
        </View>
      )}
      {row.other_complete_interview === true && (
        <View style={styles.noticeBanner}>
          <Text style={styles.noticeText}>{t('otherCompleteInterviewNotice')}</Text>
        </View>
      )}
      {row.code_now === true && (
        <View style={[styles.noticeBanner, styles.noticeBannerAccent]}>
          <Text style={styles.noticeText}>{t('readyForCode')}</Text>
        </View>
      )}
    </CaseCard>
  );
});
