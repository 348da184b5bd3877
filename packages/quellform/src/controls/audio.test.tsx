import { act, screen } from '@testing-library/react';
import { ENGLISH_UI_MESSAGES } from '../engine/messages';
import type {
  AudioPlayerProps,
  AudioRecordingValue,
  PlatformServices,
  RecordingSession,
  RecordingState,
} from '../platformServices';
import { drawControl, part, press } from '../testing/controls';
import { question } from '../testing/questionnaire';
import { finishRecordings } from './pendingAnswers';

/**
 * The id decides every field that varies, so a recording built again with the same id equals the
 * one the control recorded.
 */
const recording = (id: string): AudioRecordingValue => ({
  id,
  uri: `vir-ur-attachment:${id}`,
  name: `${id}.m4a`,
  originalName: `${id}.m4a`,
  mimeType: 'audio/mp4',
  size: 9,
  durationMs: 1000,
  processed: true,
});
const story = question('story', { control: 'audio', dataType: 'attachment' });
const alerts = () => screen.queryAllByRole('alert').map((element) => element.textContent);
/**
 * The label follows the phase and whether there is an answer, so it serves as the visible sign of
 * the control's state.
 */
const mainButton = () => part(story).textContent;

/**
 * Every start returns the same session. Overrides go into the session only: a test that passes its
 * own `cancel` must watch that one, as the returned `cancel` is still the default mock.
 * `satisfies` checks the platform without hiding the mock types, so tests can queue results on
 * `startAudioRecording`.
 */
const recorder = (members: Partial<RecordingSession> = {}) => {
  const cancel = vi.fn(async () => {});
  const session: RecordingSession = { stop: async () => recording('new'), cancel, ...members };
  const removeAttachment = vi.fn(async () => {});
  const startAudioRecording = vi.fn(async (): Promise<RecordingSession> => session);
  return {
    session,
    cancel,
    removeAttachment,
    platform: { startAudioRecording, removeAttachment } satisfies PlatformServices,
  };
};

test('a recording shows its time, pauses with its session, and becomes the answer', async () => {
  // Only the interval functions and `Date` are faked. This must come before the recording starts,
  // or the control would set a real interval that `advanceTimersByTime` cannot move.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  // The test changes this object to play the session's clock, and `getState` hands out a copy on
  // each call. The limit of 1,800,000 ms is the `30:00 left` shown at the start.
  const state: RecordingState = { elapsedMs: 0, paused: false, limitMs: 1_800_000 };
  const pause = vi.fn(async () => {
    state.paused = true;
  });
  const { cancel, platform } = recorder({ getState: () => ({ ...state }), pause, resume: async () => {} });
  const { answers } = drawControl(story, { platform });
  await press('Record audio');
  expect(part(story, '-timer').textContent).toBe('Recording time 00:00 · 30:00 left');
  // Part seconds are cut off: 75.9 s shows as 01:15, and 1800 − 75 = 1725 s leaves 28:45.
  state.elapsedMs = 75_900;
  act(() => vi.advanceTimersByTime(500));
  expect(part(story, '-timer').textContent).toBe('Recording time 01:15 · 28:45 left');
  // Worked out from whole seconds: 75 of 1800 is 4.1666… percent. The uncut 75.9 would give 4.21
  // and fail the match.
  expect((part(story, '-progress').firstElementChild as HTMLElement).style.width).toMatch(/^4\.16/);
  await press('Pause');
  expect([part(story, '-timer').textContent, pause.mock.calls.length]).toEqual([
    'Recording time 01:15 · 28:45 left · Paused',
    1,
  ]);
  // The session goes on without the button being pressed. The control has to notice at its next
  // look at the state and offer `Pause` again.
  state.paused = false;
  act(() => vi.advanceTimersByTime(500));
  screen.getByRole('button', { name: 'Pause' });

  await press('Stop and save recording');
  // A recording that was stopped and stored must not be cancelled as well.
  expect([answers, mainButton(), cancel.mock.calls.length]).toEqual([[recording('new')], 'Replace audio', 0]);
});

test('without the session’s own clock the seconds since the start are shown', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  drawControl(story, { platform: recorder().platform });
  await press('Record audio');
  // 6,000,000 ms are 6000 s, or 100 minutes. Minutes run on past 99 instead of turning into hours.
  act(() => vi.advanceTimersByTime(6_000_000));
  expect(part(story, '-timer').textContent).toBe('Recording time 100:00');
  // This session reports no limit and has no `pause`, so there is neither a progress bar nor a
  // pause button.
  expect([screen.queryByTestId('question-story-progress'), screen.queryByRole('button', { name: 'Pause' })]).toEqual([
    null,
    null,
  ]);
});

