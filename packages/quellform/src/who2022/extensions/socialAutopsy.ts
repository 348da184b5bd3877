/** The social autopsy: what kept the family from care, the way to the facilities, and how long each step took. */
import type { LocalizedText, QuestionRecord, SectionRecord } from '../../engine/types';
import { base, type ChoiceList, choiceRecords, expression, type NextOrder, selectOne } from '../questions';

const YES_NO: ChoiceList = {
  name: 'YES_NO',
  choices: [
    ['yes', 'Yes'],
    ['no', 'No'],
  ],
};

/**
 * The third code is DK in capitals, unlike the dk of other lists, and a condition must match it
 * exactly. The follow-ups below test for "yes", so DK skips them just as "no" does.
 */
const YES_NO_DK: ChoiceList = {
  name: 'YES_NO_DK',
  choices: [
    ['yes', 'Yes'],
    ['no', 'No'],
    ['DK', "Doesn't Know"],
  ],
};

const INSURANCE: ChoiceList = {
  name: 'sas01',
  choices: [
    ['1', 'Private Cashless'],
    ['2', 'Private Reimbursement'],
    ['3', 'Ayushman Bharat'],
    ['4', 'State/Central Government'],
    ['5', 'Employee based(ESI/CGHS/Others)'],
    ['6', 'None'],
  ],
};

/**
 * Code 6 opens the question on other reasons, so renumbering this list would break that condition.
 * The same holds for the "Others" codes in the lists for consultation, place of death and
 * transport.
 */
const REASONS_AGAINST_CARE: ChoiceList = {
  name: 'sas02',
  choices: [
    ['1', 'Died very soon'],
    ['2', 'Financial barrier'],
    ['3', 'Lack of transport'],
    ['4', 'Lack of people to help'],
    ['5', 'Health facility too far'],
    ['6', 'Others'],
  ],
};

const FIRST_CONSULTATION: ChoiceList = {
  name: 'sas03',
  choices: [
    ['1', 'Home visit by physician'],
    ['2', 'Individual Practitioner'],
    ['3', 'Small hospital'],
    ['4', 'Medium Hospital'],
    ['5', 'Large hospital (Government/private medical colleges)'],
    ['6', 'Others'],
  ],
};

const PLACE_OF_DEATH: ChoiceList = {
  name: 'sas04',
  choices: [
    ['1', 'Home'],
    ['2', 'HCF'],
    ['3', 'In transit'],
    ['4', 'Others'],
  ],
};

const TRANSPORT: ChoiceList = {
  name: 'sas05',
  choices: [
    ['1', 'Govt Ambulance'],
    ['2', 'Non- Govt Ambulance'],
    ['3', 'Own Motor Vehicle'],
    ['4', 'Own non-motor vehicle'],
    ['5', 'Hired Motor Vehicle'],
    ['6', 'Hired non-motor vehicle'],
    ['7', 'Physically carried'],
    ['8', 'Others'],
  ],
};

const REFERRAL_TRANSPORT: ChoiceList = {
  name: 'sas06',
  choices: [
    ['1', 'Govt Ambulance'],
    ['2', 'Non- Govt Ambulance'],
    ['3', 'Own Motor Vehicle'],
    ['4', 'Own non-motor vehicle'],
    ['5', 'Physically carried'],
    ['6', 'Not Applicable'],
  ],
};

const REFERRAL_REASONS: ChoiceList = {
  name: 'sas07',
  choices: [
    ['1', 'Lack of facility'],
    ['2', 'Specialist not available'],
    ['3', 'Financial constraints'],
    ['4', 'Patient/family decision'],
  ],
};

/**
 * The code na closes the amount question that follows the unit.
 */
const TIME_UNITS: ChoiceList = {
  name: 'sa_tu',
  choices: [
    ['minutes', 'Minutes'],
    ['hours', 'Hours'],
    ['days', 'Days'],
    ['na', 'Not Applicable'],
  ],
};

const HOSPITAL_SIZES =
  'Small hospital: fewer than 30 beds, such as a small nursing home or clinic. Medium hospital: 30 to 200 beds, such as a polyclinic. Large hospital: 200 beds or more, such as a corporate hospital or a medical college.';

/**
 * The number is the one printed in the label, and the field names are one higher: step 12 is
 * stored in sa_tu13 and sa13.
 */
