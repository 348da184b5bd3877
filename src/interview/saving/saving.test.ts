import { createStandaloneAccount } from '../../accounts/standaloneAccount';
import { coalesceLatest } from '../../lib/coalesceLatest';
import type { Answers } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { resetSecureStore } from '../../platform/secureStore.node';
import { createInterviewerDb, lockAll, openInterviewerDb } from '../../store/db/interviewerDb';
import { getMeta } from '../../store/db/meta';
import { deleteUnsentDraft } from '../../store/drafts/draftLifecycle';
import { getDraftRow } from '../../store/drafts/draftLists';
import { AT_WORK, answerInterview, draftOf, enterProfile, openInterview } from '../../testing/testLoading';
import { readStoredAnswers } from '../loading/draftRows';
import type { LoadedInterview } from '../loading/loadedInterview';
import { createRecordingWatch } from '../recordingWatch';
import { completeInterview, completionErrorText } from './completion';
import { createInterviewStore } from './interviewStore';

test('of many writes only the running one and the latest happen, and everybody hears how theirs went', async () => {
  const ends: ((failure?: Error) => void)[] = [];
  const written: number[] = [];
  const write = coalesceLatest((value: number) => {
    written.push(value);
    return new Promise<void>((resolve, reject) => ends.push((failure) => (failure ? reject(failure) : resolve())));
  });
  const settled = Promise.allSettled([1, 2, 3, 4].map(write));
  ends[0]?.();
  await vi.waitFor(() => expect(written).toEqual([1, 4]));
  ends[1]?.(new Error('disk full'));
  expect((await settled).map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'rejected', 'rejected']);
  const next = write(5);
  ends[2]?.();
  await next;
});

test('a recording counts as work while the microphone is on', async () => {
  const state = { elapsedMs: 0, paused: false, limitMs: 60_000 };
  const session = { stop: async () => null, cancel: async () => {}, getState: () => state };
  const { watch, isRecording } = createRecordingWatch();
  const { startAudioRecording } = watch({ startAudioRecording: async () => session });
  const recording = await startAudioRecording?.({} as never, {});
  const seen = [isRecording()];
  for (const change of [{ paused: true }, { paused: false, elapsedMs: 60_000 }, { elapsedMs: 5 }]) {
    Object.assign(state, change);
    seen.push(isRecording());
  }
  await recording?.stop();
  expect([...seen, isRecording()]).toEqual([true, false, false, true, false]);
});

