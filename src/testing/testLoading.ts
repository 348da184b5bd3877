// Opens interviews as the screen does, for tests of what the loaders hand over.
import type { HrefObject } from 'expo-router';
import { loadProjectDraft, loadStandaloneDraft } from '../interview/loading/draftLoaders';
import type { InterviewLoadContext, InterviewParams, LoadedInterview } from '../interview/loading/loadedInterview';
import { createInterviewStore, type SaveGuards } from '../interview/saving/interviewStore';
import type { AccountRecord } from '../model/account';
import type { Answers } from '../model/draft';
import type { StoreHandle } from '../model/storeHandle';
import { setSecureItem } from '../platform/secureStore';
import type { OfflineProfile } from '../standalone/offlineProfile';

export const PROFILE: OfflineProfile = {
  name: 'Asha Namuna',
  age_years: 34,
  sex: 'female',
  designation: '',
  facility_name: 'River clinic',
  country: 'India',
  state: '',
  org_code: '',
  hiv_mortality: 'none',
  malaria_mortality: 'high',
  updated_at: '2026-03-01T08:00:00.000Z',
};

export const enterProfile = (changes: object = {}): Promise<void> =>
  setSecureItem('offline_profile', JSON.stringify({ ...PROFILE, ...changes }));

/** A screen on which nothing stands in the way of a save. */
export const AT_WORK: SaveGuards = {
  isClosed: () => false,
  isNoPending: () => false,
  lockVersion: () => 1,
  activity: () => {},
  isRecording: () => false,
};

let minute = 0;

/** The draft as the form hands it to its store, a minute after the one before. */
export function draftOf({ definition }: LoadedInterview, draftId: string, data: Answers) {
  const { id, version, sections } = definition.instrument;
  minute += 1;
  return {
    schemaVersion: 1,
    formVersion: '2022',
    id: draftId,
    instrumentId: id,
    instrumentVersion: version,
    currentSection: sections[1]?.name ?? '',
    createdAt: '2026-03-02T08:00:00.000Z',
    updatedAt: new Date(Date.parse('2026-03-02T08:00:00Z') + minute * 60_000).toISOString(),
    data,
  };
}

export const answerInterview = (interview: LoadedInterview, draftId: string, data: Answers): Promise<void> =>
  createInterviewStore(interview, draftId, AT_WORK).save(draftOf(interview, draftId, data));

export interface Opening {
  draftId: string;
  interview?: LoadedInterview;
  locale?: string;
  blocked?: string;
  told?: string;
  left?: boolean;
  /** Where the screen is sent instead. */
  elsewhere?: HrefObject['params'];
  training?: boolean;
}

/** `patience`: how often the loader hears that it is still wanted. */
export async function openInterview(
  db: StoreHandle,
  account: Pick<AccountRecord, 'user_id' | 'name' | 'standalone'>,
  draftId: string = crypto.randomUUID(),
  params: InterviewParams = {},
  patience = Number.POSITIVE_INFINITY,
): Promise<Opening> {
  const opening: Opening = { draftId };
  let asked = 0;
  const context: InterviewLoadContext = {
    db,
    account,
    draftId,
    params,
    lockVersion: 1,
    router: {
      back: () => {
        opening.left = true;
      },
      replace: (route) => {
        opening.elsewhere = (route as HrefObject).params;
      },
    },
    setLoaded: (interview) => {
      opening.interview = interview;
    },
    setLocale: (locale) => {
      opening.locale = locale;
    },
    setTrainingDraft: (training) => {
      opening.training = training;
    },
    holdDraft: () => {},
    isCurrent: () => asked++ < patience,
    tell: (message) => {
      opening.told = message;
    },
    block: (message) => {
      opening.blocked = message;
    },
  };
  await (account.standalone ? loadStandaloneDraft : loadProjectDraft)(context);
  return opening;
}
