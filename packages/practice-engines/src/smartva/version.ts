/** Raise it with every change of symptoms or weights: the app recomputes results of another version. */
export const PRACTICE_SMARTVA_VERSION = 'practice-1';
