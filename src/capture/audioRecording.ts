// A recording from the microphone to the encrypted store. What was recorded is kept when a call or another app comes
// between, which pauses it, and when it reaches its limit, at which it stores itself.
import {
  AttachmentProcessingError,
  type AudioRecordingValue,
  type RecordingSession,
  type RecordingState,
} from '@corvelle/quellform/native';
import { type AudioRecorder, createRecorder, setRecordingMode } from '../platform/audio';
import { randomUUID } from '../platform/crypto';
import { freeSpace } from '../platform/files';
import { onLifecycle } from '../platform/lifecycle';
import { keepScreenOn } from '../platform/screen';
import { REFERENCE_PREFIX, saveAttachment } from '../store/media/attachmentStore';
import { fileSize, readBytes, removeFile } from '../store/media/mediaFiles';
import { type AskingQuestion, type DraftAttachmentContext, removeStored } from './attachmentStorage';
import { ensureMicrophone } from './permissions';

export const AUDIO_MAX_MS = 30 * 60 * 1000;
export const AUDIO_MAX_BYTES = 25 * 1024 * 1024;

/** The file of the longest recording, and what the store needs to take it over. */
const ROOM_BYTES = 16 * 1024 * 1024;

/** Enough for speech; half an hour stays below 8 MB. */
const SPEECH = { sampleRate: 22_050, channels: 1, bitRate: 32_000 };

/** Tells when the app is no longer in front of its user. */
export const watchInterruptions = (onInterruption: () => void): (() => void) =>
  onLifecycle((state) => {
    if (state !== 'active') onInterruption();
  });

/**
 * Nobody touches the phone while a family tells its story. A screen that went dark would put the app in the background,
 * which pauses the recording. Where it cannot be kept on, the recording goes on as long as the screen does.
 */
const stayLit = (on: boolean) => void keepScreenOn(on).catch(() => {});

/** Milliseconds that no change of the phone's clock touches. */
const elapsed = () => Math.round(performance.now());

/** Failing to, the phone only plays more quietly. */
const endRecordingMode = () => setRecordingMode(false).catch(() => {});

async function startRecorder(): Promise<AudioRecorder> {
  await setRecordingMode(true);
  let recorder: AudioRecorder | undefined;
  try {
    recorder = createRecorder(SPEECH);
    await recorder.start();
    return recorder;
  } catch (error) {
    recorder?.release();
    await endRecordingMode();
    throw error;
  }
}

async function stopRecorder(recorder: AudioRecorder): Promise<string | null> {
  try {
    return await recorder.stop();
  } finally {
    recorder.release();
    await endRecordingMode();
  }
}

interface Recorded {
  bytes: Uint8Array;
  durationMs: number;
}

/** Into memory: the file's own space may be what the store lacks. */
async function readRecording(file: string): Promise<Uint8Array> {
  try {
    const size = await fileSize(file);
    if (size <= 0) throw new Error('audio_empty');
    if (size > AUDIO_MAX_BYTES) throw new Error('audio_too_large');
    return await readBytes(file);
  } finally {
    await removeFile(file);
  }
}

async function storeRecording(
  { db, draftId, projectId }: DraftAttachmentContext,
  question: AskingQuestion,
  { bytes, durationMs }: Recorded,
): Promise<AudioRecordingValue> {
  const id = randomUUID();
  const name = `${id}.m4a`;
  const mimeType = 'audio/mp4';
  await saveAttachment(db, {
    id,
    draftId,
    projectId,
    question: question.name,
    kind: 'audio',
    mimeType,
    ext: 'm4a',
    bytes,
    durationMs,
  });
  return {
    id,
    uri: REFERENCE_PREFIX + id,
    name,
    originalName: name,
    mimeType,
    size: bytes.length,
    durationMs,
    processed: true,
  };
}

interface PausableRecording extends RecordingSession {
  pause(): Promise<void>;
  resume(): Promise<void>;
  getState(): RecordingState;
  isHeld(): boolean;
}

export async function startAudioRecording(
  context: DraftAttachmentContext,
  question: AskingQuestion,
): Promise<PausableRecording> {
  await ensureMicrophone();
  // Said now, not when the family has told everything. A phone that cannot tell what is left may try.
  const free = await freeSpace().catch(() => ROOM_BYTES);
  if (free < ROOM_BYTES) throw new AttachmentProcessingError('device-full');
  const recorder = await startRecorder();

  /** Of the finished segments. */
  let recordedMs = 0;
  /** When the running segment began; none while paused. */
  let since: number | undefined = elapsed();
  let limit: ReturnType<typeof setTimeout> | undefined;
  /** Shared by the limit and by everyone who stops the recording; anew after the store could not take it. */
  let finishing: Promise<AudioRecordingValue> | undefined;
  /** What was recorded, until the store has it. */
  let held: Recorded | undefined;
  let ended = false;
  let cancelled = false;

  const elapsedMs = () => Math.min(AUDIO_MAX_MS, recordedMs + (since === undefined ? 0 : elapsed() - since));

  const beginSegment = () => {
    // What fails at the limit fails again, and is told, when the user stops the recording.
    limit = setTimeout(() => void finish().catch(() => {}), AUDIO_MAX_MS - elapsedMs());
    stayLit(true);
  };

  const endSegment = () => {
    clearTimeout(limit);
    stayLit(false);
  };

  const stopWatching = () => {
    endSegment();
    endInterruptions();
  };

  async function end(): Promise<Recorded> {
    ended = true;
    stopWatching();
    const durationMs = elapsedMs();
    const file = await stopRecorder(recorder);
    if (!file) throw new Error('audio_missing');
    return { bytes: await readRecording(file), durationMs };
  }

  async function keep(): Promise<AudioRecordingValue> {
    held ??= await end();
    const value = await storeRecording(context, question, held);
    held = undefined;
    return value;
  }

  function finish(): Promise<AudioRecordingValue> {
    finishing ??= keep().catch((error) => {
      if (held) finishing = undefined;
      throw error;
    });
    return finishing;
  }

  const over = () => cancelled || ended;

  async function pause(): Promise<void> {
    if (over() || since === undefined) return;
    recorder.pause();
    recordedMs = elapsedMs();
    since = undefined;
    endSegment();
  }

  // A recorder that cannot pause goes on: too much is better than too little.
  const endInterruptions = watchInterruptions(() => void pause().catch(() => {}));
  beginSegment();

  return {
    stop: finish,
    pause,
    async resume() {
      if (over() || since !== undefined) return;
      recorder.resume();
      since = elapsed();
      beginSegment();
    },
    isHeld: () => held !== undefined,
    getState: () => ({ elapsedMs: elapsedMs(), paused: since === undefined, limitMs: AUDIO_MAX_MS }),
    async cancel() {
      if (cancelled) return;
      cancelled = true;
      stopWatching();
      if (finishing !== undefined) {
        const stored = await finishing.catch(() => undefined);
        if (stored) await removeStored(context, stored);
      } else if (!ended) {
        await removeFile(await stopRecorder(recorder));
      }
      held = undefined;
    },
  };
}
