import type { VaDefinition } from '../../coding/contracts/vaDefinitions';
import type { CaseApi } from '../../coding/workspaceApi';
import { useLoad } from '../../lib/useLoad';

export type VaDefinitionSource = Pick<CaseApi, 'getVaDefinitionForIcd'>;

const lookups = new WeakMap<VaDefinitionSource, Map<string, Promise<VaDefinition | null>>>();

/** "Not mapped" is an answer and is cached; a failure is not. */
function lookUp(api: VaDefinitionSource, code: string): Promise<VaDefinition | null> {
  const cache = lookups.get(api) ?? new Map<string, Promise<VaDefinition | null>>();
  lookups.set(api, cache);
  const lookup =
    cache.get(code) ??
    api.getVaDefinitionForIcd(code).catch((error) => {
      cache.delete(code);
      throw error;
    });
  cache.set(code, lookup);
  return lookup;
}

/** The VA cause of an ICD-11 code: null when it has none, undefined while that is not known. */
export const useVaDefinition = (api: VaDefinitionSource, code: string): VaDefinition | null | undefined =>
  useLoad([api, code], () => lookUp(api, code)).data;
