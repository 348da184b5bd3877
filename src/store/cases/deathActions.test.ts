import * as death from './deathActions';

test.each([
  ['registered', true, true],
  ['in_progress', true, false],
  ['refused', true, false],
  ['submitted', false, false],
  ['constructor', false, false],
  [undefined, false, false],
])('a %s death: interview %s, follow-up %s', (state, interview, followUp) => {
  expect([death.canStartDeathInterview(state), death.canFollowUpDeath(state)]).toEqual([interview, followUp]);
});

test.each([
  ['12345-6789', undefined],
  ['(0802) 345-6789', 'tel:08023456789'],
  ['+91 98765 43210', 'tel:+919876543210'],
  ['98+7654321000', undefined],
  ['1'.repeat(16), undefined],
  ['98765abcde', undefined],
  ['', undefined],
])('the phone number "%s"', (phone, url) => {
  expect(death.deathPhoneUrl(phone)).toBe(url);
});

test('a position is taken only when it lies on the earth, and opens in maps', () => {
  expect(death.deathFix({ latitude: 90.5, longitude: 0 })).toBeNull();
  expect(death.deathFix({ latitude: '12', longitude: 0 })).toBeNull();
  const fix = death.deathFix({ latitude: 12.5, longitude: -3, accuracy_m: -1 });
  expect(fix).toEqual({ latitude: 12.5, longitude: -3, accuracy_m: null });
  expect(fix && death.deathDirectionsUrls(fix)).toEqual(['google.navigation:q=12.5,-3', 'geo:12.5,-3?q=12.5,-3']);
});
