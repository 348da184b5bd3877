/*
 * Drives the refresh ordering by hand and checks where direct interviews may start. openPage hands
 * the refresher loads that stay open until finish settles the newest one, so a test decides what
 * arrives while a refresh is in flight. The first two tests then compare the number of loads begun
 * with the generations acknowledged.
 */
import type { IntakeContext } from '../../model/access';
import { createCollectionRefresh } from './collectionRefresh';
import { directInterviewTargets } from './directInterviewTargets';

/** Opened at notification generation 4, with its first refresh in flight. */
function openPage() {
  let generation = 4;
  const loads: ((succeeded: boolean) => void)[] = [];
  const acknowledged: number[] = [];
  const page = createCollectionRefresh({
    load: () => new Promise((resolve) => loads.push(resolve)),
    generation: () => generation,
    acknowledge: (revision) => acknowledged.push(revision),
    isCurrent: () => true,
  });
  void page.refresh();
  return {
    loads,
    acknowledged,
    notify(next: number) {
      generation = Math.max(generation, next);
      void page.notified(next);
    },
    async finish(succeeded = true) {
      loads.at(-1)?.(succeeded);
      // Settling the load just queues what follows it; setImmediate runs after that, so the next
      // refresh has begun by the time finish returns.
      await new Promise(setImmediate);
    },
  };
}

test.each([[[4, 5, 6, 7]], [[7]]])('notifications %j during a refresh cost exactly one more', async (generations) => {
  const { loads, acknowledged, notify, finish } = openPage();
  for (const generation of generations) notify(generation);
  await finish();
  await finish();
  // The first load began at 4 and so acknowledges 4; the second began at 7. A late 6 is already
  // covered and loads nothing.
  notify(6);
  expect([loads.length, acknowledged]).toEqual([2, [4, 7]]);
});

test('a failed refresh covers nothing and waits for the next notification', async () => {
  const { loads, acknowledged, notify, finish } = openPage();
  notify(5);
  await finish(false);
  // The failed load used up notification 5, so nothing starts until 6 comes.
  expect([loads.length, acknowledged]).toEqual([1, []]);
  notify(6);
  await finish();
  expect(acknowledged).toEqual([6]);
});

test('a direct interview starts at a unit where there are several, else at the site', () => {
  const site = (site_id: string, web_intake_mode: IntakeContext['web_intake_mode'], ...units: string[]) => ({
    project_id: 'P',
    project_name: '',
    site_id,
    site_name: `Site ${site_id}`,
    web_intake_mode,
    org_units: units.map((id) => ({
      org_unit_id: id,
      unit_code: id,
      unit_name: id,
      path: id,
      selectable: id !== 'top',
    })),
  });
  const targets = directInterviewTargets([
    site('1', 'death_register'),
    site('2', 'direct', 'top'),
    site('3', 'both', 'top', 'a'),
    site('4', 'both', 'a', 'b'),
  ]);
  // Site 1 drops out; at site 2 the lone unit is not selectable, so the site itself is the target.
  expect(targets.map(({ key, orgUnitId, label }) => [key, orgUnitId, label])).toEqual([
    ['P:2', undefined, 'Site 2'],
    ['P:3', 'a', 'a'],
    ['P:4:a', 'a', 'a'],
    ['P:4:b', 'b', 'b'],
  ]);
});
