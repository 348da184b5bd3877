// What the display pack says beyond the questionnaire's own texts.

/** Fields without a question number. Two fields with one label share a row. */
export const PLAIN_LABELS: Record<string, string> = {
  Site: 'Site',
  isNeonatal: 'Newborn',
  isChild: 'Child',
  isAdult: 'Adult',
  ageInDays: 'Age (in days)',
  ageInDays2: 'Age (in days)',
  ageInYears: 'Age (in years)',
  ageInYears2: 'Age (in years)',
  ageInMonths: 'Months beyond the full years',
  age_group: 'Age group',
  age_neonate_days: 'Days lived',
  age_neonate_hours: 'Hours lived',
  survey_state: 'Survey state',
  survey_district: 'Survey district',
  narr_language: 'Narration language',
  imagenarr: 'Photograph of the written narrative',
  comment: 'Comment for the coder',
};

/** For questions whose text only makes sense while it is being asked. */
export const SHORT_TEXTS: Record<string, string> = {
  Id10019: 'Sex',
  Id10058: 'Place of death',
  Id10310: 'Not pregnant in the 12 months before the death',
  Id10413_a: 'Unit of the time smoked',
  Id10413_d: 'Time smoked',
  Id10414_a: 'Unit of the time tobacco was chewed or sniffed',
  Id10414_d: 'Time tobacco was chewed or sniffed',
  Id10476: "The family's account",
  Id10477: 'Words in the account',
  Id10478: 'Words in the account',
  Id10479: 'Words in the account',
};

/** The disease history lists these names instead of the questions. */
export const DIAGNOSES: Record<string, string> = {
  Id10125: 'Tuberculosis',
  Id10126: 'Positive HIV test',
  Id10127: 'AIDS',
  Id10128: 'Recent positive malaria test',
  Id10129: 'Recent negative malaria test',
  Id10482: 'COVID-19',
  Id10483: 'Tested for COVID-19',
  Id10130: 'Dengue fever',
  Id10131: 'Measles',
  Id10132: 'High blood pressure',
  Id10133: 'Heart disease',
  Id10134: 'Diabetes',
  Id10135: 'Asthma',
  Id10136: 'Epilepsy',
  Id10137: 'Cancer',
  Id10138: 'Chronic lung disease',
  Id10139: 'Dementia',
  Id10140: 'Depression',
  Id10141: 'Stroke',
  Id10142: 'Sickle cell disease',
  Id10143: 'Kidney disease',
  Id10144: 'Liver disease',
};

/** What a number stands for where it is no number. */
export const NUMBER_CODES: [value: string, label: string][] = [
  ['99', "Doesn't know"],
  ['88', 'Refused to answer'],
];

/**
 * Questions whose codes their constraint doesn't tell apart: five are calculated from answers that may be such a code, five
 * take the codes within their range.
 */
export const CODED_NUMBERS = 'Id10120 Id10148 Id10161 Id10167 Id10274 Id10176 Id10234 Id10303 Id10332 Id10382'.split(
  ' ',
);

/** "No" is the finding. */
export const FLIPPED =
  'Id10104 Id10105 Id10109 Id10110 Id10111 Id10271 Id10272 Id10330 Id10342 Id10387 Id10391 Id10393 Id10408'.split(' ');

/** Neither answer is a finding. */
export const INFORMATIONAL = (
  'Id10129 Id10296 Id10299 Id10310 Id10366_check Id10418 Id10419 Id10420 Id10421 Id10422 Id10423 Id10424 Id10425 ' +
  'Id10426 Id10435 Id10462 Id10463 Id10483'
).split(' ');

/** Shown with their value in the symptom summary. */
export const SUMMARY_VALUES: Record<string, string> = { Id10120: 'Days ill' };

