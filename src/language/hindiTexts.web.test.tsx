import { loadUiTexts, setUiLocale, subscribeUiLanguages, t, uiTextKnown } from './i18n';

afterEach(() => {
  setUiLocale('en');
});

test('a browser shows English until the Hindi texts are there, and then says so', async () => {
  const fetched = new Promise<void>((resolve) => {
    const stop = subscribeUiLanguages(() => {
      stop();
      resolve();
    });
  });
  expect([setUiLocale('hi'), t('retry')]).toEqual(['hi', 'Try again']);
  await fetched;
  expect([t('retry'), uiTextKnown('फिर कोशिश करें')]).toEqual(['फिर कोशिश करें', true]);
  await loadUiTexts('hi-IN');
});
