/** Who the deceased was among others: social group, residence, hardship and health cover, in English and Hindi. */
import type { QuestionRecord } from '../../engine/types';
import {
  type BilingualText,
  base,
  type Choice,
  choiceRecords,
  expression,
  insertionsAt,
  type NextOrder,
} from '../questions';

/**
 * Selects wording for a country, not a language: both sets carry English and Hindi.
 */
export type EquityChoiceSet = 'india' | 'default';

const NEUTRAL_HINT: BilingualText = {
  en: 'Ask neutrally. Never infer the answer from name, surname or appearance.',
  hi: 'बिना किसी झुकाव के पूछें। नाम, उपनाम या रूप-रंग से जवाब का अंदाज़ा कभी न लगाएँ।',
};

const REFUSAL_HINT: BilingualText = {
  en: 'Record what is already known, or ask only this if the family is willing. Unknown is allowed.',
  hi: "जो पहले से पता है वही लिखें, या परिवार राज़ी हो तो सिर्फ़ यही पूछें। 'पता नहीं' भी चुन सकते हैं।",
};

/**
 * Each clause forbids one code from being ticked with anything else. "none migrant" has two ticks
 * and fails, "none" alone passes, and so does "homeless migrant". A clause whose code is not in
 * the list can never fail, so one text serves every multiple-choice list here.
 */
const ONE_OF_THESE_ALONE =
  "not(selected(., 'none') and count-selected(.) > 1) and not(selected(., 'dk') and count-selected(.) > 1) and not(selected(., 'ref') and count-selected(.) > 1)";

const ONE_OF_THESE_ALONE_MESSAGE: BilingualText = {
  en: "None, Don't know and Prefer not to say cannot be ticked with any other answer.",
  hi: "'कोई नहीं', 'पता नहीं' और 'बताना नहीं चाहते' को किसी अन्य उत्तर के साथ नहीं चुना जा सकता।",
};

/**
 * A choice is its stored code, then the English and the Hindi label. The codes dk, ref and none
 * are spelled out in the constraint above, so changing one here without the other would let it be
 * ticked along with other answers.
 */
const DONT_KNOW: Choice = ['dk', "Don't know", 'पता नहीं'];
const PREFER_NOT: Choice = ['ref', 'Prefer not to say', 'बताना नहीं चाहते'];
const NONE: Choice = ['none', 'None of these', 'इनमें से कोई नहीं'];

/**
 * These lists use the code unknown, not dk. They are single choices, so the rule about answers
 * that stand alone does not touch them.
 */
const AGE_GROUPS: Choice[] = [
  ['neonate', 'Neonate (under 28 days)', 'नवजात (28 दिन से कम)'],
  ['child', 'Child (28 days to 14 years)', 'बच्चा (28 दिन से 14 साल)'],
  ['15_49y', '15 to 49 years', '15 से 49 साल'],
  ['50_64y', '50 to 64 years', '50 से 64 साल'],
  ['65_plus', '65 years or older', '65 साल या ज़्यादा'],
  ['unknown', 'Unknown', 'पता नहीं'],
];

const SEXES: Choice[] = [
  ['male', 'Male', 'पुरुष'],
  ['female', 'Female', 'महिला'],
  ['unknown', 'Unknown', 'पता नहीं'],
];

const RESIDENCE_TYPES: Choice[] = [
  ['rural', 'Rural (village)', 'ग्रामीण (गाँव)'],
  ['urban', 'Urban (town or city)', 'शहरी (कस्बा या शहर)'],
  ['urban_slum', 'Urban slum or informal settlement', 'शहर की झुग्गी या अनौपचारिक बस्ती'],
  DONT_KNOW,
];

const YES_NO_DK_REF: Choice[] = [['yes', 'Yes', 'हाँ'], ['no', 'No', 'नहीं'], DONT_KNOW, PREFER_NOT];