interface Step {
  number: number;
  span: string;
  amount: string;
  hints?: { unit: string; amount: string };
}

/**
 * The numbers continue from question 11 in the list below, so a question added there means
 * renumbering here, which also renames the stored fields. The last step is counted from the
 * decision to seek care and not from the first sign of illness, which is why it alone has hints.
 */
const STEPS: Step[] = [
  {
    number: 12,
    span: 'Time until the decision to seek health care',
    amount: 'How long after the first sign of illness was the decision made to seek health care',
  },
  {
    number: 13,
    span: 'Time until transport was arranged',
    amount: 'How long after the first sign of illness was transport arranged',
  },
  {
    number: 14,
    span: 'Time until the patient reached the first health care facility or physician',
    amount: 'How long after the first sign of illness did the patient reach the first facility or physician',
  },
  {
    number: 15,
    span: 'Time until a doctor attended the patient',
    amount: 'How long after the first sign of illness did a doctor attend the patient',
  },
  {
    number: 16,
    span: 'Time until treatment began or the patient was referred to a higher centre',
    amount: 'How long after the first sign of illness did treatment begin, or was the patient referred',
  },
  {
    number: 17,
    span: 'Time until the patient reached the facility where the death happened',
    amount: 'How long after the first sign of illness did the patient reach the facility where the death happened',
  },
  {
    number: 18,
    span: 'Time until the death',
    amount: 'How long did it take until the death',
    hints: {
      unit: 'The whole time from the decision to seek care until the death',
      amount: 'Enter the whole time from the decision to seek care until the death',
    },
  },
];

/** Asks for the unit of a time span first and then, unless it does not apply, for the amount in that unit. */
function chronologyStep(step: Step, sectionPath: string[], next: NextOrder): QuestionRecord[] {
  const unit = `sa_tu${step.number + 1}`;
  // A reference left for the form to fill in, so that the amount question shows the unit just
  // chosen.
  const shownUnit = `(in \${${unit}})`;
  // Returns an empty object when there is no text, so spreading it adds no hint key.
  const hint = (text: string | undefined): { hint?: LocalizedText } =>
    text === undefined ? {} : { hint: { en: text } };
  // The unit must come first, because the amount's label and condition both read it. The amount
  // stays hidden while the unit is empty or is "na" in any mix of capitals. The pattern takes one
  // to three digits but not all zeros: 5, 007 and 999 pass, while 0, 000 and 1000 fail.
  return [
    selectOne(unit, next(), sectionPath, `${step.number}. ${step.span}`, TIME_UNITS, {
      required: true,
      ...hint(step.hints?.unit),
    }),
    base(`sa${step.number + 1}`, next(), sectionPath, `${step.number}.1. ${step.amount}? ${shownUnit}`, {
      required: true,
      // Opens the phone's number pad.
      appearance: 'numbers',
      relevant: expression(['na', 'Na', 'nA', 'NA', ''].map((none) => `\${${unit}} != "${none}"`).join(' and ')),
      constraint: expression("regex(.,'^(?!0{1,3}$)\\d{1,3}$')"),
      constraintMessage: { en: 'Kindly enter a valid 1 to 3 digit number.' },
      ...hint(step.hints && `${step.hints.amount} ${shownUnit}`),
    }),
  ];
}

const required = { required: true };
/**
 * Also marks the question as required, which here means that it must be answered once its
 * condition shows it.
 */
const when = (condition: string) => ({ required: true, relevant: expression(condition) });

/**
 * Sets no condition and no required flag, so it can be spread together with when() without either
 * overwriting the other.
 */
const several = (list: ChoiceList): Partial<QuestionRecord> => ({
  sourceType: `select_multiple ${list.name}`,
  dataType: 'string[]',
  control: 'multipleChoice',
  listName: list.name,
  choices: choiceRecords(list.choices),
});

const CARE_SOUGHT = "selected(${sa02}, 'yes')";

/**
 * The questions come back as one flat list, tied to their sections only by path. The last name in
 * each path must therefore match a section declared at the end of this function.
 */
