import type { CsrfContext } from '../../model/errors';
import { type RequestOptions, requestClientJson } from '../api';

export type WebTransportOptions = Pick<RequestOptions, 'method' | 'json' | 'allowList'>;
export type WebWorkspaceTransport = ReturnType<typeof createWebWorkspaceTransport>;

/** The request function of the screens that phone and browser share, bound to the browser's cookie session. */
export const createWebWorkspaceTransport =
  (csrf: CsrfContext) =>
  (path: string, { method, json, allowList }: WebTransportOptions = {}) =>
    requestClientJson(path, { method, json, allowList, csrf });
