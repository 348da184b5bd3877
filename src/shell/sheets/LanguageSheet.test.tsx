/*
 * Checks both shapes of LanguageRow by rendering one row with three languages and then again with
 * four, which crosses LANGUAGE_LIST_FROM. The languages are passed in as props, and the spy that
 * stands for onChoose gathers its calls over the whole test, so the later counts build on the
 * earlier click.
 */
import { render, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import type { UiLanguage } from '../../language/i18n';
import { LanguageRow } from './LanguageSheet';

/**
 * Leaving out reviewed means no machine-translation note, just as 1 does; only a number below 1,
 * like the 0.4 of mr, brings it.
 */
const language = (code: string, reviewed?: number): UiLanguage => ({
  code,
  label: code.toUpperCase(),
  language: `${code}-IN`,
  direction: 'ltr',
  reviewed,
  bundled: false,
});
const languages = [language('en', 1), language('hi'), language('mr', 0.4), language('bn')];

test('few languages stand in the row, more of them in a sheet that closes with the choice', async () => {
  const choose = vi.fn();
  const row = (count: number, value: string) => (
    <SafeAreaProvider>
      <LanguageRow label="Language" languages={languages.slice(0, count)} value={value} onChoose={choose} />
    </SafeAreaProvider>
  );
  const { rerender } = render(row(3, 'en'));
  await userEvent.click(screen.getByRole('radio', { name: 'HI' }));
  expect(choose.mock.calls).toEqual([['hi']]);

  rerender(row(4, 'mr'));
  const open = () => userEvent.click(screen.getByRole('button', { name: 'Language, MR, Machine-translated' }));
  await open();
  await userEvent.click(screen.getByRole('radio', { name: 'MR', checked: true }));
  expect(screen.queryByRole('radiogroup')).toBeNull();
  // Still the one call for hi: choosing MR, which is already selected, closed the sheet without
  // calling onChoose.
  expect(choose).toHaveBeenCalledTimes(1);
  await open();
  await userEvent.click(screen.getByRole('radio', { name: 'BN' }));
  expect(choose).toHaveBeenLastCalledWith('bn');
});
