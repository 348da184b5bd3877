// Adds up the weights of an interview's symptoms for each cause, and ranks the causes that pass a threshold.
import { type AgeModule, DAYS_PER_YEAR, labelsOf, numberOf, symptomsOf } from './symptoms';
import { CAUSES, type Cause } from './weights';

export interface ScoreRequest {
  input: Record<string, string>;
  options: { hiv: boolean; malaria: boolean; hce: boolean; freetext: boolean };
}

const MODULES: AgeModule[] = ['adult', 'child', 'neonate'];
/** The least score for each word; a cause below the last gets no rank. */
const LIKELIHOODS: [number, string][] = [
  [14, 'Very Likely'],
  [8, 'Likely'],
  [6.5, 'Somewhat Likely'],
  [5, 'Possible'],
];
const HIV_BONUS = 1.5;
const RANKS = 3;
const UNDETERMINED = { name: 'Undetermined', icd10: 'R99' };
const SEXES: Record<string, number> = { male: 1, female: 2 };

/** The columns that can hold the age, the most exact first, each with its unit in days. */
const AGE_COLUMNS = Object.entries({
  ageInDays: 1,
  ageInDaysNeonate: 1,
  age_neonate_days: 1,
  age_neonate_hours: 1 / 24,
  age_child_days: 1,
  age_child_months: DAYS_PER_YEAR / 12,
  age_child_years: DAYS_PER_YEAR,
  age_adult: DAYS_PER_YEAR,
  ageInYears: DAYS_PER_YEAR,
});

/** Every label that a result can hold, in code-point order. */
export const SYMPTOM_LABELS: readonly string[] = [...new Set(MODULES.flatMap(labelsOf))].sort();

const ageInDays = (answers: Record<string, string>): number =>
  AGE_COLUMNS.map(([name, unit]) => numberOf(answers[name]) * unit).find((days) => days >= 0) ?? Number.NaN;

function moduleOf(days: number, ageGroup: string | undefined): AgeModule | undefined {
  if (Number.isNaN(days)) return MODULES.find((name) => name === ageGroup);
  return days < 28 ? 'neonate' : days < 12 * DAYS_PER_YEAR ? 'child' : 'adult';
}

function judge({ name, icd10, weights, risesWithHiv }: Cause, symptoms: string[], hiv: boolean) {
  const weightOf = (symptom: string) => weights[symptom] ?? 0;
  const score = symptoms.reduce((sum, symptom) => sum + weightOf(symptom), hiv && risesWithHiv ? HIV_BONUS : 0);
  const [keySymptom] = [...symptoms].sort((one, other) => weightOf(other) - weightOf(one));
  return { name, icd10, score, keySymptom, likelihood: LIKELIHOODS.find(([least]) => score >= least)?.[1] };
}

/** An interview without consent, or without any age, is not scored. */
export function scoreInterview({ input: answers, options: { hiv, malaria, hce, freetext } }: ScoreRequest) {
  const days = ageInDays(answers);
  const module = moduleOf(days, answers.age_group);
  if (!module || answers.Id10013 === 'no') return { total_vas: 0, predictions: [] };

  const symptoms = symptomsOf(module, { answers, days, hce, freetext });
  const possible = { female: answers.Id10019 !== 'male', malaria };
  const ranked = CAUSES[module]
    .filter(({ needs }) => !needs || possible[needs])
    .map((cause) => judge(cause, symptoms, hiv))
    .filter(({ likelihood }) => likelihood)
    .sort((one, other) => other.score - one.score)
    .slice(0, RANKS);
  const { name, icd10 } = ranked[0] ?? UNDETERMINED;
  const years = days / DAYS_PER_YEAR;

  const prediction: Record<string, string | number | undefined> = {
    sid: answers.sid,
    age: years < 1 ? years : numberOf(answers.ageInYears) || Math.floor(years),
    sex: SEXES[answers.Id10019 ?? ''],
    cause1: name,
    all_symptoms: symptoms.join('; '),
    module,
    cause34: name,
    icd10,
  };
  for (const [index, cause] of ranked.entries()) {
    prediction[`cause${index + 1}`] = cause.name;
    prediction[`likelihood${index + 1}`] = cause.likelihood;
    prediction[`key_symptom${index + 1}`] = cause.keySymptom;
  }
  return { total_vas: 1, predictions: [prediction] };
}
