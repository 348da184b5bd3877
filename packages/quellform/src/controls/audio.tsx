/** The control for recordings: records an answer, plays it, and asks before one is replaced or deleted. */
import { useState } from 'react';
import type { UiMessages } from '../engine/messages';
import { isEmpty } from '../engine/values';
import { controlStyles as styles } from '../theme/styles';
import { isOnServer, useAttachmentUri } from './attachmentAnswer';
import { ErrorText, Hint } from './attachmentEntry';
import { type ControlProps, useHost, useServices } from './host';
import { ActionButton, ConfirmPrompt, IconButton, questionId } from './parts';
import { type RecordingPhase, type RecordingProgress, useRecording } from './recording';

/**
 * Covers all phases in one table, so a new phase fails to compile until it has a label. Only
 * `idle` depends on the answer.
 */
const mainLabel = (phase: RecordingPhase, answered: boolean, messages: UiMessages) =>
  ({
    idle: answered ? messages.replaceAudio : messages.recordAudio,
    starting: messages.startingMicrophone,
    recording: messages.stopAndSaveRecording,
    stopping: messages.savingRecording,
    held: messages.saveAttachmentAgain,
  })[phase];

const playerRow = { flexDirection: 'row', alignItems: 'center', gap: 8, marginTop: 8 } as const;
/**
 * `minWidth: 0` lets the player shrink below the width of its content, so the delete button keeps
 * its place in the row.
 */
const player = { flex: 1, minWidth: 0 } as const;

/**
 * `useRecording` owns the session, the phase and the storing of the result. This component adds
 * the questions asked before a replacement or a deletion, and playback of the current answer.
 */
export function AudioControl(props: ControlProps) {
  const { question, value, messages, issues, onAnswer } = props;
  const { View, Pressable, Text, AudioPlayer: HostPlayer } = useHost();
  const services = useServices(props.platform);
  const recording = useRecording(props, services);
  const { phase, progress } = recording;
  // The open question, if there is one. It is drawn only while idle and answered.
  const [asks, setAsks] = useState<'replace' | 'delete'>();
  const { address, loading, failed } = useAttachmentUri(value, services, true);
  // Holds the address that failed rather than a flag. After a new recording the addresses differ,
  // so the old failure no longer shows and needs no reset.
  const [unplayable, setUnplayable] = useState<string>();

  const readOnly = question.readOnly ?? false;
  const answered = !isEmpty(value);
  const idle = phase === 'idle';
  const working = phase === 'starting' || phase === 'stopping';
  // Either service is enough: one opens a session that can be stopped, the other returns a
  // finished recording in one call.
  const unavailable = !services.startAudioRecording && !services.captureAudio;
  const onServer = isOnServer(value, services);
  /** Other ways to record are of no use to a recording that is safe already. */
  const explains = unavailable && !onServer;
  // The platform's player takes precedence over the host's. With neither, the answer can still be
  // deleted but not played.
  const Player = services.AudioPlayer ?? HostPlayer;
  // Needs `removeAttachment`, so without that service no delete button is offered.
  const deletable = answered && !readOnly && services.removeAttachment !== undefined;
  const id = (suffix = '') => questionId(question.name, suffix);

  // The button is disabled while starting or stopping, so only three phases arrive here. `held`
  // has to be tested before `answered`: with an older answer present, `Save again` would otherwise
  // ask about replacing it.
  const press = () => {
    if (phase === 'recording' || phase === 'held') recording.stop();
    else if (answered) setAsks('replace');
    else void recording.start();
  };
  const confirm = () => {
    // Closes the prompt at once. `asks` still has its value from this render, so the check below
    // works after the reset.
    setAsks(undefined);
    if (asks === 'replace') {
      // The old recording is not discarded here. It stays the answer until the new one is stored,
      // so a cancelled or failed attempt loses nothing.
      void recording.start();
      return;
    }
    recording.discard(value);
    // Called without a value, which clears the answer.
    onAnswer();
  };
  const prompts = {
    replace: { prompt: messages.confirmReplaceRecording, confirmLabel: messages.replaceRecordingAction },
    delete: { prompt: messages.confirmRemoveRecording, confirmLabel: messages.deleteRecordingAction },
  };

  // The cancel button depends on `startAudioRecording`, because a one-call recorder has no session
  // to cancel. A failed address is an error only if the server lacks the recording, whereas a
  // player's failure is shown either way, as long as it concerns the current address.
  return (
    <>
      {phase === 'recording' && <RecordingStatus id={id()} messages={messages} {...progress} />}
      <View style={styles.actionRow}>
        {phase === 'recording' && recording.canPause && (
          <ActionButton
            icon={progress.paused ? 'mic' : 'pause'}
            label={progress.paused ? messages.resumeRecording : messages.pauseRecording}
            disabled={readOnly}
            testID={id('-pause')}
            onPress={() => void recording.togglePause()}
          />
        )}
        <ActionButton
          icon={phase === 'recording' ? 'stop' : 'mic'}
          label={mainLabel(phase, answered, messages)}
          primary
          invalid={issues.length > 0}
          busy={working}
          disabled={readOnly || working || (idle && unavailable)}
          describedBy={idle && explains ? id('-unavailable') : undefined}
          testID={id()}
          onPress={press}
        />
      </View>
      {(phase === 'starting' || phase === 'recording' || phase === 'held') && services.startAudioRecording && (
        <Pressable
          role="button"
          aria-disabled={readOnly}
          disabled={readOnly}
          testID={id('-cancel')}
          onPress={recording.cancel}
          style={styles.textDangerButton}
        >
          <Text style={styles.buttonTextDanger}>{messages.cancelRecording}</Text>
        </Pressable>
      )}
      {loading && <Hint>{messages.loadingAudio}</Hint>}
      {!address && !loading && onServer && <Hint>{services.savedOnServerLabel}</Hint>}
      {idle && ((address && Player) || deletable) && (
        <View style={playerRow}>
          <View style={player}>
            {address && Player && (
              <Player uri={address} accessibilityLabel={messages.recorded} onError={() => setUnplayable(address)} />
            )}
          </View>
          {deletable && (
            <IconButton
              icon="delete"
              label={messages.removeRecording}
              danger
              testID={id('-remove')}
              onPress={() => setAsks('delete')}
            />
          )}
        </View>
      )}
      {idle && asks && answered && (
        <ConfirmPrompt
          {...prompts[asks]}
          testID={id('-confirm')}
          cancelLabel={messages.keepRecording}
          onConfirm={confirm}
          onCancel={() => setAsks(undefined)}
        />
      )}
      {((failed && !onServer) || (address && unplayable === address)) && (
        <ErrorText>{messages.savedAudioLoadFailed}</ErrorText>
      )}
      <ErrorText>{recording.error}</ErrorText>
      {explains && <Hint id={id('-unavailable')}>{messages.audioUnavailable}</Hint>}
    </>
  );
}

