/** The life of one recording, from the press of the button to the answer. */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { AttachmentProcessingError } from '../engine/attachments';
import type { UiMessages } from '../engine/messages';
import type { AttachmentValue, PlatformServices, RecordingSession } from '../platformServices';
import { attachmentRecord, inBackground } from './attachmentAnswer';
import { attachmentErrorMessage } from './attachmentCapture';
import type { ControlProps } from './host';
import { attachmentFinishers } from './pendingAnswers';

/** "held": it was recorded, but could not be stored yet. */
export type RecordingPhase = 'idle' | 'starting' | 'recording' | 'stopping' | 'held';

export interface RecordingProgress {
  elapsedSeconds: number;
  paused: boolean;
  limitMs?: number | undefined;
}

const AT_START: RecordingProgress = { elapsedSeconds: 0, paused: false };
const SAMPLE_MS = 500;

/**
 * A refused microphone is known by the error's name, not its class, so anything thrown with that
 * name counts, whichever host it comes from.
 */
const failureMessage = (failure: unknown, messages: UiMessages) => {
  if ((failure as { name?: unknown } | null | undefined)?.name === 'NotAllowedError') {
    return messages.microphonePermissionDenied;
  }
  return failure instanceof AttachmentProcessingError
    ? attachmentErrorMessage(failure, messages)
    : messages.audioRecordingFailed;
};

