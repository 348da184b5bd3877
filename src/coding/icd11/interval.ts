/** A certificate's intervals and estimated age: ISO 8601 durations of one number and one unit. */

export const INTERVAL_UNITS = [
  { value: 'Y', label: 'Years' },
  { value: 'M', label: 'Months' },
  { value: 'W', label: 'Weeks' },
  { value: 'D', label: 'Days' },
  { value: 'H', label: 'Hours' },
  { value: 'MI', label: 'Minutes' },
  { value: 'S', label: 'Seconds' },
] as const;

export const UNKNOWN_UNIT = 'UNKNOWN';
const UNKNOWN_INTERVAL = 'PT';

// Months and minutes are both written M: before and after the T.
const FORMS: Record<string, [prefix: string, letter: string]> = {
  Y: ['P', 'Y'],
  M: ['P', 'M'],
  W: ['P', 'W'],
  D: ['P', 'D'],
  H: ['PT', 'H'],
  MI: ['PT', 'M'],
  S: ['PT', 'S'],
};

export interface ParsedInterval {
  /** Whether one number and one unit can show it. */
  representable: boolean;
  value: string;
  unit: string;
}

export function parseInterval(text: unknown): ParsedInterval {
  if (text === undefined || text === null || text === '') return { representable: true, value: '', unit: '' };
  if (text === UNKNOWN_INTERVAL) return { representable: true, value: '', unit: UNKNOWN_UNIT };
  const [, prefix, value = '', letter] = (typeof text === 'string' && /^(PT?)(\d+(?:\.\d+)?)([A-Z])$/.exec(text)) || [];
  const unit = Object.entries(FORMS).find(([, form]) => form[0] === prefix && form[1] === letter)?.[0];
  return unit ? { representable: true, value, unit } : { representable: false, value: '', unit: '' };
}

/** An empty number clears the interval whatever the unit: the unit menu has no way back to "none". */
export function serializeInterval(numberText: string, unit: string): { value: string; error: string } {
  // Many keypads have a comma for the decimal sign.
  const number = numberText.trim().replace(',', '.');
  if (number === '') return { value: unit === UNKNOWN_UNIT ? UNKNOWN_INTERVAL : '', error: '' };
  if (!/^\d+(?:\.\d+)?$/.test(number)) return { value: '', error: 'Enter a number, such as 3 or 1.5.' };
  const form = FORMS[unit];
  return form ? { value: `${form[0]}${number}${form[1]}`, error: '' } : { value: '', error: 'Choose a time unit.' };
}
