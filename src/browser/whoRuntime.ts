/** The questionnaire's engine and form for the browser front end; loaded when an interview is first opened. */
import * as runtime from '@corvelle/quellform/browser';

export const core = runtime;
export const web = runtime;
