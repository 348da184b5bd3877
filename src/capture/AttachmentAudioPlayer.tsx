/** Plays a recording: play or pause, a bar to jump in it, and how far it is. */
import type { AudioPlayerProps } from '@corvelle/quellform/native';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, icons } from '../kit/icons';
import { Touchable } from '../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../kit/theme/theme';
import { t } from '../language/i18n';
import { type AudioPlayer, createPlayer, type PlayerStatus } from '../platform/audio';
import { keepScreenOn } from '../platform/screen';

/** Apart from a recording, which may go on when the playback ends. */
const stayLit = (on: boolean) => void keepScreenOn(on, 'playback').catch(() => {});

/**
 * Stands in until a player reports, and again once it is released.
 */
const AT_START: PlayerStatus = { playing: false, position: 0, duration: 0, finished: false, failed: false };

/**
 * Rounds down and pads to two digits: 65.4 seconds give "01" for 65.4 / 60 and "05" for the
 * remaining 5.4. Longer numbers stay whole, as in "120".
 */
const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0');
/** Minutes and seconds; long recordings have more than 60 minutes. */
const playingTime = (seconds: number): string => `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}`;

/** From the left edge of what was pressed; a browser has its own name for it. */
const pressedAt = ({ locationX, offsetX }: { locationX?: number; offsetX?: number }): number =>
  locationX ?? offsetX ?? 0;

interface AttachmentAudioPlayerProps extends AudioPlayerProps {
  /** For a recording on the server. Another object makes another player. */
  headers?: Record<string, string> | undefined;
}

/**
 * Commands go from the controls to the player, and what is shown comes back through its status, so
 * a press does not change the icon by itself. A `headers` object must stay the same between
 * renders: one written inline by the caller would replace the player, and end the playback, each
 * time the caller renders.
 */
export function AttachmentAudioPlayer({ uri, headers, accessibilityLabel, onError }: AttachmentAudioPlayerProps) {
  const { ui, typography } = useTheme();
  // Kept in a ref because only the press handlers use it; a new player need not cause a render of
  // its own.
  const player = useRef<AudioPlayer>(undefined);
  const [status, setStatus] = useState(AT_START);
  // Stays 0 until the bar has been laid out, and presses on it are ignored until then.
  const [width, setWidth] = useState(0);
  // Lets the effect below call the latest `onError` without depending on it; as a dependency, a
  // new callback would replace the player.
  const fail = useEffectEvent(onError);

  useEffect(() => {
    const made = createPlayer(uri, headers);
    player.current = made;
    const unsubscribe = made.onStatus((next) => {
      setStatus(next);
      if (next.failed) fail();
      if (next.finished) {
        // Leaves the player paused at 0, so the next press on play starts from the beginning.
        made.pause();
        made.seekTo(0);
      }
    });
    return () => {
      // Unsubscribing comes first, so that releasing the player cannot send one more status here.
      // The reset then clears the old position before another recording reports its own.
      unsubscribe();
      made.release();
      setStatus(AT_START);
    };
  }, [uri, headers]);

  // Does nothing while there is no player, and reports what an action throws through `onError`
  // instead of letting it escape from the press handler.
  const use = (action: (player: AudioPlayer) => void) => {
    try {
      if (player.current) action(player.current);
    } catch {
      onError();
    }
  };

  const { playing, position, duration } = status;
  // Nobody touches the phone while listening, and a screen that went dark would end the playback.
  useEffect(() => {
    // The cleanup runs when playing stops and also when the component goes away in the middle of
    // it, so the request for a lit screen ends in both cases.
    if (!playing) return;
    stayLit(true);
    return () => stayLit(false);
  }, [playing]);

  // A duration of 0 would divide by zero, and a position slightly past the end must not make the
  // bar wider than its track.
  const progress = duration > 0 ? Math.min(1, position / duration) : 0;
  return (
    <View aria-label={accessibilityLabel} style={sheet.row}>
      <Touchable
        accessibilityLabel={t(playing ? 'attachPause' : 'attachPlay')}
        hitSlop={spacing.xxs}
        onPress={() => use((it) => (playing ? it.pause() : it.play()))}
        style={[sheet.button, { backgroundColor: ui.primary }]}
      >
        <Icon name={playing ? icons.pause : icons.play} size={24} color={ui.primaryForeground} />
      </Touchable>
      <Pressable
        accessibilityRole="adjustable"
        accessibilityLabel={t('attachSeek')}
        aria-valuemin={0}
        aria-valuemax={Math.round(duration)}
        aria-valuenow={Math.round(position)}
        disabled={duration === 0}
        onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
        onPress={({ nativeEvent }) => {
          // Without a length there is nowhere to jump to, and without a width the division below
          // has no meaning.
          if (duration === 0 || width === 0) return;
          // On a bar 200 wide, a press at 50 gives 0.25, which is second 1800 of a recording of
          // 7200. Presses outside the bar are held to its ends.
          const share = Math.min(1, Math.max(0, pressedAt(nativeEvent) / width));
          use((it) => it.seekTo(share * duration));
        }}
        style={sheet.seek}
      >
        <View style={[sheet.track, { backgroundColor: ui.muted }]}>
          <View style={[sheet.track, { width: `${progress * 100}%`, backgroundColor: ui.primary }]} />
        </View>
      </Pressable>
      <Text style={[typography.body, sheet.time, { color: ui.foreground }]}>
        {`${playingTime(position)} / ${playingTime(duration)}`}
      </Text>
    </View>
  );
}

const sheet = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  button: {
    width: controls.minTouchTarget,
    height: controls.minTouchTarget,
    borderRadius: radius.full,
    alignItems: 'center',
    justifyContent: 'center',
  },
  seek: { flex: 1, minHeight: controls.minTouchTarget, justifyContent: 'center' },
  track: { height: 6, borderRadius: radius.full, overflow: 'hidden' },
  time: { fontVariant: ['tabular-nums'] },
});
