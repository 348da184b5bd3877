/*
 * Plays through a fake audio platform, whose player lists the commands it got in `did` and passes
 * made-up statuses to the component with `tell`.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { players } from '../platform/audio.node';
import { screen as phoneScreen } from '../platform/screen.node';
import { AttachmentAudioPlayer } from './AttachmentAudioPlayer';

const status = { playing: false, position: 0, duration: 0, finished: false, failed: false };

test('a recording plays, pauses, and stands at its start again when it has ended', () => {
  const onError = vi.fn();
  const { unmount } = render(
    <AttachmentAudioPlayer uri="file:///a.m4a" accessibilityLabel="Story" onError={onError} />,
  );
  // The newest player in the shared list is the one that this render has made.
  const player = players.at(-1);
  const tell = (change: Partial<typeof status>) => act(() => player?.tell({ ...status, ...change }));
  screen.getByText('00:00 / 00:00');
  fireEvent.click(screen.getByRole('button', { name: 'Play' }));
  tell({ playing: true, position: 65.4, duration: 7200 });
  // 65.4 seconds are rounded down to 01:05, and 7200 seconds stay 120 minutes.
  screen.getByText('01:05 / 120:00');
  expect(phoneScreen.keptOn).toBe(true);
  fireEvent.click(screen.getByRole('button', { name: 'Pause' }));
  tell({ finished: true, position: 7200, duration: 7200 });
  // The first pause is the button's; the second one and the seek are the component's answer to
  // `finished`.
  expect(player?.did).toEqual(['play', 'pause', 'pause', 'seek 0']);
  expect(phoneScreen.keptOn).toBe(false);

  expect(onError).not.toHaveBeenCalled();
  tell({ failed: true });
  expect(onError).toHaveBeenCalledTimes(1);
  unmount();
  expect(player?.did.at(-1)).toBe('release');
});
