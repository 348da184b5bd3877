/** What the reference card shows of a SmartVA result, which may be any JSON value. */
import { recordOf } from '../../coding/icd11/certificate';
import { genderLabel } from '../../coding/icd11/certificateRules';
import { listOrEmpty } from '../../lib/guards';
import { joined } from '../../lib/joined';

/** SmartVA writes "NaN" for an empty cell. */
export function servedText(value: unknown): string {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
  return text === 'NaN' ? '' : text;
}

export const wholeNumberText = (text: string): string =>
  text.trim() !== '' && Number.isInteger(Number(text)) ? String(Number(text)) : text;

/** SmartVA gives a newborn's age as a fraction of a year, with every digit of the division. */
const shortened = (age: string) => (/^\d+\.\d{5,}$/.test(age) ? String(Number(Number(age).toFixed(3))) : age);

const DIAGNOSIS = 'Previous diagnosis of ';
const NARRATIVE_WORD = 'Open Response Word: ';
const AGE_BAND = 'Age quartile';

const textsOf = (value: unknown) => listOrEmpty(value).map(servedText).filter(Boolean);

export function smartVaSummary(value: unknown) {
  const result = recordOf(value);
  const symptoms = textsOf(result.symptoms);
  const after = (prefix: string) =>
    symptoms.filter((symptom) => symptom.startsWith(prefix)).map((symptom) => symptom.slice(prefix.length));
  const age = shortened(wholeNumberText(servedText(result.age)));
  return {
    noResult: result.no_result === true,
    demographics: joined([age && `${age} years`, genderLabel(servedText(result.gender))]),
    causes: listOrEmpty(result.causes)
      .map(recordOf)
      .filter(({ cause }) => servedText(cause) !== '')
      .map(({ rank, cause, likelihood, icd10, icd11, icd11_label }, at) => ({
        rank: [1, 2, 3].find((place) => place === Number(servedText(rank))) ?? at + 1,
        cause: servedText(cause),
        likelihood: servedText(likelihood),
        codes:
          servedText(icd10) &&
          `ICD-10 ${servedText(icd10)} · ICD-11 ${servedText(icd11_label) || servedText(icd11) || 'unavailable'}`,
      })),
    keySymptoms: [...new Set(textsOf(result.key_symptoms))],
    diagnoses: after(DIAGNOSIS),
    narrativeWords: after(NARRATIVE_WORD),
    otherSymptoms: symptoms.filter(
      (symptom) => ![DIAGNOSIS, NARRATIVE_WORD, AGE_BAND].some((prefix) => symptom.startsWith(prefix)),
    ),
  };
}
