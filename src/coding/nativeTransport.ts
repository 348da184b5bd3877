import { authedRequest } from '../accounts/authedRequest';
import { trainingScopedPath } from '../server/api';
import type { WorkspaceTransport } from './workspaceApi';

/** The phone's transport: requests in the name of one account. */
export const createNativeWorkspaceTransport =
  (userId: string, training = false): WorkspaceTransport =>
  async (path, { method, json, allowList } = {}) =>
    (await authedRequest(userId, trainingScopedPath(path, training), { method, body: json, allowList })).body;
