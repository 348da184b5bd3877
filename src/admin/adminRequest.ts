import { useMemo } from 'react';
import { browserErrorText } from '../kit/browserErrorText';
import { t } from '../language/i18n';
import { withoutNulls } from '../lib/guards';
import { ApiError, type CsrfContext } from '../model/errors';
import { createWebWorkspaceTransport, type WebWorkspaceTransport } from '../server/browser/workspaceTransport';

export type Transport = WebWorkspaceTransport;

export const useTransport = (csrf: CsrfContext): Transport => useMemo(() => createWebWorkspaceTransport(csrf), [csrf]);

/** Null: a unit at the top. Missing: the server knows no parents. */
const MEANT_NULLS = ['parent_org_unit_id'];

/**
 * These pages read replies unchecked, so any list in them may be missing. Null reads as missing, and an empty reply as
 * an empty object.
 */
export const replyOf = async <Reply>(pending: Promise<unknown>): Promise<Reply> =>
  withoutNulls((await pending) ?? {}, MEANT_NULLS) as Reply;

/** Words the refusals that a panel knows by their code, and every other failure as usual. */
export const refusalText =
  (keys: Readonly<Record<string, string>>) =>
  (error: unknown): string =>
    error instanceof ApiError && error.code && Object.hasOwn(keys, error.code)
      ? t(keys[error.code] as string)
      : browserErrorText(error);
