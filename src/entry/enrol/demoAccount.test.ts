import { loadActiveSlot } from '../../accounts/accounts';
import { answerRequestsWith } from '../../platform/http.node';
import { connectTestPhone } from '../../testing/testPhone';
import { enrolAndSignInDemo, signUpDemoAccount } from './demoAccount';
import type { DemoProgress } from './demoRules';

let phone: ReturnType<typeof connectTestPhone>;
beforeEach(() => {
  phone = connectTestPhone();
});
afterEach(() => phone.disconnect());

test('a new demo account, and a second attempt after the sign-in failed', async () => {
  const stages: string[] = [];
  const onProgress = ({ stage }: DemoProgress) => stages.at(-1) !== stage && stages.push(stage);
  await signUpDemoAccount(' Field.Tester ', 'field-practice', { onProgress });

  phone.server.misbehave({ path: '/api/v1/auth/sessions', status: 503 });
  await expect(enrolAndSignInDemo('field.tester', 'field-practice', onProgress)).rejects.toMatchObject({ status: 503 });
  // Until somebody has signed in there, the phone isn't in the demo.
  expect(await loadActiveSlot()).toBe('active');
  const account = await enrolAndSignInDemo('Field.Tester', 'field-practice', onProgress);
  expect(account.name).toBe('field.tester');
  expect(stages).toEqual(['challenge', 'solving', 'signup', 'enrol', 'signin']);
  expect(phone.asked('/demo-enroll')).toBe(1);
});

test('a reply that is no challenge is refused before anything is calculated', async () => {
  answerRequestsWith(async () => Response.json({ salt: 'abc', difficulty: 1.5, expires: 1, signature: 'x' }));
  await expect(signUpDemoAccount('tester', 'field-practice')).rejects.toMatchObject({ code: 'malformed_response' });
});
