/** What the server says about accounts, and which actions an account is offered. */

type Time = string | null | undefined;
type Text = string | null | undefined;

export interface ProjectOption {
  project_id: string;
  project_name: string;
}

export interface UserGrant {
  role: string;
  project_id: string;
  project_name?: Text;
  /** Anything but "project_site" and "org_unit" is the whole project. */
  scope?: string;
  site_id?: Text;
  site_name?: Text;
  unit_name?: Text;
  /** The key of its place in the grant grid. */
  unit?: string;
}

/** What the list and the grid both know of an account. */
export interface Account {
  user_id: string;
  name: string;
  email?: Text;
  phone?: Text;
  active: boolean;
  grants: UserGrant[];
}

export interface UserListItem extends Account {
  enrolment: { status: string; devices: number; revoked_devices: number };
}

export interface GridUser extends Account {
  created_at?: Time;
  enrolment: { status: string };
}

export interface UserPage<User, Options> {
  users: User[];
  total: number;
  /** Left out where the earlier ones still hold. */
  options?: Options | undefined;
}

export interface UserListOptions {
  projects: ProjectOption[];
  units: { org_unit_id: string; unit_name: string; level_name: string }[];
}

export interface GridOptions {
  mode: string;
  units: { key: string; label: string }[];
  cadres: { cadre_id: string; cadre_name: string }[];
}

export type UserListPage = UserPage<UserListItem, UserListOptions>;
export type GridPage = UserPage<GridUser, GridOptions>;

export interface UserActivity {
  totals?: Record<string, number>;
  last_active_at?: Time;
}

export interface SignInQrRecord {
  status: string;
  issued_at?: Time;
  expires_at?: Time;
  redeemed_at?: Time;
}

export interface SignInQrIssue {
  /** Both only with the delivery "show". */
  code?: string;
  qr_png?: string;
  expires_at: string;
}

export interface EnrolmentCodeIssue extends SignInQrIssue {
  max_uses: number;
}

export interface UserStatus {
  active: boolean;
  created_at?: Time;
  terms_accepted: boolean;
  terms_accepted_at?: Time;
  email_verified: boolean;
  email_verified_at?: Time;
  verification_email_sent_at?: Time;
  password_set: boolean;
  password_emailed_at?: Time;
  passkeys?: { count: number; last_used_at?: Time };
  enrolment_codes?: { code_id?: Text; status: string; generated_at?: Time; project_id?: Text; expires_at?: Time }[];
  devices?: { device_id: string; name: string; platform?: Text; last_seen_at?: Time }[];
  mobile?: { status: string; devices: number; revoked_devices: number; last_seen_at?: Time };
  sign_in_qrs?: SignInQrRecord[];
  training?: {
    session_name?: Text;
    session_code?: Text;
    session_status?: Text;
    role?: Text;
    coder_slot?: Text;
    onboarded: boolean;
    onboarded_at?: Time;
  }[];
}

export interface GridRowChange {
  project_id: string;
  unit: string;
  roles: string[];
  name?: string;
  phone?: string;
  active?: boolean;
  cadre_id?: string;
}

export interface GridRowResult {
  user: GridUser;
  invited?: boolean;
  enrolment_email?: Text;
  warnings?: string[];
}

export interface AccountFile {
  filename: string;
  /** Base64. */
  content: string;
}

export interface ImportRow {
  row: number;
  name: string;
  email: string;
  phone?: Text;
  status: 'new' | 'exists' | 'invalid';
  reason?: Text;
  phone_clash: boolean;
}

export interface ImportResult {
  rows?: ImportRow[];
  counts: Record<ImportRow['status'], number>;
  created?: number;
}

/** The roles that work in the phone app. */
export const DEVICE_ROLES: readonly string[] = ['interviewer', 'death_reporter', 'coder', 'coding_tester', 'reviewer'];
/** A QR code signs in whoever scans it, so it is not for accounts with wider rights than these. */
const SIGN_IN_QR_ROLES: readonly string[] = ['interviewer', 'death_reporter', 'coder'];
export const GRID_ROLES = [
  'death_reporter',
  'interviewer',
  'interview_supervisor',
  'coder',
  'reviewer',
  'data_manager',
] as const;
export type GridRole = (typeof GRID_ROLES)[number];

type Holder = Pick<Account, 'grants'>;

export function enrolmentProjects({ grants }: Holder): ProjectOption[] {
  const projects = new Map<string, ProjectOption>();
  for (const { role, project_id, project_name } of grants) {
    if (DEVICE_ROLES.includes(role) && !projects.has(project_id)) {
      projects.set(project_id, { project_id, project_name: project_name || project_id });
    }
  }
  return [...projects.values()];
}

export const canEnrol = (user: Account): boolean => user.active && enrolmentProjects(user).length > 0;

export const signInQrCandidate = ({ active, grants }: Pick<Account, 'active' | 'grants'>): boolean =>
  active && grants.length > 0 && grants.every(({ role }) => SIGN_IN_QR_ROLES.includes(role));

export const rolesAt = ({ grants }: Holder, unit: string): GridRole[] =>
  GRID_ROLES.filter((role) => grants.some((grant) => grant.role === role && grant.unit === unit));

/** The place where the account holds the most grid roles; the earlier one in a tie. */
export function primaryUnit(user: Holder, fallback: string): string {
  let best = { unit: fallback, count: 0 };
  for (const { unit = fallback } of user.grants) {
    const count = rolesAt(user, unit).length;
    if (count > best.count) best = { unit, count };
  }
  return best.unit;
}
