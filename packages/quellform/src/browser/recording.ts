/** Records the microphone in the browser, within limits of time and size. */
import type { AudioRecordingValue } from '../engine/attachments';
import type { RecordingSession } from '../platformServices';
import { newAttachment, type WebAttachmentStore } from './attachmentStore';

const LIMITS = { maxDurationMs: 30 * 60 * 1000, maxBytes: 25 * 1024 * 1024 };
const RECORDING_TYPES = ['audio/webm;codecs=opus', 'audio/mp4', 'audio/webm'];

const extensionOf = (type: string) => (type.includes('mp4') ? 'm4a' : type.includes('ogg') ? 'ogg' : 'webm');

interface WebRecordingOptions {
  store: WebAttachmentStore;
  mediaDevices?: Pick<MediaDevices, 'getUserMedia'> | undefined;
  MediaRecorderClass?: typeof MediaRecorder | undefined;
  timesliceMs?: number | undefined;
  policy?: typeof LIMITS | undefined;
  now?: (() => number) | undefined;
  createId?: (() => string) | undefined;
}

interface Recorded {
  audio: Blob;
  value: AudioRecordingValue;
}

export async function startWebAudioRecording({
  store,
  mediaDevices = globalThis.navigator?.mediaDevices,
  MediaRecorderClass = globalThis.MediaRecorder,
  timesliceMs = 1000,
  policy = LIMITS,
  now = Date.now,
  createId,
}: WebRecordingOptions): Promise<RecordingSession> {
  if (!mediaDevices || !MediaRecorderClass) throw new Error('Audio recording is not supported by this browser.');
  const stream = await mediaDevices.getUserMedia({ audio: true });
  const release = () => {
    for (const track of stream.getTracks()) track.stop();
  };
  const wantedType = RECORDING_TYPES.find((type) => MediaRecorderClass.isTypeSupported(type));
  let recorder: MediaRecorder;
  try {
    recorder = new MediaRecorderClass(stream, {
      // As on the phone. A browser's own rate fills the size limit before the time limit.
      audioBitsPerSecond: 32_000,
      ...(wantedType !== undefined && { mimeType: wantedType }),
    });
    recorder.start(timesliceMs);
  } catch (failure) {
    release();
    throw failure;
  }

  const begun = now();
  let endedAt: number | undefined;
  let chunks: Blob[] = [];
  let size = 0;
  let cancelled = false;
  let overflow: Error | undefined;
  const elapsedMs = () => Math.min(policy.maxDurationMs, Math.max(0, (endedAt ?? now()) - begun));
  const stopRecorder = () => {
    if (recorder.state !== 'inactive') recorder.stop();
  };
  const limit = setTimeout(stopRecorder, policy.maxDurationMs);

  recorder.addEventListener('dataavailable', ({ data }) => {
    if (cancelled || overflow || data.size === 0) return;
    size += data.size;
    chunks.push(data);
    if (size <= policy.maxBytes) return;
    overflow = new Error('The audio recording exceeded the configured size limit and was discarded.');
    chunks = [];
    stopRecorder();
  });

  const ended = new Promise<void>((resolve, reject) => {
    const end = (settle: () => void) => {
      if (endedAt !== undefined) return;
      endedAt = now();
      clearTimeout(limit);
      release();
      settle();
    };
    recorder.addEventListener('stop', () => end(resolve));
    recorder.addEventListener('error', () =>
      end(() => reject(new Error('The browser could not complete the audio recording.'))),
    );
  });

  const collect = (): Recorded => {
    if (cancelled) throw new Error('The audio recording was cancelled.');
    if (overflow) throw overflow;
    const mimeType = recorder.mimeType || wantedType || chunks[0]?.type || 'audio/webm';
    const audio = new Blob(chunks, { type: mimeType });
    chunks = [];
    if (audio.size === 0) throw new Error('No audio was recorded. Check the microphone and try again.');
    const attachment = newAttachment(extensionOf(mimeType), createId);
    const value = {
      ...attachment,
      originalName: attachment.name,
      mimeType,
      size: audio.size,
      durationMs: elapsedMs(),
      processed: true as const,
    };
    return { audio, value };
  };

  /** What was recorded, until the store has it. */
  let held: Recorded | undefined;
  const keep = async (): Promise<AudioRecordingValue> => {
    await ended;
    held ??= collect();
    const { audio, value } = held;
    try {
      await store.save(value.id, audio);
    } catch (cause) {
      throw new Error('The audio recording could not be saved on this device.', { cause });
    }
    held = undefined;
    return value;
  };

  /** Shared by everyone who waits for the recording; anew after the store could not take it. */
  let keeping: Promise<AudioRecordingValue> | undefined;
  const finish = () => {
    keeping ??= keep().catch((failure) => {
      if (held) keeping = undefined;
      throw failure;
    });
    return keeping;
  };
  // Nobody may be waiting yet when the recording ends by itself.
  finish().catch(() => {});
  let isAskedFor = false;

  return {
    stop() {
      isAskedFor = true;
      stopRecorder();
      return finish();
    },
    isHeld: () => held !== undefined,
    getState: () => ({ elapsedMs: elapsedMs(), paused: false, limitMs: policy.maxDurationMs }),
    async cancel() {
      cancelled = true;
      chunks = [];
      held = undefined;
      stopRecorder();
      // At its limit a recording is stored before anybody asks for it.
      const stored = isAskedFor ? undefined : await finish().catch(() => undefined);
      if (stored) await store.remove(stored.id);
    },
  };
}
