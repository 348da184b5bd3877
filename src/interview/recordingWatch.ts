import type { PlatformServices, RecordingSession } from '@corvelle/quellform/native';

function isRunning({ getState }: RecordingSession): boolean {
  const state = getState?.();
  return !state || (!state.paused && state.elapsedMs < (state.limitMs ?? Number.POSITIVE_INFINITY));
}

/** Knows whether the microphone is on: while somebody tells what happened, nobody touches the phone. */
export function createRecordingWatch() {
  const sessions = new Set<RecordingSession>();
  return {
    isRecording: (): boolean => [...sessions].some(isRunning),
    /** The same services; their recordings are seen here. */
    watch(services: PlatformServices): PlatformServices {
      const { startAudioRecording: start } = services;
      if (!start) return services;
      const startAudioRecording: typeof start = async (question, answers) => {
        const session = await start(question, answers);
        sessions.add(session);
        const ending = <Result>(end: () => Promise<Result>) => end().finally(() => sessions.delete(session));
        return { ...session, stop: () => ending(session.stop), cancel: () => ending(session.cancel) };
      };
      return { ...services, startAudioRecording };
    },
  };
}
