/** What every build changes in the WHO questions themselves: hints, defaults, checks and a calculation. */
import { resolveUiMessages, WHO_VA_BUILT_IN_UI_TRANSLATIONS } from '../engine/messages';
import type { ConstraintReason, QuestionRecord } from '../engine/types';
import {
  deathDateCheck,
  deathDateReason,
  deathYearCheck,
  deathYearReason,
  registrationCheck,
  registrationMessage,
  registrationReasons,
} from './dateChecks';
import { type BilingualText, before, changed } from './questions';

/**
 * Called while the module loads, so both languages are settled before a question is adjusted.
 */
const narrativeTip = (locale: string) => resolveUiMessages(locale, WHO_VA_BUILT_IN_UI_TRANSLATIONS).narrativeTip;

/** Word for word the form's own tip, which it leaves out where a hint has it. */
export const NARRATIVE_VOICE_HINT: BilingualText = { en: narrativeTip('en'), hi: narrativeTip('hi') };

export const PLACE_ADDRESS_HINTS: Record<'Id10054' | 'Id10055' | 'Id10057' | 'Id10072', BilingualText> = {
  Id10054: {
    en: "Write the name of the place of birth: village or town, and district. Do not write 'home' or 'hospital' here.",
    hi: "जन्म की जगह का नाम लिखें: गाँव या शहर, और ज़िला। यहाँ 'घर' या 'अस्पताल' न लिखें।",
  },
  Id10055: {
    en: 'Write the address of the usual residence: village/ward or town, district, state. It is filled in from the registration; correct it if it is wrong.',
    hi: 'जहाँ वे आम तौर पर रहते थे, वहाँ का पता लिखें: गाँव/वार्ड या शहर, ज़िला, राज्य। यह पंजीकरण से अपने-आप भरा जाता है; ग़लत हो तो ठीक करें।',
  },
  Id10057: {
    en: "Write the address where the death happened: village/ward or town, district, state. Do not write 'home' or 'hospital' here — that is the next question.",
    hi: "जहाँ मृत्यु हुई, वहाँ का पता लिखें: गाँव/वार्ड या शहर, ज़िला, राज्य। यहाँ 'घर' या 'अस्पताल' न लिखें — वह अगला सवाल है।",
  },
  Id10072: {
    en: 'Write the name of the place or office where the death was registered (town and district), not a category.',
    hi: 'जिस जगह या दफ़्तर में मृत्यु का पंजीकरण हुआ, उसका नाम लिखें (शहर और ज़िला), उसका प्रकार नहीं।',
  },
};

/**
 * Takes a question and gives the one to use in its place; the adjustments that spread the question
 * leave the record they were given as it was.
 */
type Adjustment = (question: QuestionRecord) => QuestionRecord;

/**
 * The two languages differ here: the English text is combined with the hint that the question
 * already has, while the Hindi text replaces the old one. The hint object is built anew, so a text
 * in a further language would not be carried over.
 */
const withHint =
  (hint: BilingualText): Adjustment =>
  (question) => ({ ...question, hint: { en: before(hint.en, question.hint?.en), hi: hint.hi } });

/**
 * Adds a check to the question's own constraint: `X` becomes `X and check`, and a question without
 * one starts from `. <= today()`. The parts are joined without brackets, so this suits sources
 * whose conditions are themselves joined by `and`. `reason` is called when a question is adjusted,
 * not when the table is built.
 */
const withCheck =
  (check: string, reason: () => ConstraintReason): Adjustment =>
  (question) =>
    changed(question, {
      constraint: { source: `${question.constraint?.source ?? '. <= today()'} and ${check}` },
      constraintReasons: [reason()],
    });

/**
 * Keyed by question name, with one entry for each question, so the order of entries has no effect.
 * A question that needs several changes must get them all in its single entry.
 */
const ADJUSTMENTS: Record<string, Adjustment> = {
  // The written account is asked for even when there is a recording of it.
  Id10476: ({ relevant: _, ...question }) => ({
    ...question,
    hint: {
      en: before(NARRATIVE_VOICE_HINT.en, question.hint?.en),
      hi: before(NARRATIVE_VOICE_HINT.hi, question.hint?.hi),
    },
  }),
  // An empty object removes the hint in both languages.
  Id10476_audio: (question) => ({ ...question, hint: {} }),
  Id10051: (question) => ({ ...question, defaultValue: 'yes' }),
  Id10053: (question) => ({ ...question, defaultValue: '-' }),
  // Unlike `withCheck`, this puts its check in place of the existing constraint instead of adding
  // to it, and brings the message and the reasons along.
  Id10071: (question) =>
    changed(question, {
      constraint: { source: registrationCheck },
      constraintMessage: { ...registrationMessage },
      constraintReasons: registrationReasons(),
    }),
  Id10024: withCheck(deathYearCheck, deathYearReason),
  Id10023_b: withCheck(deathDateCheck, deathDateReason),
  Id10054: withHint(PLACE_ADDRESS_HINTS.Id10054),
  Id10055: withHint(PLACE_ADDRESS_HINTS.Id10055),
  Id10057: withHint(PLACE_ADDRESS_HINTS.Id10057),
  Id10072: withHint(PLACE_ADDRESS_HINTS.Id10072),
  Id10004: (question) => ({ ...question, hint: {} }),
  // The year of death begins the count: who turned 12 in it may have died at 11.
  age_group: (question) =>
    changed(question, {
      constraint: {
        source:
          "not(${ageInDays2}>=12*365.25 and selected(.,'child')) and not(${ageInDays2}>27 and selected(.,'neonate'))",
      },
    }),
  // An age entered in days, 28 to 60, gives no age in months.
  Id10121: (question) =>
    changed(question, {
      constraint: {
        source: '.>=1 and .<=11 and (.<=${ageInMonthsByYear} or (string-length(${ageInMonthsByYear})=0 and .<=1))',
      },
    }),
  // 99 and 88 hours are "not known" and "refused".
  Id10197: (question) => ({
    ...question,
    calculation: { source: `if(\${Id10196}=99 or \${Id10196}=88, '', ${question.calculation?.source ?? "''"})` },
  }),
};

/**
 * A question without an entry comes back as the same object. Apply this once to each original
 * question, since some adjustments build on what they find: a second pass over `Id10197` would
 * wrap its calculation in another `if(...)`.
 */
export const adjusted = (question: QuestionRecord): QuestionRecord =>
  ADJUSTMENTS[question.name]?.(question) ?? question;
