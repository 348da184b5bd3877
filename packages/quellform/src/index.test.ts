/*
 * Checks that both loaders yield the very questionnaire the package exports, and that asking for
 * Hindi still gives English.
 */
import { loadWhoVa2022Instrument, loadWhoVa2022Language, whoVa2022Instrument } from '.';

test('the built-in questionnaire is loaded once and offered in English', async () => {
  expect(await loadWhoVa2022Instrument()).toBe(whoVa2022Instrument);
  expect(await loadWhoVa2022Language('hi')).toEqual({
    locale: 'en',
    instrument: whoVa2022Instrument,
    uiTranslations: {},
  });
});
