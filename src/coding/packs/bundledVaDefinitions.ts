import { sha256Hex } from '../../platform/crypto';
import {
  createVaDefinitionIndex,
  findBundledVaDefinition,
  type PackVaDefinition,
  type VaDefinitionIndex,
} from './vaDefinitions';

let building: Promise<VaDefinitionIndex> | undefined;

/** From the built-in pack, which is read and checked at the first lookup. An invalid pack stays refused. */
export async function getBundledVaDefinition(
  expression: string,
  stem?: string | null,
): Promise<PackVaDefinition | null> {
  // Outside the kept promise: a browser that failed to fetch the pack may try again.
  const { default: pack } = await import('./vaDefinitions.generated.json');
  building ??= createVaDefinitionIndex(pack, sha256Hex);
  const found = findBundledVaDefinition(await building, expression, stem);
  if (found === undefined) throw new Error('va_definition_unavailable');
  return found;
}
