/*
 * Renders the toast provider with small helper components and checks what the user would see:
 * texts, timing, taps and distance from the bottom. Caller hands the provider's show function out
 * to the tests, and Bar claims space as a screen with a bottom bar would. Time is moved by hand
 * with fake timers, so a test that calls pass must switch them on before it draws. The last test
 * calls the pure functions directly.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { Dimensions } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { hideKeyboard, moveKeyboard } from '../platform/input.node';
import {
  changeToasts,
  splitReference,
  TOAST_ERROR_MS,
  TOAST_EXPANDED_MS,
  TOAST_MS,
  type ToastMessage,
  ToastProvider,
  useToast,
  useToastClearance,
} from './toasts';

/**
 * Set while Caller renders, so draw or render must come before say.
 */
let show: (message: ToastMessage) => void;
function Caller() {
  show = useToast().show;
  return null;
}

function Bar({ px }: { px: number }) {
  useToastClearance(px);
  return null;
}

/**
 * Each number becomes one bar, keyed by its height. A rerender thus keeps the bars whose number
 * stays and unmounts the others; the numbers must differ.
 */
const app = (...bars: number[]) => (
  <SafeAreaProvider>
    <ToastProvider>
      <Caller />
      {bars.map((px) => (
        <Bar key={px} px={px} />
      ))}
    </ToastProvider>
  </SafeAreaProvider>
);
const draw = () => render(app());
const texts = () => screen.queryAllByRole('alert').map((toast) => toast.textContent);
/**
 * All messages go out in one act, so the reducer handles them in order before the screen is read.
 */
const say = (...messages: ToastMessage[]) =>
  act(() => {
    for (const message of messages) show(message);
  });
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

test('two toasts at most; the same text again stays in place and lives on', () => {
  vi.useFakeTimers();
  draw();
  say({ kind: 'info', text: 'one' }, { kind: 'info', text: 'two' }, { kind: 'success', text: 'three' });
  expect(texts()).toEqual(['two', 'three']);
  pass(TOAST_MS - 1);
  // Sent at 3999 ms, one before its end. As an error it now lives 6000 ms from here, until 9999,
  // while "three" still goes at 4000.
  say({ kind: 'error', text: 'two' });
  pass(1);
  expect(texts()).toEqual(['two']);
  pass(TOAST_ERROR_MS - 2);
  expect(texts()).toEqual(['two']);
  pass(1);
  expect(texts()).toEqual([]);
});

test('a tap opens the reference of an error and gives time to copy it', () => {
  vi.useFakeTimers();
  draw();
  // The second message has nothing before its reference line, so its text is empty and no toast
  // appears.
  say({ kind: 'error', text: 'Not saved.\nTry again.\nRef: HTTP 500 · 09:05Z' }, { kind: 'info', text: '\nRef: x' });
  expect(texts()).toEqual(['Not saved.\nTry again.']);
  // The tap comes 1 ms before the end and starts a full 15000 ms.
  pass(TOAST_ERROR_MS - 1);
  fireEvent.click(screen.getByText(/Not saved/));
  expect(texts()).toEqual(['Ref: HTTP 500 · 09:05Z']);
  pass(TOAST_EXPANDED_MS - 1);
  expect(texts()).toHaveLength(1);
  pass(1);
  expect(texts()).toEqual([]);
});

test('a tap opens the rest of a text that is too long for a toast', () => {
  draw();
  say({ kind: 'error', text: 'This phone is full. Free some space, then try again.' });
  const text = screen.getByText(/full/);
  const isCut = () => getComputedStyle(text).textOverflow === 'ellipsis';
  expect(isCut()).toBe(true);
  fireEvent.click(text);
  expect(isCut()).toBe(false);
});

test('an action runs once and closes its toast', () => {
  vi.useFakeTimers();
  draw();
  const onPress = vi.fn();
  say({ kind: 'info', text: 'New version', action: { label: 'Get it', onPress } });
  // A plain info toast would be gone after 4000 ms; the action keeps this one for 15000.
  pass(TOAST_ERROR_MS);
  fireEvent.click(screen.getByRole('button', { name: 'Get it' }));
  expect(onPress).toHaveBeenCalledTimes(1);
  expect(texts()).toEqual([]);
});

/**
 * The offset is set on the stack around the toasts, not on the alert itself.
 */
const bottom = () => Number.parseInt(screen.getByRole('alert').parentElement?.style.bottom ?? '', 10);

test('toasts stay above the bar of the screen while another screen goes away under them', () => {
  const { rerender } = render(app(50));
  say({ kind: 'info', text: 'Saved' });
  const above = bottom();
  // Both bars are present, as during a change of screens. The higher one counts, so the toast
  // rises by 10 and not by 60.
  rerender(app(50, 60));
  expect(bottom()).toBe(above + 10);
  rerender(app(60));
  expect(bottom()).toBe(above + 10);
  rerender(app());
  expect(bottom()).toBe(above - 50);
});

test('toasts stay above an open keyboard and the bar over it', () => {
  render(app(50));
  // Leaves 300 px for the keyboard. The bar's 50 px are added to that, so closing the keyboard
  // lowers the toast by exactly 300.
  act(() => moveKeyboard(Dimensions.get('window').height - 300));
  say({ kind: 'error', text: 'Not saved' });
  const above = bottom();
  act(hideKeyboard);
  expect(above).toBe(bottom() + 300);
});

test('the rules that need no rendering', () => {
  const own: ToastMessage = { kind: 'info', text: 'a\nRef: b', detail: 'c' };
  expect(splitReference(own)).toBe(own);
  const first = changeToasts({ shown: [], lastId: 0 }, { show: { kind: 'info', text: 'a' } });
  // The list is empty again but lastId is still 1, so the same text comes back as a new toast with
  // id 2.
  const gone = changeToasts(first, { remove: 1 });
  expect(changeToasts(gone, { show: { kind: 'info', text: 'a' } }).shown).toMatchObject([{ id: 2, nonce: 0 }]);
});
