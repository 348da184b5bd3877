/** A search starts by itself from this many characters, once the coder has paused this long. */
export const AUTO_SEARCH_MIN_CHARS = 3;
export const AUTO_SEARCH_DELAY_MS = 500;

export const MIN_QUERY_LENGTH = 2;
export const MAX_QUERY_LENGTH = 80;
export const MAX_TERMS = 20;

export const SEARCH_PROMPT = 'Search a condition or ICD-11 code';
