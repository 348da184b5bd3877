import { authedRequest } from '../../accounts/authedRequest';
import type { ConsentConfig } from '../../model/consent';
import { isSessionEnd } from '../../model/errors';
import type { StoreHandle } from '../../model/storeHandle';
import { INTAKE_API } from '../../server/api';
import { normaliseProjectConsentConfig } from '../../store/consent/consentConfig';
import { saveConsentConfig } from '../../store/consent/consentStore';

/** Fetches a project's consent configuration. Whatever goes wrong, the phone goes on with the one it has. */
export async function refreshConsentConfig(
  userId: string,
  db: StoreHandle,
  projectId: string,
): Promise<ConsentConfig | undefined> {
  try {
    const path = `${INTAKE_API}/consent-config?project_id=${encodeURIComponent(projectId)}`;
    const { body } = await authedRequest(userId, path, { projectId });
    const config = normaliseProjectConsentConfig(body);
    if (!config) return undefined;
    await saveConsentConfig(db, projectId, config);
    return config;
  } catch (error) {
    if (isSessionEnd(error)) throw error;
    return undefined;
  }
}