describe('an interview on the phone', () => {
  const account = { user_id: 'standalone-7', name: 'Asha Namuna', standalone: true as const };
  let db: StoreHandle;
  let draftId: string;
  let interview: LoadedInterview;
  beforeEach(async () => {
    resetSecureStore();
    await createStandaloneAccount(account.user_id, account.name);
    await createInterviewerDb(account.user_id, '246810');
    db = await openInterviewerDb(account.user_id);
    await enterProfile();
    const opening = await openInterview(db, account);
    if (!opening.interview) throw new Error('nothing was loaded');
    ({ draftId, interview } = opening as { draftId: string; interview: LoadedInterview });
  });
  afterEach(lockAll);
  const storeWith = (guards: object = {}) => createInterviewStore(interview, draftId, { ...AT_WORK, ...guards });
  const stored = () => readStoredAnswers(db, draftId);
  const draft = (data: Answers) => draftOf(interview, draftId, data);

  test('saves what has changed, and only that keeps the phone awake', async () => {
    const activity = vi.fn();
    let recording = false;
    const store = storeWith({ activity, isRecording: () => recording });
    await store.save(draft({ Id10017: 'Kamala' }));
    const first = await getDraftRow(db, draftId);
    await store.save(draft({ Id10017: 'Kamala' }));
    expect(await getDraftRow(db, draftId)).toEqual(first);
    expect(activity).toHaveBeenCalledTimes(1);
    recording = true;
    await store.save(draft({ Id10017: 'Kamala' }));
    expect(activity).toHaveBeenCalledTimes(2);

    // Taken back while the change is still being written.
    await Promise.all([store.save(draft({ Id10017: 'Kamla' })), store.save(draft({ Id10017: 'Kamala' }))]);
    expect(await stored()).toEqual({ Id10017: 'Kamala' });

    // Who only reads an interview does not make it newer than another phone's copy.
    const before = await getDraftRow(db, draftId);
    const reader = storeWith();
    const found = await reader.load(draftId);
    if (found) await reader.save({ ...found, updatedAt: new Date().toISOString() });
    expect(await getDraftRow(db, draftId)).toEqual(before);

    // Often the end is all that "Complete" adds. A form that is opened again has none.
    await reader.save(draft({ Id10017: 'Kamala', Id10481: 'the end' }));
    const opened = storeWith();
    await opened.load(draftId);
    await opened.save(draft({ Id10017: 'Kamala' }));
    expect(await stored()).toEqual({ Id10017: 'Kamala', Id10481: 'the end' });
    // Completed again, it has another end only if anything was changed.
    await opened.save({ ...draft({ Id10017: 'Kamala', Id10481: 'later' }), currentSection: 'another page' });
    expect(await stored()).toEqual({ Id10017: 'Kamala', Id10481: 'the end' });
    await opened.save(draft({ Id10017: 'Kamla', Id10481: 'later' }));
    expect(await stored()).toEqual({ Id10017: 'Kamla', Id10481: 'later' });
    // An unfinished one may have come from the server with an empty end.
    await storeWith().save(draft({ Id10017: 'Kamala', Id10481: null }));
    const begun = storeWith();
    await begun.load(draftId);
    await begun.save(draft({ Id10017: 'Kamala', Id10481: 'the end' }));
    expect(await stored()).toEqual({ Id10017: 'Kamala', Id10481: 'the end' });
  });

  test('keeps nothing that must not be kept', async () => {
    await storeWith().save(draft({ Id10013: 'yes', Id10017: 'Kamala' }));
    await storeWith({ isNoPending: () => true }).save(draft({ Id10013: 'no', Id10017: 'Kamala' }));
    await storeWith({ isClosed: () => true }).save(draft({ Id10017: 'Late' }));
    await expect(storeWith({ lockVersion: () => 2 }).save(draft({ Id10017: 'Late' }))).rejects.toThrow(
      'interview_access_changed',
    );
    expect(await stored()).toEqual({ Id10013: 'yes', Id10017: 'Kamala' });
  });

  test('deleted while its last answers are still being written, it does not come back', async () => {
    let closed = false;
    await storeWith().save(draft({ Id10017: 'Kamala' }));
    const store = storeWith({ isClosed: () => closed });
    const answers = [{ Id10010: 'Asha Namuna' }, { Id10017: 'Kamla' }];
    const late = Promise.allSettled(answers.map((data) => store.save(draft(data))));
    closed = true;
    expect(await deleteUnsentDraft(db, draftId)).toBe(true);
    await late;
    expect([await getDraftRow(db, draftId), await getMeta(db, `draft-config:${draftId}`)]).toEqual([null, undefined]);
  });

  test('remembers the interviewer and the language for the next time', async () => {
    interview = { ...interview, config: { ...interview.config, locale: 'hi' } };
    await storeWith().save(draft({ Id10010: 'Asha Namuna', Id10010a: 34 }));
    const next = await openInterview(db, account);
    expect(next.interview?.recall).toEqual({ Id10010: 'Asha Namuna', Id10010a: 34 });
    expect(await getMeta(db, `draft-config:${draftId}`)).toMatchObject({ locale: 'hi' });
  });

  const IDENTITY = { Id10017: 'Kamala', Id10019: 'female', Id10022: 'yes', Id10020: 'no', Id10023_b: '2026-01-20' };
  const finish = (data: Answers, valid: boolean, flush = () => answerInterview(interview, draftId, data)) =>
    completeInterview(interview, draftId, { ...draft(data), valid, issues: [] }, flush);
  const isCompleted = async () => (await getDraftRow(db, draftId))?.completed === 1;

  test('is finished when it is whole, or when its outcome says why it is not', async () => {
    const data = { ...IDENTITY, Id10013: 'yes' };
    expect(await finish(data, false)).toEqual({ kind: 'incomplete' });
    expect(await finish({ Id10013: 'yes' }, true)).toMatchObject({
      kind: 'problems',
      note: { ref: 'precheck', fields: expect.arrayContaining(['Id10017', 'Id10019']) },
    });
    expect(await getDraftRow(db, draftId)).toBeNull();
    expect(await finish({ ...data, interview_outcome: 'respondent_unavailable' }, false)).toEqual({
      kind: 'completed',
    });
    expect(await isCompleted()).toBe(true);
  });

  test('is not finished when its last answers could not be saved', async () => {
    const data = { ...IDENTITY, Id10013: 'yes' };
    await answerInterview(interview, draftId, data);
    const failure = await finish(data, true, () => Promise.reject(new Error('draft_save_failed'))).catch(
      (error) => error,
    );
    expect(completionErrorText(failure)).toBe(
      'Your latest answers could not be saved. They are still on this screen. Try again.',
    );
    expect(await isCompleted()).toBe(false);
  });

  test('takes the options for SmartVA from its answers when the profile had none', async () => {
    interview = { ...interview, config: { ...interview.config, smartva: null } };
    await finish({ ...IDENTITY, Id10013: 'yes', Id10002: 'high', Id10003: 'low' }, true);
    expect(await getMeta(db, `draft-config:${draftId}`)).toMatchObject({
      smartva: { source: 'interview', options: { hiv: true, malaria: false, country: 'India' } },
    });
  });
});