/** The choices that are worded for a country. */
interface CountryChoices {
  /**
   * A complete list, including the answers for not knowing and not saying, whereas the other two
   * fields are single choices placed into lists that both countries share.
   */
  socialGroups: Choice[];
  povertyProgramme: Choice;
  governmentScheme: Choice;
}

/**
 * The codes poverty_programme and government_scheme are the same in both sets and only their
 * labels differ, so those answers can be compared across sets. The social group codes differ apart
 * from dk and ref. The Record type makes the compiler ask for an entry here when a new set is
 * added to EquityChoiceSet.
 */
const COUNTRY_CHOICES: Record<EquityChoiceSet, CountryChoices> = {
  india: {
    socialGroups: [
      ['sc', 'Scheduled Caste (SC)', 'अनुसूचित जाति (SC)'],
      ['st', 'Scheduled Tribe (ST), including PVTG', 'अनुसूचित जनजाति (ST), PVTG सहित'],
      ['obc', 'Other Backward Class (OBC)', 'अन्य पिछड़ा वर्ग (OBC)'],
      ['general', 'None of these (general)', 'इनमें से कोई नहीं (सामान्य)'],
      DONT_KNOW,
      PREFER_NOT,
    ],
    povertyProgramme: [
      'poverty_programme',
      'Enrolled in the national poverty or food-security programme (AAY or priority household ration card)',
      'राष्ट्रीय गरीबी या खाद्य सुरक्षा योजना में नाम (अंत्योदय या प्राथमिकता वाला राशन कार्ड)',
    ],
    governmentScheme: [
      'government_scheme',
      'A government health scheme (Ayushman Bharat PM-JAY or a state scheme)',
      'सरकारी स्वास्थ्य योजना (आयुष्मान भारत PM-JAY या राज्य की योजना)',
    ],
  },
  default: {
    socialGroups: [
      ['indigenous', 'Indigenous people', 'आदिवासी समुदाय'],
      ['ethnic_minority', 'Ethnic minority', 'जातीय अल्पसंख्यक'],
      ['majority', 'Majority population', 'बहुसंख्यक समुदाय'],
      DONT_KNOW,
      PREFER_NOT,
    ],
    povertyProgramme: [
      'poverty_programme',
      'Enrolled in the national poverty or food-security programme',
      'राष्ट्रीय गरीबी या खाद्य सुरक्षा योजना में नाम',
    ],
    governmentScheme: [
      'government_scheme',
      'A government (tax-funded) health scheme',
      'सरकारी (कर के पैसे से चलने वाली) स्वास्थ्य योजना',
    ],
  },
};

/**
 * Only the poverty programme varies with the country. The last three choices are the ones the
 * constraint allows only on their own.
 */
const vulnerableGroups = ({ povertyProgramme }: CountryChoices): Choice[] => [
  [
    'disability',
    'A person with a disability (physical, sensory, intellectual or psychosocial)',
    'विकलांग व्यक्ति (शारीरिक, देखने-सुनने की, बौद्धिक या मानसिक-सामाजिक)',
  ],
  ['homeless', 'Homeless or destitute', 'बेघर या बेसहारा'],
  ['migrant', 'Migrant worker, seasonal or from another region', 'प्रवासी मज़दूर, मौसमी या दूसरे इलाके से'],
  [
    'displaced',
    'Internally displaced person, refugee, asylum seeker or stateless',
    'देश के भीतर विस्थापित, शरणार्थी, शरण माँगने वाला या बिना नागरिकता वाला व्यक्ति',
  ],
  povertyProgramme,
  NONE,
  DONT_KNOW,
  PREFER_NOT,
];

/**
 * The choice for no insurance has its own label but keeps the code none, because the constraint
 * recognises it by that code.
 */
