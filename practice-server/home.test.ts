/*
 * Checks that the counts on the home page agree with those of the pages behind them. Each test
 * asks both routes of one server as the same user, so the expected numbers come from the replies
 * and not from the test.
 */
import { PRACTICE } from './accounts';
import { createPracticeServer } from './server';
import { signIn } from './testPhone';

test('the home page counts the cases that the queues offer', async () => {
  const server = createPracticeServer();
  const [coder, reviewer] = [await signIn(server, PRACTICE.coder), await signIn(server, PRACTICE.reviewer)];
  // The coder's queue reports two numbers, and the home page shows their sum.
  const { pick_ready, random_ready } = (await coder.get('/coding/stats')).body;
  const { available } = (await reviewer.get('/reviewing/stats')).body;
  expect((await coder.get('/me/home')).body.blocks.coder.ready).toBe(pick_ready + random_ready);
  expect((await reviewer.get('/me/home')).body.blocks.reviewer.available).toBe(available);
});

test("the home page counts a data manager's cases as the data page does", async () => {
  const manager = await signIn(createPracticeServer(), PRACTICE.dataManager);
  const { workflow_counts: listed } = (await manager.get('/data-management/kpi')).body;
  // toEqual compares the whole block, so an additional count on the home page fails here too. The
  // two kinds of not codeable are added together.
  expect((await manager.get('/me/home')).body.blocks.data_manager).toEqual({
    screening_pending: listed.screening_pending ?? 0,
    ready_for_coding: listed.ready_for_coding,
    not_codeable: listed.not_codeable_by_coder + listed.not_codeable_by_data_manager,
  });
});