test('an old recording goes only once the new one is the answer', async () => {
  const { platform, removeAttachment } = recorder();
  const { answers } = drawControl(story, { value: recording('old'), platform });
  await press('Replace audio');
  await press('Cancel');
  // The microphone stays off until the replacement is confirmed.
  expect(platform.startAudioRecording).not.toHaveBeenCalled();
  await press('Replace audio');
  await press('Replace');
  await press('Cancel recording');
  // Giving up the new recording leaves the old one both as the answer and in the store.
  expect([answers, removeAttachment.mock.calls.length, mainButton()]).toEqual([[], 0, 'Replace audio']);
  await press('Replace audio');
  await press('Replace');
  await press('Stop and save recording');
  expect(answers).toEqual([recording('new')]);
  expect(removeAttachment.mock.calls).toEqual([[recording('old')]]);

  await press('Delete recording');
  await press('Delete');
  expect(answers.at(-1)).toBeUndefined();
  // Deletion takes the current answer, the new recording, and not the one the control was first
  // drawn with.
  expect(removeAttachment.mock.calls.at(-1)).toEqual([recording('new')]);
});

test('a microphone that comes after the cancellation is let go without a word', async () => {
  // Letting the late session go fails on purpose, to show that this failure reaches no alert.
  const cancel = vi.fn(() => Promise.reject(new Error('late')));
  const { session, platform } = recorder({ cancel });
  const { promise, resolve } = Promise.withResolvers<RecordingSession>();
  // Keeps the start open, so the cancellation comes before there is any session to cancel.
  platform.startAudioRecording.mockReturnValueOnce(promise);
  drawControl(story, { platform });
  await press('Record audio');
  expect(mainButton()).toBe('Starting microphone…');
  await press('Cancel recording');
  expect(mainButton()).toBe('Record audio');
  // The session arrives after the control is idle again. It has to be cancelled once, or the
  // microphone would stay in use, and the label must not go back to recording.
  await act(async () => resolve(session));
  expect([cancel.mock.calls.length, alerts(), mainButton()]).toEqual([1, [], 'Record audio']);
});

// The error's name alone picks the message: a refused permission gets its own text, and a plain
// `Error` gets the general one.
test.each([
  ['NotAllowedError', 'microphonePermissionDenied'],
  ['Error', 'audioRecordingFailed'],
] as const)('a start that fails with %s says %s', async (name, message) => {
  const { platform } = recorder();
  platform.startAudioRecording.mockRejectedValueOnce(Object.assign(new Error('no'), { name }));
  drawControl(story, { platform });
  await press('Record audio');
  expect([alerts(), mainButton()]).toEqual([[ENGLISH_UI_MESSAGES[message]], 'Record audio']);
});

test('a recording that cannot be stored leaves the old answer', async () => {
  // Without `isHeld`, a failed stop means the recording is lost: the session is cancelled, the
  // general message appears and nothing is recorded.
  const { cancel, platform } = recorder({ stop: () => Promise.reject(new Error('empty')) });
  const { answers } = drawControl(story, { platform });
  await press('Record audio');
  await press('Stop and save recording');
  expect([answers, alerts(), cancel.mock.calls.length]).toEqual([[], [ENGLISH_UI_MESSAGES.audioRecordingFailed], 1]);
});

test('a recording that finds no room stays until it is stored', async () => {
  const full = new Error('database or disk is full');
  // Fails twice and then succeeds. The first failure meets the stop button, the second meets
  // `finishRecordings`, and `Save again` gets the result.
  const stop = vi
    .fn(async () => recording('new'))
    .mockRejectedValueOnce(full)
    .mockRejectedValueOnce(full);
  // `isHeld` returning true says that the session still has the recording, which turns a failed
  // stop into the waiting state instead of a loss.
  const { cancel, platform } = recorder({ stop, isHeld: () => true });
  const { answers } = drawControl(story, { platform });
  await press('Record audio');
  await press('Stop and save recording');
  expect([alerts(), mainButton()]).toEqual([[ENGLISH_UI_MESSAGES.attachmentNotStored], 'Save again']);
  // Leaving is refused with the very error the store gave, and the recording still waits
  // afterwards.
  await act(() => expect(finishRecordings()).rejects.toBe(full));
  await press('Save again');
  expect([answers, mainButton(), cancel.mock.calls.length]).toEqual([[recording('new')], 'Replace audio', 0]);
});

