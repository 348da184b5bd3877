/** What an ICD-11 death certificate needs and the WHO questions do not ask, each after the question it belongs to. */
import type { QuestionRecord } from '../../engine/types';
import {
  base,
  type ChoiceList,
  changed,
  checked,
  coded,
  expression,
  insertionsAt,
  orderAfter,
  selectOne,
} from '../questions';

/**
 * The codes month_year and year each open one follow-up question, and the date checks test for the
 * same two words, so a renamed code must change in all these places. The code neither opens
 * nothing.
 */
const BIRTH_DATE_PRECISION: ChoiceList = {
  name: 'dob_precision',
  choices: [
    ['month_year', 'Month and year known'],
    ['year', 'Only the year known'],
    ['neither', 'Neither known'],
  ],
};

const INJURY_DATE_KNOWN: ChoiceList = {
  name: 'injury_date_known',
  choices: [
    ['full', 'Full date'],
    ['month_year', 'Month and year'],
    ['unknown', 'Not known'],
  ],
};

/**
 * The stored values are digit strings, and '0' is a real answer, at home, not a missing one.
 */
const INJURY_PLACE: ChoiceList = {
  name: 'injury_place',
  choices: [
    ['0', 'At home'],
    ['1', 'Residential institution'],
    ['2', 'School, other institution, public administration area'],
    ['3', 'Sports and athletics area'],
    ['4', 'Street and highway'],
    ['5', 'Trade and service area'],
    ['6', 'Industrial and construction area'],
    ['7', 'Farm'],
    ['8', 'Other place'],
    ['9', 'Unknown'],
  ],
};

const LEGAL_OR_WAR: ChoiceList = {
  name: 'legal_war',
  choices: [
    ['legal', 'Police or legal action'],
    ['war', 'War'],
    ['neither', 'Neither'],
    ['dk', "Doesn't know"],
  ],
};

const YES_NO_DK_REF: ChoiceList = {
  name: 'YES_NO_DK_REF',
  choices: [
    ['yes', 'Yes'],
    ['no', 'No'],
    ['dk', "Doesn't know"],
    ['ref', 'Refused to answer'],
  ],
};

const TIME_UNIT: ChoiceList = {
  name: 'time_unit',
  choices: [
    ['days', 'Days'],
    ['weeks', 'Weeks'],
    ['months', 'Months'],
    ['years', 'Years'],
  ],
};

/**
 * Every name passed to after() below appears in this list, so a new insertion point needs an entry
 * here as well as its own block.
 */
const ANCHORS = [
  'Id10021',
  'Id10114',
  'Id10077_b',
  'Id10354',
  'Id10367',
  'Id10366',
  'Id10446',
  'custom_medical_certificate_upload',
] as const;

/**
 * The backslash keeps the form's own reference in the text while the name is filled in by
 * TypeScript: answered('Id10020', 'no') gives selected(${Id10020}, 'no').
 */
const answered = (name: string, value = 'yes') => `selected(\${${name}}, '${value}')`;
/**
 * Gives an object rather than a string, so it can stand alone as the options or be spread beside
 * an appearance or age group.
 */
const when = (condition: string) => ({ relevant: expression(condition) });

/**
 * A neonate, or a child under 12 months. The outer "or" has no parentheses of its own, so wrap the
 * whole text before joining it to another condition with "and", which binds more tightly.
 */
const INFANT = "selected(${isNeonatal}, '1') or (selected(${isChild}, '1') and ${ageInMonthsByYear}<12)";
/**
 * With no full date of death only the test against today applies. A month-and-year answer is
 * stored as the first of its month, so an injury in March 2024 becomes 2024-03-01 and passes for a
 * death on 2024-03-15.
 */
const NOT_AFTER_DEATH = '. <= today() and (string-length(${Id10023}) = 0 or . <= ${Id10023})';

type Change = (question: QuestionRecord) => QuestionRecord;

/**
 * Each entry turns the question of that name into a changed one. They are only handed back to the
 * caller, and nothing here applies them. The weight limits work together with Id10366_confirm
 * below: this range decides what can be entered at all, and the narrower one there decides what
 * must be confirmed.
 */
