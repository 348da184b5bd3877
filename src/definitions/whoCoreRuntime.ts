import * as engine from '@corvelle/quellform/surface';

/** The questionnaire engine. On the phone it is part of the app; the browser front end loads it when it is needed. */
export const loadWhoCoreRuntime = async (): Promise<typeof engine> => engine;
