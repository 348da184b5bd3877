/*
 * Runs the phone's year list, scrolling and image processing without a phone. The list is rendered
 * into the DOM and worked with clicks and typed text. Scrolling gets hand-made rows and a scroll
 * view that records where it was sent. Image processing gets an adapter whose temporary files are
 * names in a set, so that after each run the test can see whether any was left behind.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { AttachmentProcessingError } from '../engine/attachments';
import { jpeg } from '../testing/images';
import { FormThemeContext } from '../theme/theme';
import { focusNativeNode, scrollToNativeQuestion } from './focus';
import { type NativeImageAdapter, processNativeImageAttachment } from './imageAttachment';
import { PartialSelect } from './PartialSelect';

/**
 * The empty option has an empty label here, so "Not known" on screen can only come from
 * emptyOptionLabel.
 */
const years = ['', '2023', '2024'].map((value) => ({ value, label: value }));

/**
 * Holds the value as a form would, since PartialSelect doesn't, and reports each choice to the
 * test.
 */
function YearField({ first, onChange }: { first: string; onChange: (year: string) => void }) {
  const [value, setValue] = useState(first);
  const choose = (year: string) => {
    onChange(year);
    setValue(year);
  };
  return (
    <PartialSelect
      typedEntry
      accessibilityLabel="Year"
      emptyOptionLabel="Not known"
      options={years}
      value={value}
      onValueChange={choose}
      testID="year"
    />
  );
}

test('a year is chosen from the list or typed, and can be taken back', () => {
  const chosen: string[] = [];
  render(
    <FormThemeContext value={undefined}>
      <YearField first="1900" onChange={(year) => chosen.push(year)} />
    </FormThemeContext>,
  );
  const field = screen.getByTestId('year');
  // 1900 isn't among the years, so the button shows the empty label.
  expect(field.textContent).toBe('Not known▾');
  fireEvent.click(field);
  expect(screen.getByTestId('year-options').querySelectorAll('[role=button],button')).toHaveLength(3);
  const typed = screen.getByTestId('year-typed');
  // "20" is too short and "2099" isn't on offer, so both leave the list open. The Devanagari
  // digits fold to 2024, which is chosen and closes it.
  for (const text of ['20', '2099', '२०२४']) fireEvent.change(typed, { target: { value: text } });
  expect([field.textContent, screen.queryByTestId('year-surface')]).toEqual(['2024▾', null]);
  fireEvent.click(field);
  fireEvent.click(screen.getByTestId('year-option-empty'));
  // Two reports in all: the refused texts never reached the caller.
  expect([chosen, field.textContent]).toEqual([['2024', ''], 'Not known▾']);
});

test('a question is scrolled to by its measured place, else by its last reported one', () => {
  const places: unknown[] = [];
  // The inner view only has to exist; the rows below ignore what they are measured against.
  const scrollView = { scrollTo: (place: unknown) => places.push(place), getInnerViewRef: () => ({}) };
  const row = (measureLayout: (...values: never[]) => void) => ({ measureLayout });
  type Measured = (left: number, top: number) => void;
  scrollToNativeQuestion(
    row((_to: never, done: Measured) => done(0, 100)),
    scrollView,
    50,
  );
  // 8 less the margin of 12 would be -4, so the page goes to 0. The first row, at 100, ends at 88.
  scrollToNativeQuestion(
    row((_to: never, done: Measured) => done(0, 8)),
    scrollView,
    50,
  );
  scrollToNativeQuestion(
    row((_to: never, _done: Measured, failed: () => void) => failed()),
    scrollView,
    50,
  );
  scrollToNativeQuestion(
    row(() => {
      throw new Error('gone');
    }),
    scrollView,
    50,
  );
  scrollToNativeQuestion({}, scrollView, 50);
  // This scroll view can't scroll, so the call leaves no trace: six calls, five places. The last
  // three places are the reported 50 less 12, after a failed measurement, a thrown error and a row
  // that can't be measured.
  scrollToNativeQuestion(undefined, {}, 50);
  expect(places).toEqual([88, 0, 38, 38, 38].map((y) => ({ y, animated: true })));
  expect(() => focusNativeNode({})).not.toThrow();
});

/**
 * The encoded file's name carries its source, quality and running number. From that `read` knows
 * which attempt it is looking at, and the stored address shows which file was kept. A test
 * replaces single operations through `changes`.
 */
function phoneFiles(changes: Partial<NativeImageAdapter> = {}) {
  const temporary = new Set<string>();
  let made = 0;
  const adapter: NativeImageAdapter = {
    getSize: () => 1000,
    inspect: async () => ({ mimeType: 'image/png', width: 4000, height: 2000 }),
    encodeJpeg: async (uri, { quality }) => {
      made += 1;
      const file = `${uri}-${quality}-${made}`;
      temporary.add(file);
      return file;
    },
    // The first attempt comes out too large.
    read: async (uri) => jpeg(10, 20, uri.includes('-0.82-') ? 3_000_000 : 32),
    persist: async (file, name) => ({ uri: `stored:${file}:${name}` }),
    remove: (uri) => void temporary.delete(uri),
    ...changes,
  };
  const process = () =>
    processNativeImageAttachment({ uri: 'photo', name: 'a.png' }, adapter, { createId: () => 'id' });
  return { process, temporary };
}

test('a photograph is encoded from its own file until it fits, and stored', async () => {
  const { process, temporary } = phoneFiles();
  // The 3,000,000 bytes at quality 0.82 are too many, so a second file is made at 0.72. Its name
  // starts from "photo" and not from the first attempt, so quality isn't lost twice. Width and
  // height are those of the encoded JPEG, not the inspected 4000 by 2000.
  expect(await process()).toEqual({
    id: 'id',
    uri: 'stored:photo-0.72-2:id.jpg',
    name: 'id.jpg',
    originalName: 'a.png',
    mimeType: 'image/jpeg',
    size: 32,
    width: 10,
    height: 20,
    processed: true,
  });
  // The first attempt is removed before the second is encoded, the second once it has been stored.
  expect(temporary.size).toBe(0);
});

// The first size is one byte above 10 MiB. In the third row `inspect` is taken away, so the type
// has to come from the file's bytes, which are all zero.
test.each<[string, Partial<NativeImageAdapter>]>([
  ['image-input-too-large', { getSize: async () => 10_485_761 }],
  ['image-decode-failed', { encodeJpeg: () => Promise.reject(new Error('broken')) }],
  ['image-type-not-allowed', { inspect: undefined, read: async () => new Uint8Array(100) }],
  ['attachment-storage-failed', { persist: () => Promise.reject(new Error('disk full')) }],
])('%s leaves no file behind', async (code, changes) => {
  const { process, temporary } = phoneFiles(changes);
  // Turns the rejection into a value, so that its code and the files left can be compared
  // together. In the storage case a file had already been encoded, and it must be gone too.
  const failure = await process().catch((error) => error);
  expect(failure).toBeInstanceOf(AttachmentProcessingError);
  expect([failure.code, temporary.size]).toEqual([code, 0]);
});
