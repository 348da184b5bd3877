/*
 * Tests the way from a day's text to a Date and back, the bus that carries one request at a time,
 * and the dialog at the end of it. The pending request lives in the module and outlasts a test.
 * Each test therefore settles what it has asked.
 */
import { act, render, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import {
  dateFromIso,
  finishIosDate,
  IosDatePickerHost,
  isoFromDate,
  requestIosDate,
  subscribeIosDate,
} from './iosDate';

test('days keep their local date, and whatever is no day means now', () => {
  expect(isoFromDate(new Date(2024, 2, 5, 23, 59))).toBe('2024-03-05');
  // February 2024 has 29 days, so the 30th rolls over to 1 March.
  expect(isoFromDate(dateFromIso('2024-02-30'))).toBe('2024-03-01');
  for (const text of [null, '', '2024-02-03T00:00', '12024-02-03']) {
    expect(Math.abs(dateFromIso(text).getTime() - Date.now())).toBeLessThan(1000);
  }
});

test('a second question cancels the first', async () => {
  const heard: (number | undefined)[] = [];
  const first = requestIosDate('2024-03-05');
  const stop = subscribeIosDate((request) => heard.push(request?.id));
  const second = requestIosDate('2024-03-06');
  expect(await first).toBeNull();
  const [a = 0, b = 0] = heard;
  // The cancelled request's id no longer matches, so nobody is told and the second stays pending.
  finishIosDate(a, new Date());
  expect(heard).toEqual([a, a + 1]);
  finishIosDate(b, new Date(2020, 0, 31));
  expect(await second).toBe('2020-01-31');
  expect(heard.at(-1)).toBeUndefined();
  stop();
});

test('the dialog never answers with a day that the month does not have', async () => {
  render(
    <SafeAreaProvider>
      <IosDatePickerHost />
    </SafeAreaProvider>,
  );
  let answer: Promise<string | null> = Promise.resolve(null);
  // The request sets state in the mounted host, hence `act`.
  act(() => {
    answer = requestIosDate('2024-03-31');
  });
  await userEvent.click(screen.getByRole('button', { name: 'Month' }));
  await userEvent.click(screen.getByRole('menuitem', { name: 'February' }));
  await userEvent.click(screen.getByRole('button', { name: 'Done' }));
  expect(await answer).toBe('2024-02-29');
  expect(screen.queryByRole('dialog')).toBeNull();
});
