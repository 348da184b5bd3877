// How good an interview's narrative is, rated by who codes it on the phone. A rating counts only for the very answers it
// was made for.
import type { StoreHandle } from '../../model/storeHandle';
import { getMeta, setMeta } from '../db/meta';
import { META } from '../db/metaKeys';

export const NARRATIVE_QA_FIELDS = [
  {
    key: 'length',
    label: 'Q1. Length of Narrative',
    options: [
      { value: 1, label: '< 3 sentences' },
      { value: 2, label: '3–5 sentences' },
      { value: 3, label: '> 5 sentences' },
    ],
  },
  {
    key: 'pos_symptoms',
    label: 'Q2. Number of Positive Symptoms',
    options: [
      { value: 1, label: '< 3 symptoms' },
      { value: 2, label: '3–5 symptoms' },
      { value: 3, label: '> 5 symptoms' },
    ],
  },
  {
    key: 'neg_symptoms',
    label: 'Q3. Presence of Negative Symptoms',
    options: [
      { value: 0, label: 'Absent' },
      { value: 1, label: 'Present' },
    ],
  },
  {
    key: 'chronology',
    label: 'Q4. Chronology of Events',
    options: [
      { value: 0, label: 'Cannot be established' },
      { value: 1, label: 'Can be established' },
    ],
  },
  {
    key: 'doc_review',
    label: 'Q5. Document Review',
    options: [
      { value: 0, label: 'Not present / Inconclusive' },
      { value: 1, label: 'Provides useful data' },
    ],
  },
  {
    key: 'comorbidity',
    label: 'Q6. Comorbidities / Risk Factors',
    options: [
      { value: 0, label: 'Not present' },
      { value: 1, label: 'Present' },
    ],
  },
] as const;

export const NARRATIVE_QA_MAX_SCORE = NARRATIVE_QA_FIELDS.reduce(
  (sum, { options }) => sum + Math.max(...options.map(({ value }) => value)),
  0,
);

export type NarrativeQaKey = (typeof NARRATIVE_QA_FIELDS)[number]['key'];
/** `cannot_grade` goes with 0 for every question. */
export type NarrativeQaAnswers = { cannot_grade: boolean } & Record<NarrativeQaKey, number>;

interface OfflineNqaRecord {
  answersHash: string;
  nqa: NarrativeQaAnswers;
}

const GOOD = 7;
const FAIR = 5;

export const nqaKey = (draftId: string): string => META.codingQuality + draftId;

function gradeOf(raw: unknown): number {
  if (typeof raw === 'number') return raw;
  return typeof raw === 'string' && /^[0-9]+$/.test(raw) ? Number(raw) : Number.NaN;
}

export function narrativeAnswers(raw: Record<string, unknown>): NarrativeQaAnswers {
  const cannotGrade = raw.cannot_grade === true;
  const grades = NARRATIVE_QA_FIELDS.map(({ key, options }) => {
    const grade = cannotGrade ? 0 : gradeOf(raw[key]);
    if (!cannotGrade && !options.some(({ value }) => value === grade)) throw new Error('offline_nqa_invalid');
    return [key, grade];
  });
  return { cannot_grade: cannotGrade, ...Object.fromEntries(grades) };
}

export function narrativeSaved(answers: NarrativeQaAnswers): {
  cannot_grade: boolean;
  values: Record<NarrativeQaKey, number>;
  score: number;
  rating: 'Cannot Grade' | 'Good' | 'Fair' | 'Poor';
} {
  const { cannot_grade, ...values } = answers;
  const score = Object.values(values).reduce((sum, value) => sum + value, 0);
  const rating = score >= GOOD ? 'Good' : score >= FAIR ? 'Fair' : 'Poor';
  return { cannot_grade, values, score, rating: cannot_grade ? 'Cannot Grade' : rating };
}

export async function getOfflineNqa(
  db: StoreHandle,
  draftId: string,
  answersHash: string,
): Promise<NarrativeQaAnswers | null> {
  const record = await getMeta<Partial<OfflineNqaRecord> | null>(db, nqaKey(draftId));
  if (!answersHash || record?.answersHash !== answersHash || typeof record.nqa !== 'object' || !record.nqa) return null;
  try {
    return narrativeAnswers(record.nqa);
  } catch {
    return null;
  }
}

/** The new rating also lets a coding be sent again that the server had refused. */
export async function saveOfflineNqa(
  db: StoreHandle,
  draftId: string,
  answersHash: string,
  nqa: NarrativeQaAnswers,
): Promise<void> {
  await setMeta(db, nqaKey(draftId), { answersHash, nqa } satisfies OfflineNqaRecord);
  await setMeta(db, META.codingRefused + draftId, null);
}

/** The rating's part of a submission; absent where nobody asks for one and none was made. */
export async function offlineQualityFields(
  db: StoreHandle,
  draftId: string,
  answersHash: string,
  required: boolean,
): Promise<{ narrative_qa?: NarrativeQaAnswers | null }> {
  const rated = required || (await getMeta(db, nqaKey(draftId))) !== undefined;
  return rated ? { narrative_qa: await getOfflineNqa(db, draftId, answersHash) } : {};
}
