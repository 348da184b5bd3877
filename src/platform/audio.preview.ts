// The microphone hears the panel's sound, or a soft tone as long as the recording; the player is the page's own.
import { fetchDownload } from './fetchedDownload';
import { cacheFolder, writeFile } from './files.preview';
import { askPermission, permissionState } from './preview/permissionPrompt';
import { held } from './preview/phone';
import type { AudioPlayer, AudioRecorder, Permission, PlayerStatus, RecorderSettings } from './types';

export type { AudioPlayer, AudioRecorder, PlayerStatus, RecorderSettings } from './types';

export const microphonePermission = async (): Promise<Permission> => permissionState('microphone');
export const askForMicrophone = (): Promise<Permission> => askPermission('microphone');
/**
 * Does nothing, as a page has no recording mode to switch.
 */
export const setRecordingMode = async (_allowsRecording: boolean): Promise<void> => {};

const TONE_RATE = 8000;

/** A WAV file with a tone of this many milliseconds. */
function tone(milliseconds: number): Uint8Array {
  // One byte per sample: 500 ms gives 4000 samples. A recording of 0 ms still gets one, so the
  // data is never empty.
  const samples = Math.max(1, Math.round((milliseconds / 1000) * TONE_RATE));
  const bytes = new Uint8Array(44 + samples);
  const view = new DataView(bytes.buffer);
  const text = (at: number, value: string) => bytes.set(new TextEncoder().encode(value), at);
  text(0, 'RIFF');
  // The RIFF size leaves out the first 8 bytes of the file, hence 36 and not the full 44 bytes of
  // header. Numbers in the header are little-endian, which is what `true` selects.
  view.setUint32(4, 36 + samples, true);
  text(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, TONE_RATE, true);
  // Bytes per second equal the sample rate here, because there is one channel of 8 bits; other
  // settings would need this field and the block size changed too.
  view.setUint32(28, TONE_RATE, true);
  view.setUint16(32, 1, true);
  view.setUint16(34, 8, true);
  text(36, 'data');
  view.setUint32(40, samples, true);
  // 8-bit WAV samples are unsigned with silence at 128, so the tone swings between about 116 and
  // 140. A wave takes about 25 samples, roughly 318 Hz.
  for (let index = 0; index < samples; index++) bytes[44 + index] = 128 + 12 * Math.sin(index / 4);
  return bytes;
}

export function createRecorder(_settings: RecorderSettings): AudioRecorder {
  let recorded = 0;
  let since: number | null = null;
  // Adds the running stretch to the total and clears its start, so a second call adds nothing.
  // Recording for 2 s, pausing for 3 s and resuming for 1 s gives 3000 ms.
  const settle = () => {
    if (since !== null) recorded += Date.now() - since;
    since = null;
  };
  return {
    async start() {
      recorded = 0;
      since = Date.now();
    },
    pause: settle,
    resume() {
      // Resuming while already recording keeps the earlier start, so no time is lost.
      since ??= Date.now();
    },
    async stop() {
      settle();
      const uri = `${cacheFolder()}Audio/${crypto.randomUUID()}.m4a`;
      // The panel's sound is used whole, whatever the recorded time; only the tone follows it.
      await writeFile(uri, held.sound ? new Uint8Array(await held.sound.arrayBuffer()) : tone(recorded));
      return uri;
    },
    release: settle,
  };
}

export function createPlayer(uri: string, headers?: Record<string, string>): AudioPlayer {
  const audio = new Audio();
  const released = new AbortController();
  let unreachable = false;
  const listeners = new Set<(status: PlayerStatus) => void>();
  const report = () => {
    // The duration is NaN until the metadata has loaded and may be infinite for a stream; both are
    // reported as 0.
    const status = {
      playing: !audio.paused && !audio.ended,
      position: audio.currentTime,
      duration: Number.isFinite(audio.duration) ? audio.duration : 0,
      finished: audio.ended,
      failed: unreachable || audio.error !== null,
    };
    // Goes through a copy, so a listener may unsubscribe or add others during the round.
    for (const listener of [...listeners]) listener(status);
  };
  for (const event of ['timeupdate', 'play', 'pause', 'ended', 'loadedmetadata', 'error']) {
    audio.addEventListener(event, report);
  }
  // An audio element can't send headers, so a recording of the server is fetched first.
  async function load() {
    const blob = headers && (await (await fetchDownload({ uri, headers }, released.signal)).blob());
    // A player released during the fetch must not get a source, nor an object URL that nothing
    // would revoke.
    if (!released.signal.aborted) audio.src = blob ? URL.createObjectURL(blob) : uri;
  }
  load().catch(() => {
    unreachable = true;
    report();
  });
  return {
    // `play` rejects when the browser refuses or the source fails; reporting then tells listeners
    // that it isn't playing.
    play: () => void audio.play().catch(report),
    pause: () => audio.pause(),
    seekTo(seconds) {
      audio.currentTime = seconds;
    },
    onStatus(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    release() {
      // Listeners go first, so neither the pause nor the aborted fetch below reaches them.
      listeners.clear();
      released.abort();
      audio.pause();
      // Only a fetched recording has an object URL, and it has to be revoked before the source is
      // removed.
      if (headers) URL.revokeObjectURL(audio.src);
      audio.removeAttribute('src');
    },
  };
}
