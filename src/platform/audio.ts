// Recording and playing sound.
import {
  AudioModule,
  createAudioPlayer,
  getRecordingPermissionsAsync,
  RecordingPresets,
  requestRecordingPermissionsAsync,
  setAudioModeAsync,
} from 'expo-audio';
import { Platform } from 'react-native';
import { deleteFile } from './files';
import { phoneDownload } from './practiceHosts';
import type { AudioPlayer, AudioRecorder, Permission, RecorderSettings } from './types';

export type { AudioPlayer, AudioRecorder, PlayerStatus, RecorderSettings } from './types';

export const microphonePermission = (): Promise<Permission> => getRecordingPermissionsAsync();
export const askForMicrophone = (): Promise<Permission> => requestRecordingPermissionsAsync();

export const setRecordingMode = (allowsRecording: boolean): Promise<void> =>
  setAudioModeAsync({ allowsRecording, playsInSilentMode: true });

/** Records MPEG-4 audio. */
export function createRecorder({ sampleRate, channels, bitRate }: RecorderSettings): AudioRecorder {
  const { android, ios, ...preset } = RecordingPresets.HIGH_QUALITY as NonNullable<
    typeof RecordingPresets.HIGH_QUALITY
  >;
  const recorder = new AudioModule.AudioRecorder({
    ...preset,
    // Both have an `outputFormat`, and each platform refuses the other's.
    ...(Platform.OS === 'ios' ? ios : android),
    sampleRate,
    numberOfChannels: channels,
    bitRate,
  });
  return {
    async start() {
      await recorder.prepareToRecordAsync();
      recorder.record();
    },
    pause: () => recorder.pause(),
    resume: () => recorder.record(),
    async stop() {
      try {
        const result: unknown = await recorder.stop();
        // Android does not throw when stopping fails: it leaves the address out of the result.
        if (Platform.OS === 'android' && !(result as { url?: string } | undefined)?.url)
          throw new Error('recording_not_stopped');
        return recorder.uri;
      } catch (error) {
        // What cannot be stopped leaves a file that cannot be played.
        if (recorder.uri) await deleteFile(recorder.uri).catch(() => {});
        throw error;
      }
    },
    release: () => recorder.release(),
  };
}

export function createPlayer(uri: string, headers?: Record<string, string>): AudioPlayer {
  const player = createAudioPlayer(headers ? phoneDownload({ uri, headers }) : { uri });
  return {
    play: () => player.play(),
    pause: () => player.pause(),
    seekTo: (seconds) => void player.seekTo(seconds),
    onStatus(listener) {
      const subscription = player.addListener('playbackStatusUpdate', (status) =>
        listener({
          playing: status.playing,
          position: status.currentTime,
          duration: status.duration || 0,
          finished: status.didJustFinish,
          failed: Boolean(status.error) || status.playbackState === 'failed' || status.playbackState === 'error',
        }),
      );
      return () => subscription.remove();
    },
    release() {
      // On Android `remove` only forgets the player: it plays on until it is paused and released.
      player.pause();
      player.remove();
      player.release();
    },
  };
}
