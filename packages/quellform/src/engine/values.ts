/** What counts as no answer, as blank text and as a record, for the whole package. */

export const isEmpty = (value: unknown) =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0);

export const isBlank = (value: unknown) => typeof value !== 'string' || value.trim() === '';

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
