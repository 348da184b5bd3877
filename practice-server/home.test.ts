import { PRACTICE } from './accounts';
import { createPracticeServer } from './server';
import { signIn } from './testPhone';

test('the home page counts the cases that the queues offer', async () => {
  const server = createPracticeServer();
  const [coder, reviewer] = [await signIn(server, PRACTICE.coder), await signIn(server, PRACTICE.reviewer)];
  const { pick_ready, random_ready } = (await coder.get('/coding/stats')).body;
  const { available } = (await reviewer.get('/reviewing/stats')).body;
  expect((await coder.get('/me/home')).body.blocks.coder.ready).toBe(pick_ready + random_ready);
  expect((await reviewer.get('/me/home')).body.blocks.reviewer.available).toBe(available);
});
