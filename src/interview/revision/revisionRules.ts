// How a submitted interview is set up for editing. Shared with the browser front end.
import { WHO_VA_FORM_VERSION } from '@corvelle/quellform/surface';
import { INSTRUMENT_CODE } from '../../definitions/definitionIdentity';
import { firstInterviewLocale, isLocaleCode, t } from '../../language/i18n';
import { isRecord, isText } from '../../lib/guards';
import type { Answers, DraftEnvelope, InterviewPrefill } from '../../model/draft';
import type { ReferenceProject } from '../../model/referenceData';
import type { RevisionRow } from '../../model/revision';

export type RevisionProject = Pick<ReferenceProject, 'project_id' | 'form_options'>;

export interface RevisionConfig {
  projectId: string;
  /** Questionnaire language. */
  locale: string;
  translationVersion?: number;
  enabledExtensions: string[];
  instrumentCode: string;
}

export function isPrefill(prefill: object): prefill is InterviewPrefill {
  const { interviewer, deceased, answers, lockedQuestionNames: locked } = prefill as Record<string, unknown>;
  return (
    [interviewer, deceased, answers].every((part) => part === undefined || isRecord(part)) &&
    (locked === undefined || (Array.isArray(locked) && locked.every(isText)))
  );
}

/** The envelope's own language and translation win over what the phone remembers, and that over the project's. */
export function configForRevision(
  { envelope, config: stored = {} }: Pick<RevisionRow, 'envelope' | 'config'>,
  { project_id: projectId, form_options: options }: RevisionProject,
): RevisionConfig {
  if (stored.projectId && stored.projectId !== projectId) throw new Error('revision_project_mismatch');
  const locale = envelope.locale || (stored.locale ?? firstInterviewLocale(options));
  if (!isLocaleCode(locale)) throw new Error('revision_locale_unavailable');
  const translationVersion =
    envelope.translation_version ?? stored.translationVersion ?? options.translation_versions?.[locale];
  const defaultForm = options.form_types?.find(({ is_default }) => is_default);
  return {
    projectId,
    locale,
    ...(translationVersion !== undefined && { translationVersion }),
    enabledExtensions: [...(stored.enabledExtensions ?? options.enabled_extensions ?? [])],
    instrumentCode: stored.instrumentCode ?? defaultForm?.instrument_code ?? INSTRUMENT_CODE,
  };
}

/** A revision sends answers, never files. Those that its answers name came to the server with the interview. */
export const filesOnServer = () => ({
  isAttachmentOnServer: () => true,
  savedOnServerLabel: t('attachmentSavedOnServer'),
});

/** Fills in what the submitting client left empty; the form restores no draft of another instrument. */
export function normalizeEnvelope(
  envelope: DraftEnvelope,
  instrument: { id: string; version: string; sections: readonly { name: string }[] },
): DraftEnvelope {
  const own = { formVersion: WHO_VA_FORM_VERSION, instrumentId: instrument.id, instrumentVersion: instrument.version };
  for (const name of ['formVersion', 'instrumentId', 'instrumentVersion'] as const) {
    if (envelope[name] && envelope[name] !== own[name]) throw new Error('revision_instrument_mismatch');
  }
  return { ...envelope, ...own, currentSection: envelope.currentSection || (instrument.sections[0]?.name ?? '_root') };
}

/**
 * What the form records by itself: the day, the start and the end of the interview. It takes no end from a draft, so a
 * revision gets these as its initial data.
 */
export function systemAnswers(
  data: Answers,
  { questions }: { questions: readonly { name: string; control: string }[] },
): Answers {
  const recorded = questions.filter(({ name, control }) => control === 'system' && isText(data[name]));
  return Object.fromEntries(recorded.map(({ name }) => [name, data[name]]));
}

/**
 * Every completion of the form stamps the end of the interview. A revision keeps the times that were sent before, or an
 * unchanged interview would count as a changed one; only a revision that finishes the interview ends it anew.
 */
export function withOwnTimes(
  data: Answers,
  sent: Answers,
  instrument: { questions: readonly { name: string; control: string; sourceType?: string | undefined }[] },
  isFinished: boolean,
): Answers {
  const ends = instrument.questions.filter(({ sourceType }) => sourceType === 'end');
  const own = Object.fromEntries(ends.map(({ name }) => [name, (isFinished ? data : sent)[name]]));
  return { ...data, ...systemAnswers(sent, instrument), ...own };
}
