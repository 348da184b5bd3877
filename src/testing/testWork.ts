// Work as an interviewer leaves it on the phone, for tests of how it travels.
import { PRACTICE } from '../../practice-server/accounts';
import type { RegistrationFields } from '../model/cases';
import type { ConsentDecision, ConsentRecord } from '../model/consent';
import type { Answers, DraftBinding, DraftCompletion, DraftEnvelope } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { randomUUID } from '../platform/crypto';
import { saveRegistration } from '../store/cases/registrations';
import { getConsentConfig, storedConsent } from '../store/consent/consentStore';
import { selectActiveNoticeVersion } from '../store/consent/noticeDigest';
import { markCompleted } from '../store/drafts/draftLifecycle';
import { createDraftStore } from '../store/drafts/drafts';
import { REFERENCE_PREFIX, saveAttachment } from '../store/media/attachmentStore';
import { refreshConsentConfig } from '../sync/reference/consentConfig';
import { testDraft } from './testStore';

const { projectId, siteId } = PRACTICE.projects.flat;

export const DECEASED: RegistrationFields = {
  deceased_name: 'Kamala Misal',
  deceased_sex: 'female',
  date_of_death: '2026-01-20',
  age_years: '61',
};

export async function queueDeath(db: StoreHandle, fields: RegistrationFields = DECEASED, id = randomUUID()) {
  await saveRegistration(db, { client_death_id: id, project_id: projectId, site_id: siteId, fields });
  return id;
}

export interface TestInterview {
  id?: string;
  binding?: Omit<DraftBinding, 'projectId'>;
  completion?: DraftCompletion;
  updatedAt?: string;
  envelope?: Partial<DraftEnvelope>;
}

/** A completed interview of the practice project. */
export async function queueInterview(
  db: StoreHandle,
  answers: Answers = { Id10013: 'yes' },
  {
    id = randomUUID(),
    binding = {},
    completion = { valid: true, issues: [] },
    updatedAt,
    envelope,
  }: TestInterview = {},
) {
  const store = createDraftStore(db, { projectId, siteId, binding: { projectId, ...binding } });
  await store.save({ ...testDraft(id, answers, updatedAt), ...envelope });
  await markCompleted(db, id, completion);
  return id;
}

/** Bytes that the server takes for a photo. */
export const photo = (...bytes: number[]) => Uint8Array.of(0xff, 0xd8, 0xff, ...bytes);

/** Stores a photo of the interview and gives the answer that refers to it. */
export async function takePhoto(db: StoreHandle, draftId: string, question: string, bytes = photo(1)) {
  const id = randomUUID();
  const file = { kind: 'image', mimeType: 'image/jpeg', ext: 'jpg', bytes } as const;
  await saveAttachment(db, { id, draftId, projectId, question, ...file });
  return REFERENCE_PREFIX + id;
}

/** What the family decided about the project's present notice. */
export async function askConsent(
  userId: string,
  db: StoreHandle,
  decision: ConsentDecision,
  draftId: string | null = null,
): Promise<ConsentRecord> {
  const config = (await getConsentConfig(db, projectId)) ?? (await refreshConsentConfig(userId, db, projectId));
  const notice = selectActiveNoticeVersion(config);
  if (!config || !notice) throw new Error('no notice');
  const envelope = {
    client_id: randomUUID(),
    client_draft_id: draftId,
    notice_version_id: notice.notice_version_id,
    notice_language: notice.language,
    notice_sha256: notice.text_sha256,
    decision,
    purposes: notice.purposes.map(({ code }) => ({ code, granted: decision === 'granted' })),
    mode: 'spoken',
    witness_present: false,
    supersedes_client_id: null,
    recorded_at: new Date().toISOString(),
  } as const;
  return storedConsent(envelope, config, userId);
}
