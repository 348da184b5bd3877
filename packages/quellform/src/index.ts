/** The questionnaire engine with the built-in WHO 2022 questionnaire. */
export * from './surface';
export { createWhoVa2022Instrument, whoVa2022Instrument } from './who2022';
