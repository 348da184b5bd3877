// Our own small tables over code ranges. A range is a code or "first-last" and takes in the codes below its ends.

export const within = (code: string, ranges: string): boolean =>
  ranges.split(' ').some((range) => {
    const [first = '', last = first] = range.split('-');
    return code >= first && (code <= last || code.startsWith(last));
  });

const INFECTION = '1A00-1H0Z RA01';
const CANCER = '2A00-2F9Z';
const DIABETES = '5A10-5A14';
const UNDERNUTRITION = '5B50-5B7Z';
const ALCOHOL = '6C40';
const HYPERTENSION = 'BA00-BA04';
const STROKE = '8B00-8B2Z';
const LUNG_INFECTION = 'CA40-CA4Z';
const HIV = '1C60-1C62';
const PREMATURITY = 'KA20-KA21';
const ANY = '1A00-RA26';
export const MATERNAL = 'JA00-JB6Z';
const PERINATAL = 'KA00-KD5Z';
export const FETAL_DEATH = 'KD3B';
export const INJURY = 'NA00-NF2Z';
export const EXTERNAL = 'PA00-PL2Z';
/** Unlikely to kill. */
export const TRIVIAL = 'CA00 CA07 6C41';

type Pairs = [string, string][];

/** A condition on the left can be due to one on the right. */
const DUE_TO: Pairs = [
  ['MA00-MH2Y CB41 BD10-BD1Z 1G40-1G41 GB60 GB6Z BB00 3A00 3A9Z', ANY],
  ['1A00-1B2Z 1C1C 1D00-1D0Z 1F54 1H0Z', `${HIV} ${CANCER} ${DIABETES} ${UNDERNUTRITION} 1F03`],
  ['1C13-1C15 1C82', `${INJURY} ${EXTERNAL}`],
  [CANCER, HIV],
  ['2C12', 'DB93-DB94 1E50-1E5Z'],
  ['2D50-2E2Z', CANCER],
  ['5A20-5A2Y', DIABETES],
  [UNDERNUTRITION, `${INFECTION} ${CANCER} 6C40 8A20 DA00-DE2Z LA00-LD9Z`],
  ['5C70', `${INFECTION} ${DIABETES} ${UNDERNUTRITION} DA00-DE2Z ND90-NE2Z`],
  ['8A60-8A6Z', `${STROKE} 1C80-1D0Z 1F40 2A00 2D50 ${ALCOHOL} JA25 KB04 NA07`],
  [STROKE, `${HYPERTENSION} ${DIABETES} BA40-BC4Z 3A51 JA24-JA25`],
  ['BA01', 'BA00'],
  ['BA40-BA6Z', `BA50-BA5Z ${HYPERTENSION} ${DIABETES} GB61`],
  ['BC42', INFECTION],
  [
    LUNG_INFECTION,
    `${INFECTION} ${CANCER} ${DIABETES} ${UNDERNUTRITION} 8A00-8E7Z CA00-CA2Z ${ALCOHOL} LA00-LD9Z ${INJURY}`,
  ],
  ['DB93-DB94', `${ALCOHOL} 1E50-1E5Z`],
  ['DC50', `DA00-DE2Z 1A07 ${CANCER} JA00-JA01 JB0A JB40 ${INJURY}`],
  ['GB51 GB61', `${DIABETES} ${HYPERTENSION} GB40-GB5Z 2C82 3A51`],
  ['JA25', 'JA20-JA24'],
  ['JA40-JA4Z', 'JA00-JA2Z JB00-JB0Z'],
  ['JB02-JB03 JB0A JB40-JB42', 'JA00-JA0Z JB00-JB0Z'],
  [PERINATAL, `${PERINATAL} LA00-LD9Z`],
  ['LA00-LC7Z', 'LD40-LD7Z'],
  [INJURY, `${INJURY} ${EXTERNAL}`],
];

/** A condition on the left is taken to be due to one on the right wherever that stands on the certificate (SP6). */
const OBVIOUSLY_DUE_TO: Pairs = [
  [`1A00-1A40 1B1Z 1D01 1G40-1G41 ${LUNG_INFECTION} ${UNDERNUTRITION}`, HIV],
  [LUNG_INFECTION, `1C12 1E30-1E32 1F03 RA01 2C25 ${STROKE}`],
  ['1G40-1G41', `1A07 1C1C 1D01 ${LUNG_INFECTION} DB10 DC50 GB51 JB40`],
  ['2D50-2E2Z', '2A00-2D4Z'],
  ['5A20-5A2Y', DIABETES],
  ['5C70', '1A00-1A40'],
  ['BD10-BD1Z', 'BA01 BA40-BA6Z BC20 BC42'],
  ['DC50', '1A07 DA63 DB10 DD51'],
];

/** A condition on the left, with mention of one on the right, gives the one on the right (M1). */
const YIELDS_TO: Pairs = [
  ['1B11-1B1Z', '1B10'],
  ['1B10-1B1Z', '1C60'],
  [ALCOHOL, 'DB94'],
  ['BA00', `BA01 BA40-BA6Z ${STROKE} GB61`],
  ['BA50-BA5Z', 'BA41'],
  ['JA24', 'JA25'],
  ['JB02', 'JA43'],
  ['JB03', 'JB04-JB06'],
  [PREMATURITY, 'KA00-KA0Z KA40-KD3A'],
  [FETAL_DEATH, 'KA00-KD3A LA00-LD9Z'],
];

const relates = (pairs: Pairs) => (left: string, right: string) =>
  left !== right && pairs.some(([lefts, rights]) => within(left, lefts) && within(right, rights));

export const isObviouslyDueTo = relates(OBVIOUSLY_DUE_TO);
export const yieldsTo = relates(YIELDS_TO);
const isPossiblyDueTo = relates(DUE_TO);
export const canBeDueTo = (effect: string, cause: string): boolean =>
  isPossiblyDueTo(effect, cause) || isObviouslyDueTo(effect, cause);

/** The code that takes a condition's place in pregnancy or in a newborn. */
export const COUNTERPARTS: Record<'maternal' | 'perinatal', Pairs> = {
  maternal: [
    ['1G40-1G41', 'JB40'],
    ['3A00-3A9Z', 'JB64.0'],
    ['BA00-BE2Z CA20-CA2Z', 'JB64'],
  ],
  perinatal: [
    ['1G40-1G41', 'KA60'],
    ['CA40', 'KB24'],
    ['CB41', 'KB23'],
  ],
};

export const ONLY_FEMALE = `${MATERNAL} 1C14 2C70-2C7Z`;
export const ONLY_MALE = '2C80-2C8Z';

/** Ranges that are unlikely outside these ages, in days. */
export const USUAL_AGES: [string, number, number][] = [
  [`${PERINATAL} MH11`, 0, 365],
  ['1C15', 0, 28],
  [`${MATERNAL} 1C14 2C82 8A20 MG2A PB80-PD3Z`, 12 * 365.25, Number.POSITIVE_INFINITY],
];
