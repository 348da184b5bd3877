import { createWorkspaceApi, type WorkspaceApiOptions, type WorkspaceTransport } from '../../src/coding/workspaceApi';
import { ApiError } from '../../src/model/errors';
import type { PracticeServer } from '../server';
import { signIn } from '../testPhone';

/** A user's `WorkspaceApi` on the practice server, without a phone in between. */
export async function deskOf(server: PracticeServer, person: { email: string }, options: WorkspaceApiOptions = {}) {
  const phone = await signIn(server, person);
  const request: WorkspaceTransport = async (path, { method = 'GET', json } = {}) => {
    const isMarked = !options.training || path.includes('training=1');
    const scoped = isMarked ? path : `${path}${path.includes('?') ? '&' : '?'}training=1`;
    const { status, body } = await phone[method.toLowerCase() as 'get'](scoped.replace('/api/v1', ''), json);
    if (status >= 400) throw new ApiError(status, body.code, undefined, undefined, body);
    return body;
  };
  return { ...createWorkspaceApi(request, options), phone, request };
}
