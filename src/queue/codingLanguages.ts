// The languages in which a coder codes, and the other lines that the queue takes from the coding statistics.
import { checks } from '../coding/contracts/checks';
import type { WorkspaceTransport } from '../coding/workspaceApi';
import { t } from '../language/i18n';
import { isCount, isRecord, isText, type JsonObject } from '../lib/guards';
import type { TrainingQueue } from './queueRules';

/**
 * Only the first letter changes, so 'hindi' becomes 'Hindi'.
 */
export const languageLabel = (code: string): string =>
  code === 'unrecorded' ? t('languageUnrecorded') : code.charAt(0).toUpperCase() + code.slice(1);

/**
 * Without a list of the coder's own languages there is no line at all, not even for pending cases;
 * an empty list still gives a line, with the text for none.
 */
export function codingLanguageLines(stats: JsonObject | undefined): { mine: string; pending?: string } | undefined {
  const { mine, pending } = isRecord(stats?.languages) ? stats.languages : ({} as JsonObject);
  if (!Array.isArray(mine)) return undefined;
  const languages = mine.filter(isText).map(languageLabel).join(', ') || t('queueLanguagesNone');
  // Entries that are malformed or count zero are dropped one by one: hindi 3 and tamil 0 give
  // "Hindi 3".
  const counts = (Array.isArray(pending) ? pending : [])
    .filter(isRecord)
    .flatMap(({ language, count }) =>
      isText(language) && isCount(count) && count > 0 ? `${languageLabel(language)} ${count}` : [],
    )
    .join(' · ');
  // Spreading an empty string adds nothing, so without counts the pending key is absent, not
  // blank.
  return {
    mine: t('queueYourLanguages', { languages }),
    ...(counts && { pending: t('queuePendingByLanguage', { counts }) }),
  };
}

type Progress = { coded: number; total: number };
const isProgress = (value: unknown): value is Progress =>
  isRecord(value) && isCount(value.coded) && isCount(value.total);

export function trainingQueueCounts(
  stats: JsonObject | undefined,
): Partial<Record<TrainingQueue, Progress>> | undefined {
  const { standard, own } = isRecord(stats?.training_queues) ? stats.training_queues : ({} as JsonObject);
  // The own queue is reported only beside a valid standard one.
  return isProgress(standard) ? { standard, ...(isProgress(own) && { own }) } : undefined;
}

export interface LanguageChoice {
  code: string;
  name: string;
}

const isChoice = (value: unknown): value is LanguageChoice =>
  isRecord(value) && isText(value.code) && isText(value.name);

/**
 * Stricter than codingLanguageLines: one entry that is not text fails the whole list, under the
 * field name that the caller gives.
 */
function languagesIn(reply: unknown, field: string): string[] {
  const languages = isRecord(reply) && reply.languages;
  return Array.isArray(languages) && languages.every(isText) ? languages : checks.fail(field);
}

export async function getCodingLanguageChoices(request: WorkspaceTransport) {
  const field = 'profile.available_languages';
  const reply = await request('/api/v1/profile/');
  const offered = isRecord(reply) && reply.available_languages;
  if (!Array.isArray(offered)) return checks.fail(field);
  const mine = languagesIn(reply, 'profile.languages');
  if (!offered.every(isChoice)) return checks.fail(field);
  // Rebuilt from two fields, so whatever else the server sends with a language goes no further.
  return { mine, available: offered.map(({ code, name }) => ({ code, name })) };
}

export async function saveCodingLanguages(request: WorkspaceTransport, languages: string[]): Promise<string[]> {
  const reply = await request('/api/v1/profile/languages', { method: 'PATCH', json: { languages } });
  // The list comes from the reply, not from the argument, so the caller gets what the server says
  // it saved.
  return languagesIn(reply, 'profile.languages.save');
}
