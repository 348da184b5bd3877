/** What a user's card and detail view are made of. */
import { StyleSheet, Text, View } from 'react-native';
import { Card, ErrorLine, Note } from '../../browser/shell/pageParts';
import { browserErrorText } from '../../kit/browserErrorText';
import { useUiStyles } from '../../kit/phone/ui';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { formatWhen } from '../../language/dateText';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import { RoleChip, RoleChips } from '../../shell/RoleChip';
import { SmallButton, Stack, Subheading } from '../adminParts';
import type { Transport } from '../adminRequest';
import { OrgTree, RoleSummary } from '../organization/OrgTree';
import { projectHeader } from '../organization/orgModel';
import { useOpenedUnits } from '../organization/useOpenedUnits';
import { type Account, canEnrol, signInQrCandidate } from './userRecords';
import { getUserActivity, getUserPlacement } from './userRequests';
import { grantTagLabel } from './userTexts';

export interface UserPanelProps {
  request: Transport;
  user: Account;
}

/**
 * An account without grants gets a note instead of an empty row. The index serves as key, so a
 * chip is tied to its position in the list, not to its grant.
 */
export function GrantTags({ user: { grants } }: { user: Account }) {
  if (grants.length === 0) return <Note>{t('usersNoRoles')}</Note>;
  return (
    <RoleChips>
      {grants.map((grant, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: grants have no id, and two units may share a name
        <RoleChip key={at} role={grant.role} label={grantTagLabel(grant)} />
      ))}
    </RoleChips>
  );
}

/**
 * Renders nothing unless the account is active and at least one of its grants has a role from
 * DEVICE_ROLES. The spoken label names the user, since the visible one is the same for every
 * account.
 */
export function EnrolmentButton({ user, onPress }: { user: Account; onPress: () => void }) {
  if (!canEnrol(user)) return null;
  const spoken = t('usersIssueCodeFor', { name: user.name });
  return <SmallButton label={t('usersIssueCode')} accessibilityLabel={spoken} onPress={onPress} />;
}

interface UserActionsProps {
  user: Account;
  /** Whether the user's activity is shown. */
  open: boolean;
  onToggle: () => void;
  onIssue: () => void;
  /**
   * Without this handler the details button is left out.
   */
  onStatus?: (() => void) | undefined;
  onQr: () => void;
}

/**
 * The two sign-in buttons follow different rules. One suitable grant is enough for an enrolment
 * code, while the QR code needs every grant to be in its shorter list of roles. An active account
 * that is both coder and reviewer therefore gets the first button but not the second.
 */
export function UserActions({ user, open, onToggle, onIssue, onStatus, onQr }: UserActionsProps) {
  const { name } = user;
  return (
    <View style={sheet.actions}>
      <SmallButton label={t(open ? 'usersHideActivity' : 'usersActivity')} expanded={open} onPress={onToggle} />
      <EnrolmentButton user={user} onPress={onIssue} />
      {onStatus && (
        <SmallButton label={t('usersDetails')} accessibilityLabel={t('usersStatusFor', { name })} onPress={onStatus} />
      )}
      {signInQrCandidate(user) && (
        <SmallButton label={t('usersQr')} accessibilityLabel={t('usersQrFor', { name })} onPress={onQr} />
      )}
    </View>
  );
}

/**
 * Maps the fields read from the server's totals to their labels, in the order of the tiles. A
 * total that has no entry here is not displayed.
 */
const ACTIVITY_TILES = {
  interviews_submitted: 'usersActivityInterviews',
  deaths_reported: 'usersActivityDeaths',
  drafts_in_progress: 'usersActivityDrafts',
  coded: 'usersActivityCoded',
  not_codeable: 'usersActivityNotCodeable',
  reviewed: 'usersActivityReviewed',
};

/**
 * Loads when it is mounted, so the activity of a user is not requested until a caller renders the
 * panel.
 */
export function ActivityPanel({ request, user: { user_id, name } }: UserPanelProps) {
  const styles = useUiStyles();
  const { ui } = useTheme();
  const { data, error } = useLoad([request, user_id], () => getUserActivity(request, user_id), {
    errorText: browserErrorText,
  });
  // Tested before the data, so an error replaces the whole panel even if earlier figures are still
  // held.
  if (error) return <ErrorLine>{error.text}</ErrorLine>;
  if (!data) return <Note>{t('loading')}</Note>;
  // Totals may be missing altogether or lack a field; the tile then shows a dash. A count of 0 is
  // still shown as 0, because `??` falls back on null and undefined alone.
  const { totals, last_active_at } = data;
  return (
    <View role="group" aria-label={t('usersActivityFor', { name })} style={sheet.activity}>
      <View style={sheet.tiles}>
        {Object.entries(ACTIVITY_TILES).map(([field, labelKey]) => (
          <View key={field} style={[sheet.tile, { borderColor: ui.border }]}>
            <Text style={styles.title}>{totals?.[field] ?? '–'}</Text>
            <Note>{t(labelKey)}</Note>
          </View>
        ))}
      </View>
      <Note>{last_active_at ? t('usersLastActive', { when: formatWhen(last_active_at) }) : t('usersNeverActive')}</Note>
    </View>
  );
}

/**
 * Shows where a user works, with one card per project. A single set of opened units serves all the
 * trees, so the cards share what is expanded.
 */
export function UserPlacement({ request, user: { user_id, name } }: UserPanelProps) {
  const { opened, toggle } = useOpenedUnits(request);
  // The key is the user alone and the request is the version: another user empties the panel at
  // once, while a new request object loads again with the old cards still in place. The activity
  // panel has both in its key and starts afresh in either case.
  const { data: projects, error } = useLoad([user_id], () => getUserPlacement(request, user_id), {
    version: request,
    errorText: browserErrorText,
  });
  // The states are not exclusive: an error appears above any cards still held, and "loading" shows
  // only while there is neither. A missing `has_tree` counts as having a tree; only an explicit
  // false leaves it out.
  return (
    <Stack testID="user-placement">
      <ErrorLine>{error?.text}</ErrorLine>
      {!projects && !error && <Note>{t('loading')}</Note>}
      {projects?.length === 0 && <Note>{t('usersPlacementNone')}</Note>}
      {projects?.map((project) => (
        <Card key={project.project_id}>
          <Subheading>{projectHeader(project)}</Subheading>
          <RoleSummary project={project} />
          {project.has_tree !== false && <OrgTree project={project} opened={opened} onToggle={toggle} subject={name} />}
        </Card>
      ))}
    </Stack>
  );
}

/**
 * The tiles share the width of a row evenly and wrap once they would become narrower than 120.
 */
const sheet = StyleSheet.create({
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  activity: { gap: spacing.xs },
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs },
  tile: { flex: 1, minWidth: 120, padding: spacing.xs, borderWidth: 1, borderRadius: radius.md },
});