/**
 * Pads to at least two digits and cuts nothing off, so 5 becomes `05` and 100 stays `100`.
 */
const twoDigits = (value: number) => String(value).padStart(2, '0');
/**
 * Expects whole seconds, as a fraction would show up in the remainder. 75 gives `01:15` and 6000
 * gives `100:00`, since there is no hour part.
 */
const clock = (seconds: number) => `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;

/**
 * Extends the progress from `useRecording`, so the control can spread it straight into the props.
 */
interface RecordingStatusProps extends RecordingProgress {
  id: string;
  messages: UiMessages;
}

const besideDot = { flexGrow: 1, flexShrink: 1, flexBasis: 0 } as const;

function RecordingStatus({ id, messages, elapsedSeconds, paused, limitMs }: RecordingStatusProps) {
  const { View, Text } = useHost();
  const elapsed = `${messages.recordingTime} ${clock(elapsedSeconds)}`;
  // With a limit of 1,800,000 ms and 75 s elapsed this is 1725, shown as `28:45`. A limit with
  // part seconds is rounded up, and running past the limit stops at 0. Undefined means there is no
  // limit, which differs from 0 seconds left.
  const left = limitMs === undefined ? undefined : Math.max(0, Math.ceil(limitMs / 1000) - elapsedSeconds);
  // Absent parts are false and are filtered out before joining, so no stray dots appear. The
  // explicit test against undefined keeps `00:00` visible when no time is left.
  const parts = [
    elapsed,
    left !== undefined && `${clock(left)} ${messages.recordingLeft}`,
    paused && messages.recordingPaused,
  ];
  // The spoken label is the elapsed time alone, without the time left or the pause. The factor
  // 100,000 turns seconds into milliseconds and a share into percent: 75 × 100,000 / 1,800,000 is
  // about 4.17. The bar is capped at 100 and left out for a limit of 0, which would divide by
  // zero.
  return (
    <View style={styles.recordingStatus}>
      <View aria-hidden style={[styles.recordingDot, paused && styles.recordingDotPaused]} />
      <Text role="timer" aria-label={elapsed} style={[styles.audioTimer, besideDot]} testID={`${id}-timer`}>
        {parts.filter(Boolean).join(' · ')}
      </Text>
      {limitMs !== undefined && limitMs > 0 && (
        <View aria-hidden style={styles.recordingTrack} testID={`${id}-progress`}>
          <View style={[styles.recordingFill, { width: `${Math.min(100, (elapsedSeconds * 100_000) / limitMs)}%` }]} />
        </View>
      )}
    </View>
  );
}
