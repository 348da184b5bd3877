// A recorder that writes the bytes a test gives it.
import { cacheFolder, writeFile } from './files.node';
import { askTestPermission, permissions } from './testPermission';
import type { AudioPlayer, AudioRecorder, Permission, PlayerStatus, RecorderSettings } from './types';

export type { AudioPlayer, AudioRecorder, PlayerStatus, RecorderSettings } from './types';

/**
 * Tests set `hears` to choose the recorded bytes, or to null for a recording that yields no file;
 * `recording` and `mode` show what the code under test last asked for.
 */
export const microphone = { hears: new Uint8Array([1, 2, 3]) as Uint8Array | null, recording: false, mode: false };
/**
 * Shared by all recorders, so file names don't collide: the first stop writes 1.m4a, the next
 * 2.m4a.
 */
let made = 0;

export const microphonePermission = async (): Promise<Permission> => permissions.now.microphone;
export const askForMicrophone = (): Promise<Permission> => askTestPermission('microphone');
export async function setRecordingMode(allowsRecording: boolean): Promise<void> {
  microphone.mode = allowsRecording;
}

export function createRecorder(_settings: RecorderSettings): AudioRecorder {
  return {
    async start() {
      microphone.recording = true;
    },
    pause() {
      microphone.recording = false;
    },
    resume() {
      microphone.recording = true;
    },
    async stop() {
      microphone.recording = false;
      // Leaves before the counter moves, so an empty recording uses up no number.
      if (!microphone.hears) return null;
      const uri = `${cacheFolder()}Audio/${++made}.m4a`;
      await writeFile(uri, microphone.hears);
      return uri;
    },
    release() {},
  };
}

/** The players of the test: what they were told to do, and a way to tell their status. */
export const players: { uri: string; headers: unknown; did: string[]; tell: (status: PlayerStatus) => void }[] = [];

export function createPlayer(uri: string, headers?: Record<string, string>): AudioPlayer {
  // The same array goes into `players` and into the closures below, so a test sees each call as it
  // happens.
  const did: string[] = [];
  const listeners = new Set<(status: PlayerStatus) => void>();
  players.push({
    uri,
    headers,
    did,
    tell: (status) => {
      for (const listener of listeners) listener(status);
    },
  });
  return {
    play: () => void did.push('play'),
    pause: () => void did.push('pause'),
    // Seeking to 12 is logged as 'seek 12', in order with the plays and pauses.
    seekTo: (seconds) => void did.push(`seek ${seconds}`),
    onStatus(listener) {
      listeners.add(listener);
      // Ends the subscription of this listener only; `release` above all just logs and leaves the
      // listeners in place.
      return () => listeners.delete(listener);
    },
    release: () => void did.push('release'),
  };
}
