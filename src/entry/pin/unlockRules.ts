/*
 * Chooses the texts for a wrong PIN and for a failed deletion of a profile, and compares a typed
 * word with the expected one.
 */
import { ProfileDeleteRefusedError } from '../../accounts/profileDeletion';
import { t } from '../../language/i18n';
import { ApiError } from '../../model/errors';
import { FREE_PIN_ATTEMPTS, WARN_AFTER_FAILURES } from '../../store/db/storeKeys';
import { genericFailure } from './genericFailure';

/**
 * The attempts left are named only between the two limits, so `left` never falls to 0.
 */
export const wrongPinText = (failures: number): string =>
  failures >= WARN_AFTER_FAILURES && failures < FREE_PIN_ATTEMPTS
    ? t('pinWrongWarn', { left: FREE_PIN_ATTEMPTS - failures })
    : t('pinWrong');

/** Whether the user typed the word that confirms a loss. */
export const isWord = (typed: string, word: string): boolean => typed.trim().toLowerCase() === word.toLowerCase();

export function deletionErrorText(error: unknown): string {
  const refusedHere = error instanceof ProfileDeleteRefusedError;
  // Tested before the status, so that unsent work reported by the server reads like a refusal made
  // on the phone, even if it comes with a 409.
  if (refusedHere || (error instanceof ApiError && error.code === 'unsent_work')) return t('profileDeleteRefused');
  const refusedThere = error instanceof ApiError && (error.status === 400 || error.status === 409);
  return refusedThere ? t('profileDeleteServerRefused') : genericFailure(error);
}