export function socialAutopsy(groupPath: string[], groupParent: string, next: NextOrder) {
  const path = (section: string) => [...groupPath, 'socialautopsy', section];
  const home = path('socioeconomic');
  const way = path('reachinghealthcare');
  const times = path('eventchronology');
  // Position in this array sets the order, not the field names: sa06 comes before sa02, and sa08
  // comes last among the travel questions. Follow-ups form chains. "No" to sa02 opens sa03, whose
  // code 6 opens sa04. "Yes" to sa10 opens sa11 and sa12, and "yes" to sa12 opens sa08. A
  // condition reads an answer placed earlier in the list, so keep each follow-up after the
  // question it depends on.
  const questions: QuestionRecord[] = [
    selectOne('sa01', next(), home, '1. What health insurance did the deceased have?', INSURANCE, required),
    selectOne('sa06', next(), home, '2. Where did the death happen?', PLACE_OF_DEATH, required),
    base('sa06_a', next(), home, '2.1 Which other place was it?', when("selected(${sa06}, '4')")),
    selectOne(
      'sa02',
      next(),
      home,
      '3. Did anybody seek health care for the illness that led to the death?',
      YES_NO,
      required,
    ),
    base('sa03', next(), home, '4. What kept the family from seeking care, or from following the advice?', {
      ...several(REASONS_AGAINST_CARE),
      ...when("selected(${sa02}, 'no')"),
    }),
    base('sa04', next(), home, '4.1 What were the other reasons?', when("selected(${sa03}, '6')")),
    selectOne('sa05', next(), home, '5. Where was the first consultation?', FIRST_CONSULTATION, {
      ...when(CARE_SOUGHT),
      hint: { en: HOSPITAL_SIZES },
    }),
    base('sa05_a', next(), home, '5.1 What other kind of consultation was it?', when("selected(${sa05}, '6')")),
    selectOne(
      'sa07',
      next(),
      way,
      '6. How did the patient get from home to a health care facility (HCF)?',
      TRANSPORT,
      required,
    ),
    base('sa07_a', next(), way, '6.1 What other transport was it?', when("selected(${sa07}, '8')")),
    base('sa09', next(), way, '7. To how many health care facilities was the patient taken?', {
      ...required,
      sourceType: 'integer',
      dataType: 'number',
      control: 'integer',
      constraint: expression('. >= 0 and . < 100'),
      constraintMessage: {
        en: 'The number of HCF the patient was taken can only range between 0 to 99 (both included).',
      },
    }),
    selectOne('sa10', next(), way, '8. Was the patient referred to another facility?', YES_NO_DK, required),
    base('sa11', next(), way, '9. Why was the patient referred?', {
      ...several(REFERRAL_REASONS),
      ...when("selected(${sa10}, 'yes')"),
    }),
    selectOne(
      'sa12',
      next(),
      way,
      '10. Did the patient go to the facility named in the referral?',
      YES_NO_DK,
      when("selected(${sa10}, 'yes')"),
    ),
    selectOne(
      'sa08',
      next(),
      way,
      '11. How did the patient get to that facility?',
      REFERRAL_TRANSPORT,
      when("selected(${sa12}, 'yes')"),
    ),
    base(
      'sa_note',
      next(),
      times,
      '[Count each time below from the first sign of illness, unless it says otherwise. Choose the unit, then the number. For more than 999 days enter 999 days.]',
      { sourceType: 'note', dataType: 'none', control: 'note' },
    ),
    ...STEPS.flatMap((step) => chronologyStep(step, times, next)),
  ];
  // Draws from the same counter as the questions, and as the array above is already built, every
  // section is numbered after all of them.
  const section = (name: string, label: string, parent: string, relevant?: string): SectionRecord => ({
    name,
    sourceRow: 0,
    order: next(),
    label: { en: label },
    ageGroup: 'ALL',
    parent,
    ...(relevant && { relevant: expression(relevant) }),
  });
  // The last two sections open only when care was sought, so their required questions do not hold
  // up a family that sought none. The socioeconomic section must stay free of that condition,
  // because it contains sa02, the answer the condition reads.
  const sections = [
    section('socialautopsy', 'Social Autopsy Questionnaire', groupParent),
    section('socioeconomic', 'Socio Economic Details', 'socialautopsy'),
    section('reachinghealthcare', 'Reaching health care facility (HCF)', 'socialautopsy', CARE_SOUGHT),
    section('eventchronology', 'Event Chronology', 'socialautopsy', CARE_SOUGHT),
  ];
  return { questions, sections };
}
