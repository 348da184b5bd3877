// With what an interview starts, and starts again after a refusal that the respondent took back: a refusal removes the
// stored start values together with the answers.
import { withoutRefusedAnswers } from '@corvelle/quellform/surface';
import type { Answers, InterviewPrefill } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { profileOrNone, standalonePrefill, standaloneProfileMissing } from '../../standalone/offlineProfile';
import { getCase } from '../../store/cases/cases';
import { prefillFromCase } from '../../store/cases/registrationPrefill';
import { getRegistration } from '../../store/cases/registrations';
import { withConsentAgreed } from '../../store/consent/consentAnswers';
import { withoutCovered } from '../../store/consent/consentStore';
import { restoreResumedPrefill } from '../../store/drafts/draftLifecycle';
import { withInterviewerRecall } from '../../store/drafts/interviewerRecall';
import { initialDataFromPrefill } from '../../store/drafts/prefill';
import { getCachedReferenceData } from '../../sync/reference/referencePack';
import type { LoadedInterview } from './loadedInterview';
import { mergeProjectPrefill, registrationPrefill } from './projectPrefill';

/** What is known of the respondent's consent. */
export interface KnownConsent {
  /** Questions that stay empty. */
  covered?: readonly string[] | undefined;
  decision?: string | undefined;
}

type StartValues = Pick<LoadedInterview, 'prefill' | 'recall' | 'accountName' | 'profileAnswers'>;

/** The answers of an interview that has none yet. */
export function startAnswers(
  { prefill, recall, accountName, profileAnswers }: StartValues,
  { covered = [], decision }: KnownConsent = {},
): Answers {
  const known = withInterviewerRecall(initialDataFromPrefill(prefill), recall, accountName, profileAnswers);
  return withConsentAgreed(withoutCovered(known, covered), decision);
}

export async function rebuiltPrefill(interview: LoadedInterview): Promise<InterviewPrefill | undefined> {
  const { db, project, orgUnitId, binding } = interview;
  if (interview.standalone) {
    const profile = await profileOrNone();
    return profile && standaloneProfileMissing(profile).length === 0 ? standalonePrefill(profile) : undefined;
  }
  const found = binding.deathId ? await getCase(db, binding.deathId) : undefined;
  if (found?.prefill) return prefillFromCase(found);
  const registration = binding.clientDeathId ? await getRegistration(db, binding.clientDeathId) : undefined;
  if (!registration) return mergeProjectPrefill(project, orgUnitId);
  return registrationPrefill(project, registration, (await getCachedReferenceData(db))?.bootstrap.user);
}

/** Puts the start values back into the stored draft, which opens on its first page. `db` may be a transaction. */
export async function storeResumedPrefill(
  db: StoreHandle,
  interview: LoadedInterview,
  draftId: string,
  prefill: InterviewPrefill | undefined,
  consent?: KnownConsent,
): Promise<void> {
  const { instrument } = interview.definition;
  const answers = startAnswers({ ...interview, prefill }, consent);
  const taken = withoutRefusedAnswers(instrument, answers);
  await restoreResumedPrefill(db, draftId, prefill ?? null, taken, instrument.sections[0]?.name);
}

/** The interview with other start values, or with none. */
export function withPrefill(interview: LoadedInterview, prefill: InterviewPrefill | undefined): LoadedInterview {
  const { prefill: _, ...binding } = interview.binding;
  return { ...interview, prefill, binding: { ...binding, ...(prefill && { prefill }) } };
}
