// How the questionnaire was set up when an interview was started. Kept with the draft, so that the interview reads the
// same to its end, whatever the project changes meanwhile.

import { isSmartVaOptionsSnapshot, type SmartVaOptionsSnapshot } from '../../coding/smartvaOptions';
import { firstInterviewLocale, isLocaleCode } from '../../language/i18n';
import { isRecord } from '../../lib/guards';
import type { ReferenceProject } from '../../model/referenceData';
import { META } from '../../store/db/metaKeys';

export interface DraftConfig {
  projectId: string;
  /** Questionnaire language. */
  locale: string;
  enabledExtensions: string[];
  instrumentCode: string;
  /** Of the translation into `locale`. */
  translationVersion?: number | undefined;
  /** Shown before the first section. */
  intakeNote?: string | null | undefined;
  /** Missing: not decided yet. Null: decided, there are none. A snapshot stays for the life of the draft. */
  smartva?: SmartVaOptionsSnapshot | null;
}

const DEFAULT_INSTRUMENT_CODE = 'WHO_2022_VA';

export const draftConfigKey = (draftId: string): string => META.draftConfig + draftId;

const isOptional = (value: unknown, type: 'number' | 'string') => value === undefined || typeof value === type;

export const isDraftConfig = (value: unknown): value is DraftConfig =>
  isRecord(value) &&
  [value.locale, value.projectId, value.instrumentCode].every((text) => typeof text === 'string') &&
  Array.isArray(value.enabledExtensions) &&
  value.enabledExtensions.every((name) => typeof name === 'string') &&
  isOptional(value.translationVersion, 'number') &&
  (value.intakeNote === null || isOptional(value.intakeNote, 'string')) &&
  (!Object.hasOwn(value, 'smartva') || value.smartva === null || isSmartVaOptionsSnapshot(value.smartva));

/** The stored record, if it is one and belongs to the draft's project. */
export const usableConfig = (stored: unknown, projectId: string): DraftConfig | undefined =>
  isDraftConfig(stored) && stored.projectId === projectId ? stored : undefined;

export function configFromReference({ project_id, form_options: options }: ReferenceProject): DraftConfig {
  const locale = firstInterviewLocale(options);
  const translationVersion = options.translation_versions?.[locale];
  return {
    projectId: project_id,
    locale,
    enabledExtensions: [...(options.enabled_extensions ?? [])],
    instrumentCode:
      options.form_types?.find(({ is_default }) => is_default)?.instrument_code ?? DEFAULT_INSTRUMENT_CODE,
    ...(translationVersion !== undefined && { translationVersion }),
    intakeNote: options.intake_note ?? null,
  };
}

/** A saved draft keeps the language and translation it was saved with, whatever its stored configuration says. */
export function withEnvelopeLocale(config: DraftConfig, envelope: unknown): DraftConfig {
  if (!isRecord(envelope)) throw new Error('invalid_draft_envelope');
  const result = { ...config };
  if (Object.hasOwn(envelope, 'locale')) {
    if (!isLocaleCode(envelope.locale)) throw new Error('invalid_draft_locale');
    result.locale = envelope.locale;
  }
  if (Object.hasOwn(envelope, 'translation_version')) {
    const version = envelope.translation_version;
    if (!Number.isInteger(version) || Number(version) < 0) throw new Error('invalid_draft_translation_version');
    result.translationVersion = Number(version);
  }
  return result;
}
