/*
 * Reads the consent configuration of a project, and reads or posts the consent of one draft,
 * through `requestClientJson`. Replies are passed on unchecked, so callers must validate the JSON
 * and expect undefined.
 */
import type { ConsentEnvelope } from '../../model/consent';
import type { CsrfContext } from '../../model/errors';
import { INTAKE_API, type JsonObject, requestClientJson } from '../api';

export const getConsentConfig = (projectId: string, csrf?: CsrfContext): Promise<JsonObject | undefined> =>
  requestClientJson(`${INTAKE_API}/consent-config?project_id=${encodeURIComponent(projectId)}`, { csrf });

/**
 * Encoding keeps the id a single path segment: `a/b` gives `/a%2Fb/consent`. `draftsPath` is used
 * as it is and should not end in a slash.
 */
const draftConsentPath = (draftsPath: string, draftId: string) =>
  `${draftsPath}/${encodeURIComponent(draftId)}/consent`;

export const getDraftConsent = (
  draftsPath: string,
  draftId: string,
  csrf?: CsrfContext,
): Promise<JsonObject | undefined> => requestClientJson(draftConsentPath(draftsPath, draftId), { csrf });

export const postDraftConsent = (
  draftsPath: string,
  draftId: string,
  consent: ConsentEnvelope,
  csrf?: CsrfContext,
): Promise<JsonObject | undefined> =>
  requestClientJson(draftConsentPath(draftsPath, draftId), { method: 'POST', json: { consent }, csrf });
