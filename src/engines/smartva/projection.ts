// SmartVA's answer for one case as the record that the workspace's SmartVA card shows.
import { isRecord, isText, type JsonObject } from '../../lib/guards';
import { ICD10_TO_ICD11, SMARTVA_CAUSE_MAP } from './causeMaps';

type Field = string | null;

/** The engine check compares this as JSON text, so the order of the properties is fixed. */
export type SmartVaProjection = {
  /**
   * Set only when the engine answered with zero cases. The other properties are still there, so
   * readers need no second shape.
   */
  no_result?: true;
  age: Field;
  gender: Field;
  key_symptoms: Field[];
  causes: { rank: number; cause: Field; icd10: Field; icd11: Field; icd11_label: Field; likelihood: Field }[];
  symptoms: string[];
  module: Field;
  cause34: Field;
  icd10: Field;
};

const RANKS = [1, 2, 3];

/**
 * Finite numbers become text, so 62 gives '62'. Other types become null, as does "NaN" in any
 * letter case once trimmed, so ' NaN' and true both give null.
 */
function fieldOf(value: unknown): Field {
  const text = isText(value) || Number.isFinite(value) ? String(value).trim() : '';
  return text === '' || text.toLowerCase() === 'nan' ? null : text;
}

/** The keys come from the engine: "constructor" must find nothing. */
const ownEntry = <Value>(table: Record<string, Value> | undefined, key: Field): Value | undefined =>
  table && key !== null && Object.hasOwn(table, key) ? table[key] : undefined;

function project(prediction: JsonObject): SmartVaProjection {
  const field = (name: string) => fieldOf(prediction[name]);
  // An unknown module leaves this undefined. The cause lookups below then find nothing, and the
  // cause names are kept without codes.
  const codes = ownEntry(SMARTVA_CAUSE_MAP.by_module, field('module'));
  return {
    age: field('age'),
    gender: field('sex'),
    key_symptoms: RANKS.map((rank) => field(`key_symptom${rank}`)),
    causes: RANKS.map((rank) => {
      const cause = field(`cause${rank}`);
      // The lookup is a chain from cause to ICD-10 to ICD-11, and a miss makes each later step
      // null. For an adult, "Other Non-communicable Diseases" gives UU1, which has no ICD-11
      // entry, so icd11 stays null.
      const icd10 = ownEntry(codes, cause) ?? null;
      const { icd11 = null, icd11_label = null } = ownEntry(ICD10_TO_ICD11.by_icd10, icd10) ?? {};
      return { rank, cause, icd10, icd11, icd11_label, likelihood: field(`likelihood${rank}`) };
    }),
    symptoms: (field('all_symptoms') ?? '')
      .split(';')
      .map((symptom) => symptom.trim())
      .filter(Boolean),
    module: field('module'),
    cause34: field('cause34'),
    icd10: field('icd10'),
  };
}

export function projectSmartVaResult(answer: unknown): SmartVaProjection {
  if (!isRecord(answer)) throw new TypeError('SmartVA result must be an object.');
  const { total_vas, predictions } = answer;
  // Two conditions work together: the count must equal the list's length, and the length may be at
  // most 1. Two cases with two predictions agree but are refused, while zero cases with an empty
  // list pass on to the next step.
  if (!Array.isArray(predictions) || predictions.length !== total_vas || predictions.length > 1) {
    throw new TypeError('SmartVA result must contain exactly one prediction.');
  }
  // Projecting an empty prediction still yields three ranked causes with null fields and an empty
  // symptom list.
  if (predictions.length === 0) return { no_result: true, ...project({}) };
  if (!isRecord(predictions[0])) throw new TypeError('SmartVA prediction must be an object.');
  return project(predictions[0]);
}

export function smartVaCacheKey(
  provenance: Record<'draftId' | 'answersSha' | 'effectiveOptionsDigest' | 'engineVersion', string>,
): string {
  // Values are checked trimmed but used untrimmed, so a difference in surrounding spaces makes a
  // different key.
  for (const [name, value] of Object.entries(provenance)) {
    if (!isText(value) || !value.trim()) throw new TypeError(`SmartVA ${name} is required for cache provenance.`);
  }
  const { draftId, answersSha, effectiveOptionsDigest, engineVersion } = provenance;
  // A JSON array keeps the borders between the values: "a" and "bc" can't give the same key as
  // "ab" and "c". The order is fixed here, whatever the order of the caller's properties.
  return JSON.stringify([draftId, answersSha, effectiveOptionsDigest, engineVersion]);
}
