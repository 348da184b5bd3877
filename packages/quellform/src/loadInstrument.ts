/** Loads the built-in questionnaire when it is first wanted; it is by far the largest part of the package. */
import type { LoadedLanguage } from './engine/translations';
import type { InstrumentDefinition } from './engine/types';

let loading: Promise<InstrumentDefinition> | undefined;

/** The default built-in questionnaire, loaded once per run; a failed load stays failed. */
export function loadWhoVa2022Instrument(): Promise<InstrumentDefinition> {
  loading ??= import('./who2022').then(({ whoVa2022Instrument }) => whoVa2022Instrument);
  return loading;
}

/** The built-in questionnaire is offered in English only, whatever locale is asked for. */
export async function loadWhoVa2022Language(_locale: string): Promise<LoadedLanguage> {
  return { locale: 'en', instrument: await loadWhoVa2022Instrument(), uiTranslations: {} };
}
