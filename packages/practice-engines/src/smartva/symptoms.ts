// From an interview's answers to yes/no symptoms. Each age module has its own table, and reports in that table's order.

export type AgeModule = 'adult' | 'child' | 'neonate';

export interface Interview {
  answers: Record<string, string>;
  /**
   * Age at death in days. It is not a number when the engine knows just the age group. Comparisons
   * with it are then false, so no age row is reported.
   */
  days: number;
  /** Whether to use what health workers had diagnosed. */
  hce: boolean;
  /** Whether to use the words of the narrative. */
  freetext: boolean;
}

type Test = (interview: Interview) => boolean;
/** A label may stand in two rows, and is then reported twice. */
type Row = [label: string, present: Test];

/**
 * The engine divides by this same constant, so both sides agree on where a year begins: its adult
 * module starts at 12 * 365 = 4380 days.
 */
export const DAYS_PER_YEAR = 365;

/** Not a number when the question was not answered. */
export const numberOf = (answer: string | undefined): number => (answer?.trim() ? Number(answer) : Number.NaN);

/**
 * The match is exact and case-sensitive. A missing answer is compared as an empty string, so it
 * fits none of the values used in the tables.
 */
const is =
  (name: string, ...values: string[]): Test =>
  ({ answers }) =>
    values.includes(answers[name] ?? '');
/**
 * One "yes" among the names is enough; missing answers and other words count as no.
 */
const yes =
  (...names: string[]): Test =>
  ({ answers }) =>
    names.some((name) => answers[name] === 'yes');
/** 88 and 99 stand for "refused" and "doesn't know". */
const amount =
  (name: string, least: number, below = Number.POSITIVE_INFINITY): Test =>
  ({ answers }) => {
    // An unanswered or non-numeric question gives NaN, which fails both comparisons below. A row
    // that negates this test therefore holds when the answer is missing.
    const value = numberOf(answers[name]);
    // The lower bound is included and the upper one is not: with 1 and 9, eight months of
    // pregnancy pass and nine don't.
    return value >= least && value < below && value !== 88 && value !== 99;
  };
/**
 * The upper bound is left out, so neighboring bands meet without overlap: day 150 falls in the
 * band from 150, not in the one below 150.
 */
const aged =
  (least: number, below = Number.POSITIVE_INFINITY): Test =>
  ({ days }) =>
    days >= least && days < below;
/**
 * Both bounds are whole years turned into days, and an open upper bound stays infinite. "Greater
 * than 49 years" is written as years(50), that is 18250 days or more.
 */
const years = (least: number, below = Number.POSITIVE_INFINITY) => aged(least * DAYS_PER_YEAR, below * DAYS_PER_YEAR);

/**
 * The label must equal, letter for letter, what dx in weights.ts builds, or the diagnosis adds
 * nothing to a score. With hce off the row is absent whatever the answers say.
 */
const diagnosis = (condition: string, ...names: string[]): Row => [
  `Previous diagnosis of ${condition}`,
  (interview) => interview.hce && yes(...names)(interview),
];

/** The narrative, and the keywords that the interviewer ticked while listening to it. */
const NARRATIVE = ['Id10476', 'Id10477', 'Id10478', 'Id10479'];
const words = (stems: string): Row[] =>
  stems.split(' ').map((stem) => {
    // The stem must begin a word but may end anywhere in it: "accid" finds "Accident", while
    // "heart" doesn't find "sweetheart". The stem goes into the pattern unescaped, so it should
    // hold plain letters.
    const pattern = new RegExp(`(^|[^a-z])${stem}`, 'i');
    // The label carries the stem itself, and word in weights.ts has to build the same text. One
    // field that matches is enough, and several matches still report the row once.
    return [
      `Open Response Word: ${stem}`,
      ({ answers, freetext }) => freetext && NARRATIVE.some((name) => pattern.test(answers[name] ?? '')),
    ];
  });

/**
 * Shared by adults and children. "Other injury" has a weight for adults alone; for a child it is
 * reported without changing a score.
 */
const INJURIES: Row[] = [
  ['Road traffic injury', yes('Id10079')],
  ['Fall', yes('Id10083')],
  ['Poisoning', yes('Id10084')],
  ['Drowning', yes('Id10085')],
  ['Venomous bite or sting', yes('Id10086')],
  ['Burn', yes('Id10089')],
  ['Other injury', yes('Id10082', 'Id10087', 'Id10095', 'Id10096', 'Id10097')],
  ['Injured on purpose by someone else', yes('Id10100')],
];

