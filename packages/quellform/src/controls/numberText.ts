/** Numbers as they are typed and shown. */

/** The digits of nine Indian scripts; each block ends its digits at the same place. */
const INDIAN_DIGITS =
  /[\u0966-\u096f\u09e6-\u09ef\u0a66-\u0a6f\u0ae6-\u0aef\u0b66-\u0b6f\u0be6-\u0bef\u0c66-\u0c6f\u0ce6-\u0cef\u0d66-\u0d6f]/g;

export const foldDigits = (text: string): string =>
  text.replace(INDIAN_DIGITS, (digit) => String((digit.charCodeAt(0) & 15) - 6));

/** What is left of a grouped number once its separators are gone. */
export const withoutGrouping = (text: string): string => text.replace(/[^0-9.eE+-]/g, '');

export const formatGrouped = (value: string | number, locale: string): string => {
  if (!Number.isFinite(Number(value))) return String(value);
  try {
    return new Intl.NumberFormat(locale, { useGrouping: true, maximumFractionDigits: 20 }).format(Number(value));
  } catch {
    return String(value);
  }
};

export const decimalSign = (locale: string): string => (formatGrouped(0.5, locale).includes(',') ? ',' : '.');

const MOST_DECIMALS = 20;

/** How many decimals a step has: 2 for 0.25. */
export const decimalsOf = (step: number): number => {
  const [digits = '', exponent = '0'] = String(step).split('e');
  return Math.min(MOST_DECIMALS, Math.max(0, (digits.split('.')[1]?.length ?? 0) - Number(exponent)));
};

export const roundTo = (value: number, decimals: number): number => Number(value.toFixed(decimals));
