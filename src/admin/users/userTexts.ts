import { formatWhen } from '../../language/dateText';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { roleLabelKey } from '../../shell/roles';
import type { Account, GridUser, ProjectOption, UserGrant, UserListItem } from './userRecords';

export const filterChipLabel = (label: string): string => t('usersChipLabel', { label });
export const roleChoice = (role: string) => ({ key: role, label: t(roleLabelKey(role)) });
export const projectChoice = ({ project_id, project_name }: ProjectOption) => ({
  key: project_id,
  label: project_name,
});
/** Chip options from pairs of value and text key. */
export const choices = (...pairs: [key: string, textKey: string][]) =>
  pairs.map(([key, textKey]) => ({ key, label: t(textKey) }));

export const whenOrNever = (time: string | null | undefined): string => (time ? formatWhen(time) : t('usersStNever'));

export const contactLine = ({ email, phone }: Account): string => joined([email, phone]);

export const enrolmentText = (status: string | undefined): string =>
  t(status === 'enrolled' ? 'usersEnrolled' : status === 'revoked' ? 'usersEnrolRevoked' : 'usersEnrolNone');

export const statusLine = ({ active, enrolment }: GridUser): string =>
  joined([t(active ? 'usersActive' : 'usersInactive'), enrolmentText(enrolment?.status)]);

export function statusLineWithDevices(user: UserListItem): string {
  const { status, devices, revoked_devices } = user.enrolment ?? {};
  return joined([
    statusLine(user),
    status === 'enrolled' && t('usersDevices', { count: devices }),
    status === 'revoked' && t('usersRevokedDevices', { count: revoked_devices }),
  ]);
}

const roleAt = (role: string, place: string) => t('usersRoleAt', { role: t(roleLabelKey(role)), place });

/** Short, with the codes of project and site: "Coder · P1 · S4". */
export const grantTagLabel = ({ role, project_id, scope, site_id, unit_name }: UserGrant): string =>
  roleAt(role, joined([project_id, scope === 'project_site' && site_id, scope === 'org_unit' && unit_name]));

export const grantPlace = ({ unit_name, site_name, project_name, project_id }: UserGrant): string =>
  unit_name || site_name || t('usersWholeProject', { project: project_name || project_id });

export const grantLine = (grant: UserGrant): string => roleAt(grant.role, grantPlace(grant));

export function formatCountdown(seconds: number): string {
  const twoDigits = (value: number) => String(Math.floor(value) % 60).padStart(2, '0');
  return `${Math.floor(seconds / 3600)}:${twoDigits(seconds / 60)}:${twoDigits(seconds)}`;
}
