/*
 * Checks the project selection rule by itself, then the searchable Select through its
 * accessibility labels, as a user would reach it.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { toggleProject } from './projectSelection';
import { Select } from './Select';

/**
 * The open list reads the safe area insets, and that hook throws without a provider above it.
 */
const wrapper = ({ children }: { children: ReactNode }) => (
  <SafeAreaInsetsContext value={{ top: 0, left: 0, right: 0, bottom: 0 }}>{children}</SafeAreaInsetsContext>
);

// The results follow the order of the full id list, and choosing the last missing project gives
// the empty list, which stands for all.
test.each([
  [[], 'b', ['b']],
  [['c'], 'a', ['a', 'c']],
  [['a', 'b'], 'c', []],
  [['b'], 'b', []],
])('the selection %j after a tap on %s', (selected, id, next) => {
  expect(toggleProject(selected, id, ['a', 'b', 'c'])).toEqual(next);
});

test('a search runs from the label into the detail, and is forgotten when the list opens again', () => {
  const options = ['North', 'South'].map((detail) => ({ value: detail, label: 'Cedar', detail }));
  const chosen: string[] = [];
  const select = { label: 'Unit', placeholder: 'Any', searchLabel: 'Search', value: '', options };
  render(<Select {...select} searchable onChange={(value) => chosen.push(value)} />, { wrapper });
  fireEvent.click(screen.getByLabelText('Unit'));
  // Trimmed to "dar so", this matches "cedar south" across the space but not "cedar north".
  fireEvent.change(screen.getByLabelText('Search'), { target: { value: ' dar so' } });
  expect(screen.queryByLabelText('Cedar, North')).toBeNull();
  fireEvent.click(screen.getByLabelText('Cedar, South'));
  fireEvent.click(screen.getByLabelText('Unit'));
  // The value stays empty, so the field shows "Any" and both hits are option rows; a search still
  // in force would leave one.
  expect([chosen, screen.getAllByText('Cedar').length]).toEqual([['South'], 2]);
});
