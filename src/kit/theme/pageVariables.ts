/**
 * Does nothing, so that callers need no platform check of their own.
 */
export function setPageVariables(_variables: Readonly<Record<string, string>>): void {}
