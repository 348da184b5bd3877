// The roads of a finished registration: into the queue, to the server at once, or as a correction of what the server has.
// Each may end anywhere. The death keeps its client id until the phone has noted that it is saved, so that a repetition
// never makes a second death.
import type { RegistrationFields } from '../../model/cases';
import type { ConsentRecord } from '../../model/consent';
import type { StoreHandle } from '../../model/storeHandle';
import { correctBegunInterviews, saveRegistration, settleRegistration } from '../../store/cases/registrations';
import { withdrawRegistrationRefusal } from '../../store/consent/consentStore';
import { runInTransaction } from '../../store/db/dbTransaction';
import { deleteMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { recordCollectionStart } from '../../sync/reference/collectionGate';
import { postNativeDeathRegistration } from '../deathRegistrationApi';

export interface FinishedRegistration {
  clientDeathId: string;
  projectId: string;
  siteId: string;
  orgUnitId?: string | null | undefined;
  fields: RegistrationFields;
  consent?: ConsentRecord | undefined;
  /** Of a new registration: where its working copy lies, which goes with it. */
  copyKey?: string | undefined;
}

/** Counts for the day's limit. A failure must not make a saved registration look unsaved. */
async function countStart(db: StoreHandle, { projectId, siteId, orgUnitId, copyKey }: FinishedRegistration) {
  if (copyKey) await recordCollectionStart(db, projectId, siteId, orgUnitId).catch(() => {});
}

/** Waits on the phone for the next sync. */
export async function queueRegistration(db: StoreHandle, registration: FinishedRegistration): Promise<void> {
  const { clientDeathId, projectId, siteId, orgUnitId, fields, consent, copyKey } = registration;
  await runInTransaction(db, async (tx) => {
    const place = { project_id: projectId, site_id: siteId, org_unit_id: orgUnitId };
    await saveRegistration(tx, { client_death_id: clientDeathId, ...place, fields });
    await correctBegunInterviews(tx, clientDeathId, fields);
    // A sync may have sent the registration while it was being edited, and the consent moved on with it.
    if (consent) await setMeta(tx, META.registrationConsent + clientDeathId, consent);
    else await withdrawRegistrationRefusal(tx, clientDeathId);
    if (copyKey) await deleteMeta(tx, [copyKey]);
  });
  await countStart(db, registration);
}

/** Goes to the server now, with everything on the phone that hung on it. */
export async function sendRegistration(
  userId: string,
  db: StoreHandle,
  registration: FinishedRegistration,
): Promise<void> {
  const { clientDeathId, projectId, siteId, orgUnitId, fields, consent, copyKey } = registration;
  const ids = await postNativeDeathRegistration(userId, {
    project_id: projectId,
    site_id: siteId,
    ...(orgUnitId && { org_unit_id: orgUnitId }),
    ...fields,
    client_death_id: clientDeathId,
    ...(consent && { consent: consent.envelope }),
  });
  await runInTransaction(db, async (tx) => {
    if (!consent) await withdrawRegistrationRefusal(tx, clientDeathId);
    await settleRegistration(tx, clientDeathId, { ...ids, project_id: projectId });
    await deleteMeta(tx, [META.sendError + clientDeathId, ...(copyKey ? [copyKey] : [])]);
  });
  await countStart(db, registration);
}

/** A respondent who refused before anything was written down; only how old the deceased was and the sex may be kept. */
export const queueRefusal = (
  db: StoreHandle,
  refusal: Omit<FinishedRegistration, 'fields'> & { consent: ConsentRecord; age: string; sex: string },
): Promise<void> =>
  runInTransaction(db, async (tx) => {
    const { clientDeathId, projectId, siteId, orgUnitId, age, sex, consent } = refusal;
    await saveRegistration(tx, {
      client_death_id: clientDeathId,
      project_id: projectId,
      site_id: siteId,
      org_unit_id: orgUnitId,
      fields: {
        refusal_only: true,
        ...(age && { refusal_age_group: age }),
        ...(sex && { refusal_sex: sex }),
      },
    });
    await setMeta(tx, META.registrationConsent + clientDeathId, consent);
  });
