// Fits a definition to one project: the languages in which it is narrated and conducted there.
import type { ChoiceRecord, InstrumentDefinition } from '@corvelle/quellform/surface';
import { FormDefinitionError, filled } from './definitionIdentity';

export interface InterviewLanguage {
  code?: string | null | undefined;
  label?: string | null | undefined;
}

/** What speakers call their language; shown beside its English name. */
const NATIVE_NAMES: Record<string, string> = {
  assamese: 'অসমীয়া',
  bangla: 'বাংলা',
  gujarati: 'ગુજરાતી',
  hindi: 'हिन्दी',
  kannada: 'ಕನ್ನಡ',
  malayalam: 'മലയാളം',
  marathi: 'मराठी',
  odia: 'ଓଡ଼ିଆ',
  punjabi: 'ਪੰਜਾਬੀ',
  tamil: 'தமிழ்',
  telugu: 'తెలుగు',
  urdu: 'اردو',
};

function setChoices(
  definition: InstrumentDefinition,
  name: string,
  change: (choices: ChoiceRecord[]) => ChoiceRecord[],
) {
  const question = definition.questions.find((candidate) => candidate.name === name);
  if (!question) return;
  question.choices = change([...(question.choices ?? [])]);
  if (question.validation) {
    question.validation = { ...question.validation, choiceValues: question.choices.map(({ value }) => value) };
  }
}

export function addInterviewLanguages(
  definition: InstrumentDefinition,
  languages: readonly InterviewLanguage[] = [],
  question = 'language',
): void {
  setChoices(definition, question, (choices) => {
    const english = choices.some(({ value }) => value === 'en');
    for (const { code, label } of languages) {
      if (!filled(code) || (english && code === 'english') || choices.some(({ value }) => value === code)) continue;
      const native = Object.hasOwn(NATIVE_NAMES, code) ? { [code]: NATIVE_NAMES[code] ?? null } : {};
      choices.push({ value: code, label: { en: label || code, ...native }, sourceRow: 0 });
    }
    return choices;
  });
}

/** A copy of the definition for one project; the caller compiles it. */
export function prepareProjectInstrument(
  { definition, isBuiltIn = false }: { readonly definition: InstrumentDefinition; readonly isBuiltIn?: boolean },
  narrationLanguageCodes: readonly string[],
  interviewLanguages: readonly InterviewLanguage[] = [],
): InstrumentDefinition {
  if (!Array.isArray(narrationLanguageCodes) || !narrationLanguageCodes.every(filled)) {
    throw new FormDefinitionError('invalid_narration_languages');
  }
  const copy = JSON.parse(JSON.stringify(definition)) as InstrumentDefinition;
  // The built-in questionnaire lists a few languages only; families may speak others.
  if (isBuiltIn) {
    const named = narrationLanguageCodes.map((code) => interviewLanguages.find((one) => one.code === code) ?? { code });
    addInterviewLanguages(copy, named, 'narr_language');
  }
  setChoices(copy, 'narr_language', (choices) => {
    // A server may leave it to the questionnaire.
    if (narrationLanguageCodes.length === 0) return choices;
    const kept = choices.filter(({ value }) => narrationLanguageCodes.includes(value));
    if (kept.length === 0) throw new FormDefinitionError('invalid_narration_languages');
    return kept;
  });
  addInterviewLanguages(copy, interviewLanguages);
  return copy;
}