/**
 * Shared by adults and children. Newborns don't get these rows, so a label they need as well, such
 * as "Fast breathing", is repeated in their own table.
 */
const ILLNESS: Row[] = [
  ['Fever', yes('Id10147')],
  ['Fever for three weeks or more', amount('Id10148', 21)],
  ['Fever that came and went', is('Id10151', 'on_and_off')],
  ['Positive malaria test', (interview) => interview.hce && yes('Id10128')(interview)],
  ['Cough', yes('Id10153')],
  ['Difficulty breathing', yes('Id10159')],
  ['Fast breathing', yes('Id10166')],
  ['Diarrhea', yes('Id10181')],
  ['Blood in the stool', yes('Id10186')],
  ['Severe belly pain', yes('Id10195')],
  ['Lump in the belly', yes('Id10204')],
  ['Stiff neck', yes('Id10208')],
  ['Loss of consciousness', yes('Id10214')],
  ['Convulsions', yes('Id10220')],
  // Only earlier editions of the questionnaire ask how many minutes a fit lasted.
  ['Convulsions for 30 minutes', amount('Id10221', 30)],
  ['Weight loss', yes('Id10243', 'Id10244')],
  ['White coating in the mouth', yes('Id10245')],
  ['Swollen legs or feet', yes('Id10249')],
  ['Lumps in the neck, armpit or groin', yes('Id10255', 'Id10256', 'Id10257')],
  ['Yellow eyes', yes('Id10265')],
];

/**
 * The order matters beyond the report: when two symptoms weigh the same for a cause, the engine's
 * stable sort names the earlier row as the key symptom. The first age band starts at 0 because the
 * engine sends known ages here from 12 years on. At 49 years the band "49 to 64" holds, but
 * "greater than 49" doesn't until 50.
 */
const ADULT: Row[] = [
  ['Age greater than 49 years', years(50)],
  diagnosis('AIDS', 'Id10126', 'Id10127'),
  diagnosis('Asthma', 'Id10135'),
  diagnosis('Cancer', 'Id10137'),
  diagnosis('COPD', 'Id10138'),
  diagnosis('Diabetes', 'Id10134'),
  diagnosis('Epilepsy', 'Id10136'),
  diagnosis('Heart Disease', 'Id10133'),
  diagnosis('Hypertension', 'Id10132'),
  diagnosis('Kidney Disease', 'Id10143'),
  diagnosis('Liver Disease', 'Id10144'),
  diagnosis('Stroke', 'Id10141'),
  diagnosis('TB', 'Id10125'),
  ...ILLNESS,
  ['Cough for three weeks or more', amount('Id10154', 21)],
  ['Coughed blood', yes('Id10157')],
  ['Wheezing', yes('Id10173_a')],
  ['Breathless when lying flat', yes('Id10171')],
  ['Chest pain', yes('Id10174')],
  ['Sudden death', yes('Id10123')],
  ['Vomited blood', yes('Id10191', 'Id10192')],
  ['Swollen belly', yes('Id10200')],
  ['Stopped passing urine', yes('Id10224')],
  ['Sore on the foot', yes('Id10230')],
  ['Paralysis of one side', yes('Id10259')],
  ['Difficulty swallowing', yes('Id10261')],
  ['Lump or sore in the breast', yes('Id10294')],
  ['Vaginal bleeding after menopause', yes('Id10300')],
  ['Died in pregnancy, in labor or within six weeks after', yes('Id10305', 'Id10312', 'Id10314', 'Id10306', 'Id10334')],
  ['Heavy bleeding around delivery', yes('Id10328', 'Id10329_a', 'Id10329_b')],
  ['Drank alcohol', yes('Id10411')],
  ['Smoked tobacco', yes('Id10413')],
  ...INJURIES,
  ['Self-inflicted injury', yes('Id10099')],
  ...words('abdomen accid cancer dialysi heart jaundic malaria pneumonia snake stroke suicid yellow'),
  ['Age quartile: 12 to 31 years', years(0, 32)],
  ['Age quartile: 32 to 48 years', years(32, 49)],
  ['Age quartile: 49 to 64 years', years(49, 65)],
  ['Age quartile: 65+ years', years(65)],
];

/**
 * Age rows overlap on purpose of their labels: a child of 400 days is reported as "1 to 2 years"
 * and as "greater than 300 days". At 1095 days both "greater than 2 years" and "3 to 6 years"
 * hold.
 */
