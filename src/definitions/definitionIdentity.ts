// What names one served questionnaire definition, and what is wrong with one that cannot be used.
import { isDefinitionHash } from '../model/draft';

export const INSTRUMENT_CODE = 'WHO_2022_VA';

export interface DefinitionIdentity {
  /** The account that fetched it. */
  readonly accountId: string;
  readonly projectId: string;
  readonly instrumentCode: string;
  readonly composedVersion: string;
  /** SHA-256 of the definition's text as it was served. */
  readonly sha256: string;
}

type FormDefinitionCode =
  | 'invalid_identity'
  | 'invalid_definition'
  | 'definition_hash_mismatch'
  | 'definition_version_mismatch'
  | 'incompatible_engine'
  | 'invalid_narration_languages';

export class FormDefinitionError extends Error {
  readonly code: FormDefinitionCode;
  constructor(code: FormDefinitionCode) {
    super(code);
    this.name = 'FormDefinitionError';
    this.code = code;
  }
}

const DAMAGED: readonly FormDefinitionCode[] = [
  'definition_hash_mismatch',
  'definition_version_mismatch',
  'invalid_definition',
];

/** Whether a stored definition is no longer what it was, as opposed to one that this engine is too old for. */
export const isDamaged = (error: unknown): boolean =>
  error instanceof FormDefinitionError && DAMAGED.includes(error.code);

export const filled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

export function assertIdentity(identity: DefinitionIdentity): void {
  const { accountId, projectId, instrumentCode, composedVersion, sha256 } = identity;
  if (
    ![accountId, projectId, composedVersion].every(filled) ||
    instrumentCode !== INSTRUMENT_CODE ||
    !isDefinitionHash(sha256)
  ) {
    throw new FormDefinitionError('invalid_identity');
  }
}

export const identityKey = ({ accountId, projectId, instrumentCode, composedVersion, sha256 }: DefinitionIdentity) =>
  JSON.stringify([accountId, projectId, instrumentCode, composedVersion, sha256]);

export const sameIdentity = (one: DefinitionIdentity, other: DefinitionIdentity): boolean =>
  identityKey(one) === identityKey(other);
