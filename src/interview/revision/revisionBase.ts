// What others have corrected since a revision began: noticed before one is sent at once, and told. Shared with the browser
// front end.
import type { UniversalWhoVaSession } from '@corvelle/quellform/surface';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import type { Answers, InterviewPrefill } from '../../model/draft';
import { type InterviewVersion, isKnownVersion, mergeChanges } from '../../model/revisionVersions';
import { missingPrefill } from '../../store/drafts/prefill';
import { plainLabel } from '../saving/refusalTexts';

const MAX_NAMED = 5;

export interface SubmittedVersion extends InterviewVersion {
  prefill: InterviewPrefill | null | undefined;
}

/** With what the form opens. */
export const answersToRevise = ({ answers, prefill }: Omit<SubmittedVersion, 'sha256'>): Answers => ({
  ...missingPrefill(prefill, answers),
  ...answers,
});

export function createRevisionBase(opened: SubmittedVersion) {
  const known = { hashes: [opened.sha256], answers: [opened.answers] };
  /** What the own changes differ from. */
  let base = answersToRevise(opened);
  return {
    /** Even without a reply it may have arrived. */
    noteSending({ answers, sha256 }: InterviewVersion): void {
      known.hashes.push(sha256);
      known.answers.push(answers);
    },
    noteReceived(answers: Answers): void {
      base = answers;
    },
    isOvertakenBy: (newer: InterviewVersion): boolean => !isKnownVersion(newer, known),
    /** Enters the own changes into the newer version, which goes on from there. What happened is the result. */
    takeOver(newer: SubmittedVersion, form: UniversalWhoVaSession): string {
      const next = answersToRevise(newer);
      const { answers, both } = mergeChanges(base, form.data, next);
      // Fails on an answer that the questionnaire doesn't take; then the newer version stays unknown.
      form.replaceData(answers);
      known.hashes.push(newer.sha256);
      known.answers.push(newer.answers);
      base = next;
      return joined([t('revisionMerged'), changedTwiceText(both, form)], '\n');
    },
  };
}

/** Empty when no question is named that the user was asked. */
export function changedTwiceText(
  both: readonly string[],
  { instrument, locale }: Pick<UniversalWhoVaSession, 'instrument' | 'locale'>,
): string {
  const isGiven = (control: string) => control !== 'calculated' && control !== 'system';
  const asked = instrument.questions.filter(({ name, control }) => both.includes(name) && isGiven(control));
  const labels = asked.slice(0, MAX_NAMED).map((question) => plainLabel(question, locale));
  const questions = [...labels, ...(asked.length > MAX_NAMED ? ['…'] : [])].join('; ');
  return questions && t('revisionMergedBoth', { questions });
}