export function useRecording(props: ControlProps, services: PlatformServices) {
  const { question, data, value, messages, onAnswer } = props;
  const { startAudioRecording, captureAudio, removeAttachment } = services;
  const [phase, setPhase] = useState<RecordingPhase>('idle');
  const [progress, setProgress] = useState(AT_START);
  const [startedAt, setStartedAt] = useState(0);
  const [canPause, setCanPause] = useState(false);
  const [error, setError] = useState<string>();
  const session = useRef<RecordingSession>(undefined);
  /** Rises with every start, stop, cancel and departure; what comes back under an older number is thrown away. */
  const generation = useRef(0);
  /** Tells whether the recording has become the answer. */
  const stopping = useRef<Promise<boolean>>(undefined);

  const discard = (recording: Parameters<typeof attachmentRecord>[0]) => {
    const record = attachmentRecord(recording);
    if (record && removeAttachment) inBackground(() => removeAttachment(record));
  };
  const letGo = () => {
    const held = session.current;
    session.current = undefined;
    return held;
  };
  const rest = () => {
    setPhase('idle');
    setProgress(AT_START);
  };

  // Every start and stop goes through here. The result is true if the action ended while still
  // current, and false if it was overtaken or failed. It throws in one case only: when the session
  // still holds a recording that could not be stored.
  const run = async (next: RecordingPhase, action: (isCurrent: () => boolean) => Promise<void>) => {
    generation.current += 1;
    const own = generation.current;
    const isCurrent = () => generation.current === own;
    setError(undefined);
    setPhase(next);
    try {
      await action(isCurrent);
      return isCurrent();
    } catch (failure) {
      // The failure of an overtaken run is dropped, since the control may already show something
      // newer.
      if (!isCurrent()) return false;
      // The session is kept, so `stop` can try to store the recording again. The error travels on
      // through `finish`, so that `finishRecordings` can tell "not yet stored" from "lost".
      if (session.current?.isHeld?.()) {
        setPhase('held');
        setError(messages.attachmentNotStored);
        throw failure;
      }
      const held = letGo();
      if (held) inBackground(() => held.cancel());
      rest();
      setError(failureMessage(failure, messages));
      return false;
    }
  };

  const answer = (recording: AttachmentValue | null | undefined, isCurrent: () => boolean) => {
    // A recording that arrives after a cancel or after the control has gone will not become an
    // answer, so its file is removed.
    if (!isCurrent()) {
      discard(recording);
      return;
    }
    letGo();
    // The new answer is given before the old file is removed. With no recording the old answer
    // stays.
    if (recording) {
      onAnswer(recording);
      discard(value);
    }
    rest();
  };

  const start = async () => {
    if (startAudioRecording) {
      await run('starting', async (isCurrent) => {
        const started = await startAudioRecording(question, data);
        // The user may have cancelled, or left, while the host was still starting. Nobody else
        // holds this session, so it has to be cancelled here.
        if (!isCurrent()) {
          inBackground(() => started.cancel());
          return;
        }
        session.current = started;
        setProgress(AT_START);
        setStartedAt(Date.now());
        setCanPause(started.pause !== undefined && started.resume !== undefined);
        setPhase('recording');
      });
    } else if (captureAudio) {
      // This way has no session: the phase goes from "starting" straight back to "idle", and pause
      // and stop have nothing to act on.
      await run('starting', async (isCurrent) => answer(await captureAudio(question, data), isCurrent));
    }
  };

  const stop = () => {
    const held = session.current;
    if (!held) return;
    // A press of the button and a call of `finish` share one stop, so the session is not asked to
    // stop twice at the same time. The promise is cleared at the end, which allows another try
    // with a held recording.
    stopping.current ??= run('stopping', async (isCurrent) => answer(await held.stop(), isCurrent)).finally(() => {
      stopping.current = undefined;
    });
    // For whoever waits for it; the control has said it.
    stopping.current.catch(() => {});
  };

  const cancel = () => {
    // Raised first, so that a start or stop still under way comes back outdated. The control is
    // idle at once and does not wait for the host to cancel.
    generation.current += 1;
    const held = letGo();
    setError(undefined);
    rest();
    const discardRecording = async () => {
      try {
        await held?.cancel();
      } catch {
        setError(messages.audioRecordingFailed);
      }
    };
    void discardRecording();
  };

  const togglePause = async () => {
    const { pause, resume } = session.current ?? {};
    try {
      // The methods were taken off the session, so it is passed again as `this`.
      await (progress.paused ? resume : pause)?.call(session.current);
      setProgress((latest) => ({ ...latest, paused: !progress.paused }));
    } catch {
      setError(messages.audioRecordingFailed);
    }
  };

  // The session's own time is preferred; without it, the time since the start counts. 1999 ms
  // shows as 1 second, and a clock that was set back shows 0 rather than a negative time.
  const sample = useEffectEvent(() => {
    const state = session.current?.getState?.();
    const elapsedMs = state ? state.elapsedMs : Date.now() - startedAt;
    const elapsedSeconds = Math.max(0, Math.floor(elapsedMs / 1000));
    setProgress(({ paused }) => ({ elapsedSeconds, paused: state?.paused ?? paused, limitMs: state?.limitMs }));
  });
  useEffect(() => {
    if (phase !== 'recording') return;
    sample();
    const timer = setInterval(sample, SAMPLE_MS);
    return () => clearInterval(timer);
  }, [phase]);

  // Without a session `stop` does nothing, and the answer is true because nothing is left to keep.
  // `stop` silences only its own copy of a failure; waiting for the promise here still throws it.
  const finish = useEffectEvent(async () => {
    stop();
    return (await stopping.current) ?? true;
  });
  const running = phase === 'recording' || phase === 'stopping' || phase === 'held';
  useEffect(() => {
    if (!running) return;
    // A new function for each registration, so the cleanup removes this control's entry and no
    // other from the shared map. The entry stays through "stopping" and "held", as the recording
    // is not an answer until then.
    const finishNow = () => finish();
    attachmentFinishers.set(finishNow, question.name);
    return () => void attachmentFinishers.delete(finishNow);
  }, [running, question.name]);
  // Runs only when the control leaves the screen. A recording still in hand is then cancelled, not
  // stored, so whoever wants to keep it must wait for `finishRecordings` before taking the form
  // away.
  useEffect(
    () => () => {
      generation.current += 1;
      const held = session.current;
      session.current = undefined;
      if (held) inBackground(() => held.cancel());
    },
    [],
  );

  return { phase, progress, error, canPause, start, stop, cancel, togglePause, discard };
}
