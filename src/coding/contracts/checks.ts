// What every contract of the coding workspace shares. A contract builds a new record from the properties that it knows,
// or throws at the first bad value, naming its path.
import { type Check, createChecks, type JsonRecord, type JsonValue } from '../../lib/check';

/** A reply of the workspace server, or an argument of a request to it, broke its contract. */
export class WorkspaceContractError extends Error {
  readonly field: string;
  constructor(field: string) {
    super(`invalid_workspace_response:${field}`);
    this.name = 'WorkspaceContractError';
    this.field = field;
  }
}

export const checks = createChecks((path) => new WorkspaceContractError(path));

export const optionalString = checks.optional(checks.string);
export const optionalNullableString = checks.optional(checks.nullableString);
export const optionalBoolean = checks.optional(checks.boolean);
/** Kept only when it is exactly true. */
export const onlyTrue = checks.lenient(checks.oneOf(true));
export const filledString = checks.where(checks.string, (text) => text !== '');
export const nullAsEmpty: Check<string> = (value, path) => checks.nullableString(value, path) ?? '';

export const parseJsonValue = (value: unknown, path = 'json'): JsonValue => checks.json(value, path);

export const parseCodingStats = (reply: unknown): JsonRecord => checks.jsonRecord(reply, 'coding.stats');
