// What may be done with a registered death in each of its states, and the links that its screen opens.

type State = string | null | undefined;

/** States in which there is still something to do for an interviewer. */
export const ACTIVE_CASE_STATES = [
  'registered',
  'scheduled',
  'in_progress',
  'paused',
  'not_reachable',
  'refused',
] as const;

export const isActiveCaseState = (state: string | null | undefined): boolean =>
  ACTIVE_CASE_STATES.some((active) => active === state);

/** The interview has begun or was refused: nobody calls or visits the family to arrange it. */
const WITHOUT_FOLLOW_UP: readonly State[] = ['in_progress', 'refused'];

/** May an interview start or continue? */
export const canStartDeathInterview = (state: State): boolean => isActiveCaseState(state);

/** May contact attempts and visits be recorded? */
export const canFollowUpDeath = (state: State): boolean =>
  isActiveCaseState(state) && !WITHOUT_FOLLOW_UP.includes(state);

/** The registration can't be corrected any more, or not yet. */
export const LOCKED_STATES: readonly unknown[] = ['draft_identity', 'completed', 'submitted'];

export function deathPhoneUrl(phone: string | null | undefined): string | undefined {
  const number = phone?.replace(/[\s()-]/g, '') ?? '';
  return /^\+?[0-9]{10,15}$/.test(number) ? `tel:${number}` : undefined;
}

export interface DeathFix {
  latitude: number;
  longitude: number;
  /** Metres, null when unknown. */
  accuracy_m: number | null;
}

const isWithin = (value: unknown, limit: number): value is number =>
  typeof value === 'number' && Number.isFinite(value) && Math.abs(value) <= limit;

export function deathFix(
  location: { latitude?: unknown; longitude?: unknown; accuracy_m?: unknown } | null | undefined,
): DeathFix | null {
  const { latitude, longitude, accuracy_m: accuracy } = location ?? {};
  if (!isWithin(latitude, 90) || !isWithin(longitude, 180)) return null;
  const known = typeof accuracy === 'number' && Number.isFinite(accuracy) && accuracy >= 0;
  return { latitude, longitude, accuracy_m: known ? accuracy : null };
}

const coordinates = ({ latitude, longitude }: DeathFix) => `${latitude},${longitude}`;

/** To be tried in this order: turn-by-turn navigation, then any map. */
export const deathDirectionsUrls = (fix: DeathFix): string[] => [
  `google.navigation:q=${coordinates(fix)}`,
  `geo:${coordinates(fix)}?q=${coordinates(fix)}`,
];

export const deathShareUrl = (fix: DeathFix): string =>
  `https://www.google.com/maps/dir/?api=1&destination=${coordinates(fix)}`;
