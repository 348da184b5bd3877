import type { ConsentConfig } from '../../model/consent';
import type { CsrfContext } from '../../model/errors';
import { getConsentConfig } from '../../server/browser/consentRequests';
import { defaultProjectConsentConfig, normaliseProjectConsentConfig } from '../../store/consent/consentConfig';

/** For the browser front end. Never fails; null when there is nothing to go by. */
export async function fetchProjectConsentConfig(projectId: string, csrf?: CsrfContext): Promise<ConsentConfig | null> {
  const reply = await getConsentConfig(projectId, csrf).catch(() => undefined);
  return normaliseProjectConsentConfig(reply) ?? defaultProjectConsentConfig(projectId);
}