test('a recording that finds no room and is given up is no longer said to be there', async () => {
  drawControl(story, { platform: recorder({ stop: () => Promise.reject(new Error()), isHeld: () => true }).platform });
  await press('Record audio');
  await press('Stop and save recording');
  // Giving up a held recording must clear its alert too, since the message would speak of
  // something that is gone.
  await press('Cancel recording');
  expect([alerts(), mainButton()]).toEqual([[], 'Record audio']);
});

test('leaving the question discards what is being recorded, and what is stored too late', async () => {
  const first = recorder();
  const drawn = drawControl(story, { platform: first.platform });
  await press('Record audio');
  // Unmounting in the middle of a recording cancels the session; nothing is stored.
  drawn.unmount();
  expect(first.cancel).toHaveBeenCalledTimes(1);

  const { promise, resolve } = Promise.withResolvers<AudioRecordingValue>();
  // Here the stop is already under way when the control goes. The result can no longer become an
  // answer, so it is removed from the store as soon as it arrives and leaves no orphan behind.
  const second = recorder({ stop: () => promise });
  const { answers, unmount } = drawControl(story, { platform: second.platform });
  await press('Record audio');
  await press('Stop and save recording');
  unmount();
  await act(async () => resolve(recording('late')));
  expect([answers, second.removeAttachment.mock.calls]).toEqual([[], [[recording('late')]]]);
});

test('a lock finishes the recording first, once, and also one that is being stored', async () => {
  const { promise, resolve } = Promise.withResolvers<AudioRecordingValue>();
  const stop = vi.fn(() => promise);
  const { answers, unmount } = drawControl(story, { platform: recorder({ stop }).platform });
  // With nothing recording this must simply resolve; a hang would stop the test here.
  await finishRecordings();
  await press('Record audio');
  await press('Stop and save recording');
  let finished = false;
  const lock = finishRecordings().then(() => {
    finished = true;
  });
  // Lets waiting promise callbacks run. If the lock did not wait for the stop, `finished` would be
  // true by now.
  await act(async () => {});
  expect(finished).toBe(false);
  await act(async () => resolve(recording('kept')));
  await lock;
  // The lock joins the stop that is already running: one call to `stop`, one answer.
  expect([answers, stop.mock.calls.length]).toEqual([[recording('kept')], 1]);
  unmount();

  const running = drawControl(story, { platform: recorder().platform });
  await press('Record audio');
  // This time no stop was pressed, so `finishRecordings` itself has to end the recording and make
  // it the answer.
  await act(finishRecordings);
  expect(running.answers).toEqual([recording('new')]);
});

test('a one-step recorder that returns nothing changes nothing', async () => {
  // Resolves to undefined unless a result is queued, so the first press is a cancelled recording
  // and the second a finished one. With no `startAudioRecording` on the platform, the control
  // takes this single-call route.
  const captureAudio = vi.fn(async () => undefined as AudioRecordingValue | undefined);
  const { answers } = drawControl(story, { platform: { captureAudio } });
  await press('Record audio');
  captureAudio.mockResolvedValueOnce(recording('a'));
  await press('Record audio');
  expect([answers, mainButton()]).toEqual([[recording('a')], 'Replace audio']);
});

/**
 * Shows its address as text and reports a playback error when clicked, so one element serves to
 * check both.
 */
const AudioPlayer = ({ uri, accessibilityLabel, onError }: AudioPlayerProps) => (
  <button type="button" aria-label={accessibilityLabel} onClick={onError}>
    {uri}
  </button>
);

test('a stored recording plays; one that cannot be found says so, unless the server has it', async () => {
  const releaseAttachmentUri = vi.fn();
  const draw = (platform: PlatformServices) => drawControl(story, { value: recording('a'), platform });
  const playing = draw({ AudioPlayer, resolveAttachmentUri: async () => 'file:///a.m4a' });
  const player = await screen.findByRole('button', { name: 'Recorded' });
  expect([player.textContent, alerts()]).toEqual(['file:///a.m4a', []]);
  await press(player);
  expect(alerts()).toEqual([ENGLISH_UI_MESSAGES.savedAudioLoadFailed]);
  playing.unmount();

  // Getting the store's own address back counts as not found, as it is nothing a player could
  // open. It must be released all the same.
  const unresolved = { releaseAttachmentUri, resolveAttachmentUri: async () => 'vir-ur-attachment:a' };
  const missing = draw(unresolved);
  await screen.findByText(ENGLISH_UI_MESSAGES.savedAudioLoadFailed);
  expect(releaseAttachmentUri).toHaveBeenCalledWith('vir-ur-attachment:a');
  missing.unmount();

  draw({ ...unresolved, isAttachmentOnServer: () => true, savedOnServerLabel: 'Saved on server' });
  await screen.findByText('Saved on server');
  expect(alerts()).toEqual([]);
});