const WHO_CHANGES: ReadonlyMap<string, Change> = new Map<string, Change>([
  [
    'Id10366',
    (question) =>
      changed(question, {
        constraint: expression('. >= 100 and . <= 9999'),
        constraintMessage: { en: 'Enter the weight in grammes, not kilogrammes. 1 kg = 1,000 g.' },
      }),
  ],
  ['Id10308', (question) => changed(question, { required: true })],
  [
    'Id10340',
    (question) => ({
      ...question,
      relevant: expression(
        "(selected(${Id10312}, 'yes') or selected(${Id10313}, 'yes') or selected(${Id10334}, 'yes') or selected(${Id10308}, 'yes')) and not(selected(${Id10077_a}, 'less'))",
      ),
    }),
  ],
]);

/**
 * The questions to insert after each anchor, numbered from one above `lastOrder`, and the changes to WHO questions.
 * `pathOf` gives a copy of an anchor's section path, or fails.
 */
export function createDorisSupportExtension(lastOrder: number, pathOf: (anchor: string) => string[]) {
  // All the blocks below draw from this one counter, so adding or moving a next() call shifts the
  // number of every question that draws after it.
  const next = orderAfter(lastOrder);
  // The results of the after() calls are not used directly; the questions reach the caller through
  // insertions, which is returned at the end.
  const { insertions, after } = insertionsAt(ANCHORS, pathOf);
  // Asked when Id10020 is "no" or "ref", so these stand in for the exact date in Id10021. At most
  // one of the two date questions opens, depending on the precision chosen. The checks on the date
  // of death read dob_precision, dob_month_year and dob_year by name, so renaming one here means
  // renaming it there.
  after('Id10021', (path) => [
    selectOne(
      'dob_precision',
      next(),
      path,
      'How much of the date of birth is known?',
      BIRTH_DATE_PRECISION,
      when(`${answered('Id10020', 'no')} or ${answered('Id10020', 'ref')}`),
    ),
    checked(
      'dob_month_year',
      next(),
      path,
      'In which month and year was she or he born?',
      'date',
      NOT_AFTER_DEATH,
      'Cannot be in the future or after the death',
      { appearance: 'month-year', ...when(answered('dob_precision', 'month_year')) },
    ),
    checked(
      'dob_year',
      next(),
      path,
      'In which year was she or he born?',
      'date',
      ". <= today() and . >= date('1900-01-01')",
      'Cannot be in the future',
      { appearance: 'year', ...when(answered('dob_precision', 'year')) },
    ),
  ]);
  // Catches weights that are possible but unlikely. 450 is within the allowed 100 to 9999 and
  // opens this question, 3200 does not, and 50 is already turned down by the constraint on
  // Id10366. The limits 500 and 6000 themselves need no confirmation.
  after('Id10366', (path) => [
    base(
      'Id10366_confirm',
      next(),
      path,
      '[This is an unusual birth weight: ${Id10366} grammes. Please confirm that it is in grammes, and that you checked it on the card or asked the family again.]',
      {
        sourceType: 'acknowledge',
        dataType: 'boolean',
        control: 'confirm',
        required: true,
        ageGroup: 'N_C',
        ...when('${Id10366} < 500 or ${Id10366} > 6000'),
      },
    ),
  ]);
  // Needs "yes" to both Id10020 and Id10022 as well as an age of 0 days. The last condition is
  // true for any answer to Id10114 other than "yes", including none.
  after('Id10114', (path) => [
    checked(
      'doris_hours_survived',
      next(),
      path,
      'How many hours did the baby live? Enter 99 if not known, 88 if refused.',
      'integer',
      coded(0, 23),
      'Enter 0 to 23 hours',
      {
        ageGroup: 'N',
        ...when(
          `selected(\${isNeonatal}, '1') and ${answered('Id10020')} and ${answered('Id10022')} and \${ageInDays} = 0 and not(${answered('Id10114')})`,
        ),
      },
    ),
  ]);
  after('Id10367', (path) => [
    checked(
      'doris_pregnancy_weeks',
      next(),
      path,
      'How many full weeks did the pregnancy last? Answer only if this is known, for example from an antenatal card. Enter 99 if not known, 88 if refused.',
      'integer',
      coded(8, 48),
      'Enter 8 to 48 weeks',
      { ageGroup: 'N_C', ...when(INFANT) },
    ),
  ]);
  after('Id10354', (path) => [
    checked(
      'doris_mother_age',
      next(),
      path,
      'How old was the mother at the birth, in full years? Enter 99 if not known, 88 if refused.',
      'integer',
      coded(10, 60),
      'Enter 10 to 60 years',
      { ageGroup: 'N_C', ...when(INFANT) },
    ),
  ]);
  // The precision answer opens the full date, the month and year, or neither. Two separate fields
  // keep a month-only answer from being read later as an exact first of the month. Place and legal
  // action depend on Id10077 alone, so they are still asked when the date is unknown.
  after('Id10077_b', (path) => [
    selectOne(
      'doris_injury_date_known',
      next(),
      path,
      'How much of the date of the injury is known?',
      INJURY_DATE_KNOWN,
      when(answered('Id10077')),
    ),
    checked(
      'doris_injury_date',
      next(),
      path,
      'On what date did the injury happen?',
      'date',
      NOT_AFTER_DEATH,
      'Cannot be after the death',
      { appearance: 'no-calendar', ...when(answered('doris_injury_date_known', 'full')) },
    ),
    checked(
      'doris_injury_month_year',
      next(),
      path,
      'In which month and year did the injury happen?',
      'date',
      NOT_AFTER_DEATH,
      'Cannot be after the death',
      { appearance: 'month-year', ...when(answered('doris_injury_date_known', 'month_year')) },
    ),
    selectOne(
      'doris_injury_place',
      next(),
      path,
      'Where did the injury happen?',
      INJURY_PLACE,
      when(answered('Id10077')),
    ),
    selectOne(
      'doris_injury_legal_war',
      next(),
      path,
      'Did the injury come from police or legal action, or from war?',
      LEGAL_OR_WAR,
      when(answered('Id10077')),
    ),
  ]);
  // Dropping the last entry of the path moves these questions up to the enclosing section, so [a,
  // b] becomes [a]. slice makes a new array and leaves servicesPath as it was.
  after('Id10446', (servicesPath) => {
    // Outside the section on health services, which is not asked after a quick death from an injury.
    const path = servicesPath.slice(0, -1);
    // The amount comes before its unit because the unit's condition reads it: 3 opens the unit,
    // while 88 and 99 are codes without a unit and keep it closed. The type and reason of the
    // operation depend only on the first answer, so they are asked even when the time is not
    // known.
    return [
      selectOne(
        'doris_surgery_performed',
        next(),
        path,
        'Was an operation done before the death?',
        YES_NO_DK_REF,
        when(`not(${answered('Id10114')})`),
      ),
      checked(
        'doris_surgery_when',
        next(),
        path,
        'How long before the death was the operation? Enter the number first, then choose its unit. Enter 99 if not known, 88 if refused.',
        'integer',
        '. >= 0 or . = 88 or . = 99',
        'Enter a number, 88 if refused or 99 if not known',
        when(answered('doris_surgery_performed')),
      ),
      selectOne(
        'doris_surgery_when_unit',
        next(),
        path,
        '[Choose the unit of the number just entered.]',
        TIME_UNIT,
        when(
          `${answered('doris_surgery_performed')} and \${doris_surgery_when} != 88 and \${doris_surgery_when} != 99`,
        ),
      ),
      base('doris_surgery_type', next(), path, 'Which operation was it?', when(answered('doris_surgery_performed'))),
      base(
        'doris_surgery_reason',
        next(),
        path,
        'For what illness or condition was the operation done?',
        when(answered('doris_surgery_performed')),
      ),
    ];
  });
  // The first question has no condition, and only its "yes" opens the second.
  after('custom_medical_certificate_upload', (path) => [
    selectOne(
      'doris_autopsy_requested',
      next(),
      path,
      'Was an autopsy (post-mortem examination) requested?',
      YES_NO_DK_REF,
    ),
    selectOne(
      'doris_autopsy_findings',
      next(),
      path,
      'Were the findings of the autopsy made available?',
      YES_NO_DK_REF,
      when(answered('doris_autopsy_requested')),
    ),
  ]);
  // The same map of changes is returned on every call, while the insertions are built anew with
  // the numbers of that call.
  return { insertions, changes: WHO_CHANGES };
}
