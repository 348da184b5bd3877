import type { InstrumentDefinition } from '@corvelle/quellform/surface';

/** The questionnaire that the app carries. It is large, so it is loaded when it is first asked for. */
export async function builtInQuestionnaire(extensions: readonly string[]): Promise<InstrumentDefinition> {
  const { createWhoVa2022Instrument } = await import('@corvelle/quellform/who2022');
  return createWhoVa2022Instrument([...extensions]);
}
