import type { CaseApi } from '../coding/workspaceApi';

export const GUARDED_METHODS = [
  'searchIcd',
  'searchDorisTerms',
  'getDorisCodeInfo',
  'getVaDefinitionForIcd',
  'checkDorisSelection',
  'processDoris',
  'saveInitial',
  'saveFinal',
  'saveNotCodeable',
] as const satisfies readonly (keyof CaseApi)[];

/** A copy of the API in which each operation of the cause-of-death editors is called only once the guard has passed. */
export function withGuard<Api extends CaseApi>(api: Api, guard: () => void | Promise<void>): Api {
  const guarded = GUARDED_METHODS.map((name) => [
    name,
    async (...values: unknown[]) => {
      await guard();
      return Reflect.apply(api[name], api, values);
    },
  ]);
  return { ...api, ...Object.fromEntries(guarded) };
}
