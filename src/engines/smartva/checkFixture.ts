// Three made-up interviews with the results that the expected build of the SmartVA engine gives for them.
import type { SmartVaOptions } from '../../coding/smartvaOptions';
import type { SmartVaProjection } from './projection';

/**
 * One interview with the answer that is expected for it. `judge` in engineCheck.ts compares both
 * `expected` and `all_symptoms`.
 */
export interface SmartVaFixtureCase {
  id: string;
  input: Record<string, string>;
  expected: SmartVaProjection;
  /**
   * The first prediction's symptom text exactly as the engine joins it, so even a changed
   * separator counts as a mismatch.
   */
  all_symptoms: string;
}

export interface SmartVaCheckFixture {
  schema_version: 1;
  /** `source_mapping` says which tables the expectations come from. */
  source: { source_mapping: string; engine_version: string };
  options: SmartVaOptions;
  /**
   * The tuple type promises at least one case, which the warm repeat needs when it takes the first
   * one.
   */
  cases: [SmartVaFixtureCase, ...SmartVaFixtureCase[]];
}

/**
 * What differs from case to case; `fixtureCase` derives the rest. `first` is the top cause and
 * also supplies `cause34` and `icd10`.
 */
interface Expectation {
  age: string;
  keySymptom: string;
  first: Record<'cause' | 'icd10' | 'icd11' | 'icd11_label' | 'likelihood', string>;
  symptoms: string[];
}

/**
 * Fills ranks 2 and 3. The nulls are written out because the results are compared as JSON text,
 * where a missing key and a null one differ.
 */
const NO_CAUSE = { cause: null, icd10: null, icd11: null, icd11_label: null, likelihood: null };

/**
 * The order of the keys in `expected` and in each cause matters, since `judge` compares JSON
 * strings. `id` doubles as the expected module name, so it can't be chosen freely. The answers of
 * a case are spread after the shared ones and would win over them.
 */
const fixtureCase = (
  id: string,
  ageAnswer: Record<string, string>,
  answers: Record<string, string>,
  { age, keySymptom, first, symptoms }: Expectation,
): SmartVaFixtureCase => ({
  id,
  input: {
    sid: `SYNTHETIC-${id}`,
    Id10013: 'yes',
    Id10019: 'male',
    ...ageAnswer,
    Id10147: 'yes',
    Id10148: '14',
    ...answers,
  },
  expected: {
    age,
    gender: '1',
    key_symptoms: [keySymptom, null, null],
    causes: [first, NO_CAUSE, NO_CAUSE].map((cause, index) => ({ rank: index + 1, ...cause })),
    symptoms,
    module: id,
    cause34: first.cause,
    icd10: first.icd10,
  },
  all_symptoms: symptoms.join('; '),
});

/**
 * The inputs go to `createSmartVaRequest` without `cleanSmartVaInput`, so they must already be
 * texts under column names that it accepts. Expected ages are in years: the neonate's 7 days are 7
 * / 365 = 0.019178082191780823. A symptom listed twice is meant literally, because repeats count
 * in the comparison. `engine_version` is compared only in the final report.
 */
export const SMARTVA_CHECK_FIXTURE: SmartVaCheckFixture = {
  schema_version: 1,
  source: { source_mapping: 'packages/practice-engines/src/smartva', engine_version: 'practice-1' },
  options: { country: 'IND', hiv: true, malaria: true, hce: true, freetext: true },
  cases: [
    fixtureCase(
      'adult',
      { ageInYears: '62' },
      { Id10134: 'yes' },
      {
        age: '62',
        keySymptom: 'Previous diagnosis of Diabetes',
        first: {
          cause: 'Diabetes',
          icd10: 'E14',
          icd11: '5A14',
          icd11_label: '5A14 — Diabetes mellitus, type unspecified',
          likelihood: 'Likely',
        },
        symptoms: [
          'Age greater than 49 years',
          'Previous diagnosis of Diabetes',
          'Fever',
          'Age quartile: 49 to 64 years',
        ],
      },
    ),
    fixtureCase(
      'child',
      { ageInYears: '4' },
      { Id10267: 'yes' },
      {
        age: '4',
        keySymptom: 'Hair changed in color to a reddish or yellowish color',
        first: {
          cause: 'AIDS',
          icd10: 'B24',
          icd11: '1C62.1',
          icd11_label: '1C62.1 — HIV disease clinical stage 2 without mention of tuberculosis or malaria',
          likelihood: 'Possible',
        },
        symptoms: [
          'Age greater than 2 years',
          'Age quintile: 3 to 6 years',
          'Age greater than 300 days',
          'Fever',
          'Hair changed in color to a reddish or yellowish color',
        ],
      },
    ),
    fixtureCase(
      'neonate',
      { ageInDaysNeonate: '7' },
      { Id10159: 'yes', Id10286: 'yes' },
      {
        age: '0.019178082191780823',
        keySymptom: 'Became lethargic after a period of normal activity',
        first: {
          cause: 'Neonatal Pneumonia',
          icd10: 'P23',
          icd11: 'KB24',
          icd11_label: 'KB24 — Congenital pneumonia',
          likelihood: 'Likely',
        },
        symptoms: [
          'Age greater than 3 days',
          'Age greater than 3 days',
          'Age quartile: 2+ days old',
          "Mark the baby's age at the time of death.",
          "Wasn't delivered by a medical professional",
          'Difficulty breathing',
          'Became lethargic after a period of normal activity',
        ],
      },
    ),
  ],
};

/**
 * Ids in the order in which the check runs them; the extra warm run, `adult-warm`, isn't among
 * them.
 */
export const SMARTVA_ENGINE_CHECK_CASES: string[] = SMARTVA_CHECK_FIXTURE.cases.map(({ id }) => id);
