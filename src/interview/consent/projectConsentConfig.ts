import type { ConsentConfig } from '../../model/consent';
import { type CsrfContext, unlessMissing } from '../../model/errors';
import { getConsentConfig } from '../../server/browser/consentRequests';
import { defaultProjectConsentConfig, normaliseProjectConsentConfig } from '../../store/consent/consentConfig';

/** For the browser front end. Null when the project has no usable settings, which a failed request doesn't tell. */
export async function readProjectConsentConfig(projectId: string, csrf?: CsrfContext): Promise<ConsentConfig | null> {
  const builtIn = defaultProjectConsentConfig(projectId);
  const request = unlessMissing(getConsentConfig(projectId, csrf));
  const reply = await (builtIn ? request.catch(() => undefined) : request);
  return normaliseProjectConsentConfig(reply) ?? builtIn;
}

/** Never fails; null when there is nothing to go by. */
export const fetchProjectConsentConfig = (projectId: string, csrf?: CsrfContext): Promise<ConsentConfig | null> =>
  readProjectConsentConfig(projectId, csrf).catch(() => null);