const healthCoverage = ({ governmentScheme }: CountryChoices): Choice[] => [
  ['social_security', 'Social security health insurance', 'सामाजिक सुरक्षा स्वास्थ्य बीमा'],
  governmentScheme,
  ['community_mutual', 'Mutual health organisation or community-based insurance', 'आपसी स्वास्थ्य संगठन या समुदाय का बीमा'],
  ['employer', 'Other employer-based insurance', 'नौकरी से मिला कोई और बीमा'],
  ['private', 'Privately purchased commercial insurance', 'ख़ुद ख़रीदा हुआ निजी बीमा'],
  ['other', 'Other', 'कोई और'],
  ['none', 'No health insurance', 'कोई स्वास्थ्य बीमा नहीं'],
  DONT_KNOW,
  PREFER_NOT,
];

/**
 * The condition is given as plain expression text, and equityChoice wraps it.
 */
interface EquityChoiceOptions {
  multiple?: boolean;
  hint?: BilingualText;
  relevant?: string;
}

/**
 * The multiple flag switches the source type, data type and control together and adds the
 * constraint, so these cannot disagree. With the list VULNERABLE_GROUP it gives "select_multiple
 * VULNERABLE_GROUP", a string[] and the multipleChoice control.
 */
function equityChoice(
  name: string,
  order: number,
  sectionPath: string[],
  label: BilingualText,
  listName: string,
  choices: Choice[],
  { multiple = false, hint, relevant }: EquityChoiceOptions = {},
): QuestionRecord {
  // Spreading false or undefined adds nothing, so a question without a hint or condition has no
  // such key from here. The hint and the constraint message are copied because several questions
  // share the same constants, and a change to one record must not reach another.
  return base(name, order, sectionPath, label.en, {
    label,
    sourceType: `${multiple ? 'select_multiple' : 'select_one'} ${listName}`,
    dataType: multiple ? 'string[]' : 'string',
    control: multiple ? 'multipleChoice' : 'singleChoice',
    listName,
    choices: choiceRecords(choices),
    ...(multiple && {
      constraint: expression(ONE_OF_THESE_ALONE),
      constraintMessage: { ...ONE_OF_THESE_ALONE_MESSAGE },
    }),
    ...(hint && { hint: { ...hint } }),
    ...(relevant && { relevant: expression(relevant) }),
  });
}

const CONSENT_REFUSED = "selected(${Id10013}, 'no')";
/**
 * This is a bare "or", so it needs parentheses before being combined with an "and".
 */
const CHILD_OR_ADULT = "selected(${isChild}, '1') or selected(${isAdult}, '1')";