const CHILD: Row[] = [
  ['Age greater than 2 years', years(3)],
  ['Age quintile: 1 to 4 months', aged(0, 150)],
  ['Age quintile: 5 to 11 months', aged(150, DAYS_PER_YEAR)],
  ['Age quintile: 1 to 2 years', years(1, 3)],
  ['Age quintile: 3 to 6 years', years(3, 7)],
  ['Age quintile: 7 to 11 years', years(7)],
  ['Age greater than 300 days', aged(301)],
  diagnosis('AIDS', 'Id10126', 'Id10127'),
  diagnosis('Cancer', 'Id10137'),
  diagnosis('Heart Disease', 'Id10133'),
  ...ILLNESS,
  ['Chest indrawing', yes('Id10172')],
  ['Measles rash', yes('Id10236')],
  ['Bleeding from the nose, mouth or anus', yes('Id10242')],
  ['Skin turned black', yes('Id10239')],
  ['Hair changed in color to a reddish or yellowish color', yes('Id10267')],
  ['Sunken eyes', yes('Id10269')],
  ['Bulging fontanelle', yes('Id10278')],
  ['Mother had HIV', (interview) => interview.hce && yes('Id10446')(interview)],
  ...INJURIES,
  ...words('abdomen accid cancer dehydr dengu malaria pneumonia snake yellow'),
];

/**
 * The repeated age label counts twice in the score, since the engine adds a weight for each entry
 * of the list. A baby who died at 6 days gives Neonatal Pneumonia 1 + 1 = 2 when Id10351 is
 * unanswered, but 1 when it says 2. The row on who attended the birth is negated, so it is also
 * reported when that question has no answer; it carries no weight.
 */
const NEONATE: Row[] = [
  // Once for the age at death, and once for the age at which the illness began, or at death when that is not known.
  ['Age greater than 3 days', aged(4)],
  ['Age greater than 3 days', (interview) => aged(4)(interview) && !amount('Id10351', 0, 4)(interview)],
  ['Age quartile: Under 1 day old', aged(0, 1)],
  ['Age quartile: 1 day old', aged(1, 2)],
  ['Age quartile: 2+ days old', aged(2)],
  ["Mark the baby's age at the time of death.", aged(1)],
  // Only earlier editions of the questionnaire ask for the birth order and for who attended the birth.
  ['2nd or later in birth order', amount('Id10394', 1)],
  [
    "Wasn't delivered by a medical professional",
    (interview) => !is('Id10339', 'doctor', 'midwife', 'nurse')(interview),
  ],
  ['Born dead', yes('Id10114')],
  ['Stopped moving in the womb', yes('Id10377')],
  ['Born before the ninth month', amount('Id10367', 1, 9)],
  ['Small at birth', (interview) => yes('Id10363')(interview) || amount('Id10366', 100, 2500)(interview)],
  ['Twin or other multiple birth', yes('Id10354')],
  ["Complications: Cord around child's neck", yes('Id10404')],
  ['Complications: Not born head first', yes('Id10403', 'Id10405')],
  ['Complications: Fever or foul waters in labor', yes('Id10395', 'Id10384')],
  ['Abnormalities: Part of the body not formed as usual', yes('Id10370')],
  ['Abnormalities: Head or back', yes('Id10371', 'Id10372', 'Id10373')],
  ['Breathing: Not right after birth', is('Id10111', 'no')],
  ['Breathing: Needed help at birth', yes('Id10113')],
  ['Did not cry right after birth', is('Id10105', 'no')],
  ['Difficulty breathing', yes('Id10159')],
  ['Fast breathing', yes('Id10166')],
  ['Chest indrawing', yes('Id10172')],
  ['Convulsions on the first day', yes('Id10275')],
  ['Convulsions after the first day', yes('Id10276')],
  ['Stopped suckling', yes('Id10273')],
  ['Bulging fontanelle', yes('Id10278')],
  ['Cold to the touch', yes('Id10284')],
  ['Became lethargic after a period of normal activity', yes('Id10286')],
  ['Red navel or pus from it', yes('Id10287')],
  ['Yellow skin', yes('Id10289')],
  ...words('asphyxia incub pneumonia preterm sepsi'),
];

const TABLES: Record<AgeModule, Row[]> = { adult: ADULT, child: CHILD, neonate: NEONATE };

/**
 * Repeated labels are kept, because the scoring relies on them.
 */
export const symptomsOf = (module: AgeModule, interview: Interview): string[] =>
  TABLES[module].filter(([, present]) => present(interview)).map(([label]) => label);

/**
 * Repeated labels are kept here too; the engine removes them when it builds its list for all
 * modules.
 */
export const labelsOf = (module: AgeModule): string[] => TABLES[module].map(([label]) => label);