/** The symptom summary: what a "yes" says, or for a flipped field a "no". */
export const FINDINGS: Record<string, string> = {
  Id10123: 'Sudden death',
  Id10077: 'Injury',
  Id10079: 'Road accident',
  Id10082: 'Transport accident',
  Id10083: 'Fall',
  Id10084: 'Poisoning',
  Id10085: 'Drowning',
  Id10086: 'Venomous bite or sting',
  Id10087: 'Hurt by an animal',
  Id10089: 'Burns',
  Id10091: 'Shot',
  Id10092: 'Stabbed or cut',
  Id10093: 'Strangled',
  Id10094: 'Blunt force',
  Id10095: 'Force of nature',
  Id10096: 'Electric shock',
  Id10099: 'Self-inflicted',
  Id10100: 'Inflicted by somebody else',
  Id10147: 'Fever',
  Id10153: 'Cough',
  Id10155: 'Phlegm',
  Id10157: 'Coughed blood',
  Id10158: 'Whooping cough',
  Id10159: 'Difficult breathing',
  Id10171: 'Breathless lying flat',
  Id10166: 'Fast breathing',
  Id10172: 'Chest indrawing',
  Id10173_a: 'Wheezing',
  Id10174: 'Chest pain',
  Id10181: 'Diarrhoea',
  Id10186: 'Blood in the stools',
  Id10188: 'Vomiting',
  Id10191: 'Vomited blood',
  Id10192: 'Black vomit',
  Id10194: 'Abdominal pain',
  Id10200: 'Swollen abdomen',
  Id10204: 'Abdominal mass',
  Id10207: 'Severe headache',
  Id10208: 'Stiff or painful neck',
  Id10212: 'Confusion',
  Id10214: 'Unconsciousness',
  Id10220: 'Convulsions',
  Id10223: 'Urinary trouble',
  Id10224: 'No urine',
  Id10226: 'Blood in the urine',
  Id10227: 'Open sores',
  Id10230: 'Foot ulcer',
  Id10233: 'Rash',
  Id10242: 'Bleeding from nose, mouth or anus',
  Id10243: 'Weight loss',
  Id10244: 'Wasting',
  Id10245: 'White coating in the mouth',
  Id10246: 'Stiff body or lockjaw',
  Id10247: 'Swollen face',
  Id10249: 'Swollen legs or feet',
  Id10252: 'Swollen body',
  Id10254: 'Lumps or sores in the mouth',
  Id10255: 'Lumps on the neck',
  Id10256: 'Lumps in the armpit',
  Id10257: 'Lumps in the groin',
  Id10258: 'Paralysis',
  Id10259: 'One side paralysed',
  Id10261: 'Difficult swallowing',
  Id10265: 'Jaundice',
  Id10268: 'Pallor',
  Id10269: 'Sunken eyes',
  Id10485: 'Extreme tiredness',
  Id10486: 'Loss of smell or taste',
  Id10294: 'Breast lump or sore',
  Id10300: 'Bleeding after the menopause',
  Id10301: 'Heavy vaginal bleeding',
  Id10305: 'Died while pregnant',
  Id10312: 'Died in labour',
  Id10314: 'Died within a day of giving birth',
  Id10306: 'Died within 6 weeks of giving birth',
  Id10334: 'Recent miscarriage or abortion',
  Id10321: 'High blood pressure in pregnancy',
  Id10323: 'Fits in pregnancy or after the birth',
  Id10328: 'Heavy bleeding in labour',
  Id10329_a: 'Heavy bleeding after the birth',
  Id10330: 'Retained placenta',
  Id10114: 'Stillborn',
  Id10104: 'Never cried',
  Id10111: 'No breath at birth',
  Id10112: 'Trouble breathing at birth',
  Id10406: 'Blue at birth',
  Id10363: 'Small at birth',
  Id10369: 'Trouble in labour',
  Id10370: 'Malformation',
  Id10271: 'Could not suck on the first day',
  Id10273: 'Stopped sucking',
  Id10275: 'Fits on the first day',
  Id10276: 'Fits after the first day',
  Id10277: 'Arched back',
  Id10278: 'Raised fontanelle',
  Id10281: 'Unresponsive',
  Id10284: 'Cold to the touch',
  Id10286: 'Lethargy',
  Id10287: 'Infected navel',
  Id10289: 'Yellow skin',
  Id10411: 'Alcohol',
  Id10413: 'Smoking',
  Id10414: 'Chewed tobacco',
};
