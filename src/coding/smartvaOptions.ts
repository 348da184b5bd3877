// What SmartVA has to know of the place of death. Frozen with each interview, so that a result computed later still refers
// to the options under which the interview was made. Snapshots are compared and hashed as JSON text: the order of their
// members is part of them.

import { isRecord } from '../lib/guards';

export interface SmartVaOptions {
  country: string;
  /** High mortality from HIV/AIDS. */
  hiv: boolean;
  /** High mortality from malaria. */
  malaria: boolean;
  /** Use the questions on health care. */
  hce: boolean;
  /** Use the words of the narrative. */
  freetext: boolean;
}

export interface SmartVaOptionsSnapshot {
  schemaVersion: 1;
  /** The server's form, or the instrument code of an interview without a server. */
  formId: string;
  /** The server's time of the form, or the instrument's version. */
  formUpdatedAt: string;
  options: SmartVaOptions;
  optionsDigest: string;
  /** Built from the interview's own answers. */
  source?: 'interview';
}

const DIGEST = /^sha256:[0-9a-f]{64}$/i;

export const isOptionsDigest = (value: unknown): value is string => typeof value === 'string' && DIGEST.test(value);
const isNotBlank = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

export const isSmartVaOptions = (value: unknown): value is SmartVaOptions =>
  isRecord(value) &&
  isNotBlank(value.country) &&
  [value.hiv, value.malaria, value.hce, value.freetext].every((flag) => typeof flag === 'boolean');

export const isSmartVaOptionsSnapshot = (value: unknown): value is SmartVaOptionsSnapshot =>
  isRecord(value) &&
  value.schemaVersion === 1 &&
  isNotBlank(value.formId) &&
  isNotBlank(value.formUpdatedAt) &&
  isSmartVaOptions(value.options) &&
  isOptionsDigest(value.optionsDigest);
