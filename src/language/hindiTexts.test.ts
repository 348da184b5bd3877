import { hindiTexts } from './hindiTexts.web';

test('a browser has no Hindi texts until they are fetched, and then says so', async () => {
  const fetched = Promise.withResolvers<void>();
  expect(hindiTexts(fetched.resolve)).toEqual({});
  await fetched.promise;
  expect(hindiTexts().retry).toBe('फिर कोशिश करें');
});
