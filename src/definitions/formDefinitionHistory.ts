// Fetches an older definition again, for an interview that was begun on it.
import { isExtensionList } from '../model/draft';
import { assertIdentity, type DefinitionIdentity, FormDefinitionError, sameIdentity } from './definitionIdentity';
import {
  type DefinitionDownload,
  type DefinitionRequest,
  definitionPath,
  readDownload,
  requestDefinition,
  type VerifiedDefinition,
  verifyAgain,
} from './formDefinitions';

type FormDefinitionHistoryCode = 'invalid_extensions' | 'invalid_definition' | 'definition_slice_mismatch';

export class FormDefinitionHistoryError extends Error {
  readonly code: FormDefinitionHistoryCode;
  constructor(code: FormDefinitionHistoryCode) {
    super(code);
    this.name = 'FormDefinitionHistoryError';
    this.code = code;
  }
}

function checkedExtensions(names: unknown): readonly string[] {
  if (!isExtensionList(names)) throw new FormDefinitionHistoryError('invalid_extensions');
  return Object.freeze([...names].sort());
}

export const sameNames = (one: readonly string[], other: readonly string[]): boolean =>
  one.length === other.length && one.every((name, index) => name === other[index]);

/** The instrument extensions that a served definition says it carries, sorted. */
export const readDefinitionExtensions = ({ definition }: Pick<VerifiedDefinition, 'definition'>): readonly string[] =>
  checkedExtensions(definition.extensions);

export async function downloadHistoricalDefinition({
  identity,
  extensions,
  cached,
  request,
}: {
  identity: DefinitionIdentity;
  extensions: readonly string[];
  cached?: VerifiedDefinition | undefined;
  request: DefinitionRequest;
}): Promise<DefinitionDownload> {
  assertIdentity(identity);
  const wanted = checkedExtensions(extensions);
  let copy: VerifiedDefinition | undefined;
  if (cached && sameIdentity(cached.identity, identity)) {
    copy = await verifyAgain(cached).then(
      (verified) => (sameNames(readDefinitionExtensions(verified), wanted) ? verified : undefined),
      () => undefined,
    );
  }
  const version = encodeURIComponent(identity.composedVersion);
  const path = `${definitionPath(identity)}&version=${version}&extensions=${encodeURIComponent(wanted.join(','))}`;
  const { reply, unchanged } = await requestDefinition(request, path, copy);
  if (unchanged && copy) {
    const { definitionSha256, etag } = reply.headers;
    if (definitionSha256 !== identity.sha256) throw new FormDefinitionError('definition_hash_mismatch');
    if (etag && etag !== copy.etag) throw new FormDefinitionHistoryError('invalid_definition');
    return { kind: 'not-modified', value: copy };
  }
  if (reply.status !== 200 || reply.body === null) throw new FormDefinitionHistoryError('invalid_definition');
  const value = await readDownload(reply, identity);
  if (!sameNames(readDefinitionExtensions(value), wanted)) {
    throw new FormDefinitionHistoryError('definition_slice_mismatch');
  }
  return { kind: 'downloaded', value };
}