/** The questions to insert after each anchor, by the anchor's name. `pathOf` fails for an anchor that is missing. */
export function equityQuestions(
  next: NextOrder,
  pathOf: (anchor: string) => string[],
  choiceSet: EquityChoiceSet,
): Map<string, QuestionRecord[]> {
  // Every anchor used in an after() call below must be listed here.
  const { insertions, after } = insertionsAt(['consent_mode', 'Id10053', 'Id10055', 'Id10066'], pathOf);
  // A plain lookup would also find inherited names: "constructor" would return a function and slip
  // past the check below. With hasOwn it gives undefined and the error is thrown, before any order
  // number has been taken.
  const country = Object.hasOwn(COUNTRY_CHOICES, choiceSet) ? COUNTRY_CHOICES[choiceSet] : undefined;
  if (!country) throw new Error(`Cannot add the equity questions: unknown choice set "${choiceSet}"`);
  // Shown only when Id10013 is "no", to record the little that can be known without an interview.
  // Only the first question carries the hint on asking no more than the family is willing to
  // answer.
  after('consent_mode', (path) => [
    equityChoice(
      'refusal_age_group',
      next(),
      path,
      { en: 'Age group of the deceased', hi: 'जिनकी मृत्यु हुई, वे किस उम्र के थे?' },
      'REFUSAL_AGE_GROUP',
      AGE_GROUPS,
      { hint: REFUSAL_HINT, relevant: CONSENT_REFUSED },
    ),
    equityChoice(
      'refusal_sex',
      next(),
      path,
      { en: 'Sex of the deceased', hi: 'जिनकी मृत्यु हुई, उनका लिंग' },
      'REFUSAL_SEX',
      SEXES,
      { relevant: CONSENT_REFUSED },
    ),
  ]);
  // The list name stays SOCIAL_GROUP whichever set is chosen, so the name alone does not tell
  // which choices the form holds.
  after('Id10053', (path) => [
    equityChoice(
      'social_group',
      next(),
      path,
      { en: 'Which social group did she or he belong to?', hi: 'वे किस सामाजिक वर्ग से थे?' },
      'SOCIAL_GROUP',
      country.socialGroups,
      { hint: NEUTRAL_HINT },
    ),
  ]);
  after('Id10055', (path) => [
    equityChoice(
      'residence_type',
      next(),
      path,
      {
        en: 'Was the usual residence in a village, in a town or in an urban slum?',
        hi: 'वे आम तौर पर गाँव में रहते थे, शहर में या शहर की झुग्गी बस्ती में?',
      },
      'RESIDENCE_TYPE',
      RESIDENCE_TYPES,
    ),
  ]);
  // The callback has a body rather than a bare array so that yesNo can use its path.
  after('Id10066', (path) => {
    // Takes an order number each time it is called, so the calls must stay in the order in which
    // the questions should appear. All of them name the same list, which works because they also
    // pass the same choices.
    const yesNo = (name: string, label: BilingualText, relevant: string) =>
      equityChoice(name, next(), path, label, 'EQUITY_YES_NO_DK_REF', YES_NO_DK_REF, { relevant });
    // The first and last questions are open to everyone, and the five between them depend on age
    // group or sex. For an adult man the questions on living alone, gender diversity and custody
    // appear. An adult woman also gets the one on heading the household, and a neonate gets only
    // the one on parental care. Living alone is asked for every adult, with no lower age in its
    // condition.
    return [
      equityChoice(
        'vulnerable_group',
        next(),
        path,
        {
          en: 'Which of these applied to her or him? Tick all that apply.',
          hi: 'इनमें से कौन-सी बातें उन पर लागू थीं? जो लागू हों, सब चुनें।',
        },
        'VULNERABLE_GROUP',
        vulnerableGroups(country),
        { multiple: true, hint: NEUTRAL_HINT },
      ),
      yesNo(
        'vulnerable_group_child_no_care',
        {
          en: 'Was the child without the care of a parent?',
          hi: 'क्या बच्चा माँ-बाप की देखभाल के बिना रहता था?',
        },
        "selected(${isNeonatal}, '1') or selected(${isChild}, '1')",
      ),
      yesNo(
        'vulnerable_group_female_head',
        {
          en: 'Was she a widow, or did she head the household alone?',
          hi: 'क्या वे विधवा थीं, या अकेले घर चलाती थीं?',
        },
        "selected(${isAdult}, '1') and selected(${Id10019}, 'female')",
      ),
      yesNo(
        'vulnerable_group_elderly_alone',
        {
          en: 'Was she or he an older person living alone?',
          hi: 'क्या वे बुज़ुर्ग थे और अकेले रहते थे?',
        },
        "selected(${isAdult}, '1')",
      ),
      yesNo(
        'vulnerable_group_gender_minority',
        {
          en: 'Was she or he a transgender or gender-diverse person?',
          hi: 'क्या वे ट्रांसजेंडर थे या उनकी लैंगिक पहचान अलग थी?',
        },
        CHILD_OR_ADULT,
      ),
      yesNo(
        'vulnerable_group_custody',
        {
          en: 'Was she or he in prison or in custody at the time of death?',
          hi: 'क्या मृत्यु के समय वे जेल या हिरासत में थे?',
        },
        CHILD_OR_ADULT,
      ),
      equityChoice(
        'health_coverage',
        next(),
        path,
        {
          en: 'Which health insurance did she or he have? Tick all that apply.',
          hi: 'उनके पास कौन-सा स्वास्थ्य बीमा था? जो लागू हों, सब चुनें।',
        },
        'HEALTH_COVERAGE',
        healthCoverage(country),
        { multiple: true },
      ),
    ];
  });
  // Holds the questions for the four anchors, and placing them in the form is left to the caller.
  return insertions;
}
