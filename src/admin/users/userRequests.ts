import { replyOf, type Transport } from '../adminRequest';
import type { OrgProject } from '../organization/api';
import { type GridFilters, gridQuery, USERS_PATH, type UserFilters, usersQuery } from './userFilterModel';
import type {
  Account,
  AccountFile,
  EnrolmentCodeIssue,
  GridPage,
  GridRowChange,
  GridRowResult,
  ImportResult,
  SignInQrIssue,
  SignInQrRecord,
  UserActivity,
  UserListPage,
  UserPage,
  UserStatus,
} from './userRecords';

export type Delivery = 'show' | 'email';

const pathOf = (...segments: string[]) => [USERS_PATH, ...segments.map(encodeURIComponent)].join('/');
const post = <Reply>(request: Transport, path: string, json: object) =>
  replyOf<Reply>(request(path, { method: 'POST', json }));

const withGrants = <User extends Account>(user: User): User => ({ ...user, grants: user.grants ?? [] });

async function getPage<User extends Account, Options>(request: Transport, path: string) {
  const page = await replyOf<UserPage<User, Options>>(request(path));
  return { ...page, users: (page.users ?? []).map(withGrants) };
}

export const getUsers = (request: Transport, filters: UserFilters, offset = 0): Promise<UserListPage> =>
  getPage(request, usersQuery(filters, offset));

export const getGrid = (request: Transport, filters: GridFilters, offset = 0): Promise<GridPage> =>
  getPage(request, gridQuery(filters, offset));

/** The account as the grid lists it now, if the search finds it. */
export async function getGridUser(request: Transport, project: string, { user_id, name, email }: Account) {
  const filters = { project, from: '', to: '', q: email || name, role: '', status: 'all' };
  return (await getGrid(request, filters)).users.find((user) => user.user_id === user_id);
}

export const getUserStatus = (request: Transport, userId: string) =>
  replyOf<UserStatus>(request(pathOf(userId, 'status')));

export const getUserPlacement = async (request: Transport, userId: string) =>
  (await replyOf<{ projects?: OrgProject[] }>(request(pathOf(userId, 'placement')))).projects ?? [];

export const getUserActivity = (request: Transport, userId: string) =>
  replyOf<UserActivity>(request(pathOf(userId, 'activity')));

export const getSignInQrs = async (request: Transport, userId: string) =>
  (await replyOf<{ items?: SignInQrRecord[] }>(request(pathOf(userId, 'sign-in-qr')))).items ?? [];

export const issueSignInQr = (request: Transport, userId: string, delivery: Delivery) =>
  post<SignInQrIssue>(request, pathOf(userId, 'sign-in-qr'), { delivery });

/** Whether there was a pending code. */
export const revokeSignInQr = async (request: Transport, userId: string) =>
  (await replyOf<{ revoked: boolean }>(request(pathOf(userId, 'sign-in-qr'), { method: 'DELETE' }))).revoked;

export const issueEnrolmentCode = (request: Transport, userId: string, projectId: string) =>
  post<EnrolmentCodeIssue>(request, pathOf(userId, 'enrolment-code'), { project_id: projectId, delivery: 'show' });

export async function emailEnrolmentCode(request: Transport, userId: string, projectId: string): Promise<void> {
  await post(request, pathOf(userId, 'enrolment-code'), { project_id: projectId, delivery: 'email' });
}

export async function revokeEnrolmentCode(request: Transport, userId: string, codeId: string): Promise<void> {
  await post(request, pathOf(userId, 'enrolment-codes', codeId, 'revoke'), {});
}

/** `shared`: people outside the caller's scope use the phone too, and stay signed in. */
export async function revokeUserDevice(request: Transport, userId: string, deviceId: string, compromised: boolean) {
  const path = pathOf(userId, 'devices', deviceId, 'revoke');
  return { shared: (await post<{ shared?: unknown }>(request, path, { compromised })).shared === true };
}

export async function saveGridRow(request: Transport, userId: string, change: GridRowChange): Promise<GridRowResult> {
  const result = await post<GridRowResult>(request, pathOf(userId, 'grants'), change);
  return { ...result, user: withGrants(result.user) };
}

export const previewUpload = (request: Transport, file: AccountFile) =>
  post<ImportResult>(request, pathOf('import', 'preview'), file);

export const applyUpload = (request: Transport, file: AccountFile) =>
  post<ImportResult>(request, pathOf('import', 'apply'), file);
