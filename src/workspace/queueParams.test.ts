import { parseQueueParams, queueUrlStep } from './queueParams';

test.each([
  [
    { project: 'all', tab: 'history', offset: '0050' },
    { allProjects: true, showHistory: true, offset: 50 },
  ],
  [
    { project: ['RIVER', 'HILLS'], offset: '1000000' },
    { projectId: 'RIVER', offset: 1_000_000 },
  ],
  [{ project: 'a.b', tab: 'History', offset: '75' }, {}],
  [{ project: 'x'.repeat(33), offset: '1000050' }, {}],
])('the address %j', (params, view) => {
  expect(parseQueueParams(params)).toEqual({ allProjects: false, showHistory: false, offset: 0, ...view });
});

test("only a change of project adds to the browser's history", () => {
  const view = { projectId: 'b', showHistory: false, offset: 0 };
  expect(queueUrlStep('?mode=coding&project=a&offset=50', view)).toEqual({
    push: true,
    params: { mode: 'coding', project: 'b' },
  });
  expect(['?mode=coding', '?project=b&tab=history'].map((query) => queueUrlStep(query, view).push)).toEqual([
    false,
    false,
  ]);
});
