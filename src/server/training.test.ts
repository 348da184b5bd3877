import type { AccessSummary } from '../model/access';
import {
  hasLegacyTrainingParam,
  hasTypedTrainingSession,
  scopeFor,
  takeTrainingRedirect,
  trainingRequester,
  trainingScopedPath,
  withTrainingCollection,
} from './training';

const access = (training: object, projects: object[] = []) => ({ projects, training }) as unknown as AccessSummary;

test('paths are marked once', () => {
  expect(trainingScopedPath('/x', true)).toBe('/x?training=1');
  expect(trainingScopedPath('/x?a=1', true)).toBe('/x?a=1&training=1');
  expect(trainingScopedPath('/x?training=0', true)).toBe('/x?training=0');
  expect(trainingScopedPath('/x', false)).toBe('/x');
  expect(trainingRequester((path: string, method: string) => `${method} ${path}`)('/x?a=1', 'GET')).toBe(
    'GET /x?a=1&training=1',
  );
  expect([scopeFor('', ''), scopeFor('T', 'T'), scopeFor(null, 'T')]).toEqual([false, true, false]);
  expect([hasLegacyTrainingParam(['1', '0']), hasLegacyTrainingParam('true')]).toEqual([true, false]);
});

test('interviews can be collected in the training project once training has session types', () => {
  const project = { project_id: 'T' };
  const untyped = access({ project });
  expect(withTrainingCollection(untyped)).toBe(untyped);
  expect(withTrainingCollection(access({ project, session_types: [] })).projects).toEqual([project]);
  expect(withTrainingCollection(access({ project, session_types: [] }, [project])).projects).toEqual([project]);
  expect([
    hasTypedTrainingSession(access({ session_types: [''] })),
    hasTypedTrainingSession(access({ session_types: ['a'] })),
  ]).toEqual([false, true]);
});

test('the way to a waiting training is shown once', () => {
  expect(takeTrainingRedirect(access({ pending: false, areas: ['coding'] }))).toBe(false);
  const waiting = access({ pending: true, areas: ['coding'] });
  expect([takeTrainingRedirect(waiting), takeTrainingRedirect(waiting)]).toEqual([true, false]);
});
