import * as engine from '@corvelle/quellform/surface';

/** The questionnaire engine, asked for in the same way as from the browser front end's loader, which must fetch it. */
export const loadWhoCoreRuntime = async (): Promise<typeof engine> => engine;
