export type JsonObject = Record<string, unknown>;

/** A JSON object, as opposed to a list, a plain value or null. */
export const isRecord = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
