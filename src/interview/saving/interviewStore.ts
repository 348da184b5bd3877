// The draft store that the interview's form writes to: one write at a time, only what has changed, and nothing that must
// not be kept.

import { coalesceLatest } from '../../lib/coalesceLatest';
import type { Answers, DraftEnvelope } from '../../model/draft';
import { CONSENT_QUESTION } from '../../store/consent/consentAnswers';
import { withoutCovered } from '../../store/consent/consentStore';
import { setMeta } from '../../store/db/meta';
import { createDraftStore, type DraftStore } from '../../store/drafts/drafts';
import { RECALL_META_KEY, recallChanged, recallFromData } from '../../store/drafts/interviewerRecall';
import { automaticNames } from '../../store/drafts/prefill';
import { recordDraftMilestones } from '../../store/drafts/workflowTimeline';
import { draftConfigKey } from '../loading/draftConfig';
import type { LoadedInterview } from '../loading/loadedInterview';

/** What the screen knows at the moment of a save. */
export interface SaveGuards {
  /** The draft is being deleted, or was completed: late saves must not bring it back. */
  isClosed(): boolean;
  /** A "no" to the consent question that the interviewer has not confirmed yet. */
  isNoPending(): boolean;
  lockVersion(): number;
  /** Somebody is at work, which keeps the phone from locking. */
  activity(): void;
  isRecording(): boolean;
}

interface Latest {
  draft: Pick<DraftEnvelope, 'data' | 'currentSection'>;
  written: Promise<void>;
}

const text = (value: unknown) => JSON.stringify(value ?? '');

export function createInterviewStore(interview: LoadedInterview, draftId: string, guards: SaveGuards): DraftStore {
  const { db, config, definition, projectId, siteId, orgUnitId, binding } = interview;
  const store = createDraftStore(db, {
    projectId,
    siteId,
    orgUnitId,
    binding,
    locale: config.locale,
    translationVersion: config.translationVersion,
    definitionPin: interview.draftPin ?? definition.pin,
  });
  const sections = definition.instrument.sections.map(({ name }) => name);
  // What is calculated changes with the clock and is no reason to write.
  const calculated = automaticNames(definition.instrument);
  const ends = definition.instrument.questions.filter(({ sourceType }) => sourceType === 'end');
  const sameAnswers = (one: Answers, other: Answers) =>
    Object.keys({ ...one, ...other }).every(
      (name) => one[name] === other[name] || calculated.has(name) || text(one[name]) === text(other[name]),
    );
  const sameButEnd = (one: Answers, other: Answers) =>
    Object.keys({ ...one, ...other }).every(
      (name) => text(one[name]) === text(other[name]) || ends.some((end) => end.name === name),
    );
  /** Often the end is all that the last press adds. An interview that was opened again has none yet. */
  const hasJustEnded = (before: Answers, now: Answers) =>
    ends.some(({ name }) => now[name] !== undefined && now[name] !== before[name]);
  const isSame = (one: Latest['draft'], other: DraftEnvelope) =>
    one.currentSection === other.currentSection &&
    sameAnswers(one.data, other.data) &&
    !hasJustEnded(one.data, other.data);

  /** What was last read from the store or handed on to it; missing after a failed write. */
  let latest: Latest | undefined;
  /** As the interview was finished before it was opened again. */
  let finished: Answers | undefined;
  let recall = interview.recall;
  let isConfigStored = false;

  /** For what was on its way when the draft was deleted. Should that have failed, it is written with the next save. */
  function comesTooLate(): boolean {
    if (guards.isClosed()) latest = undefined;
    return guards.isClosed();
  }

  const write = coalesceLatest(async (draft: DraftEnvelope) => {
    if (comesTooLate()) return;
    if (!isConfigStored) await setMeta(db, draftConfigKey(draftId), config);
    isConfigStored = true;
    const given = recallFromData(draft.data);
    if (given && recallChanged(given, recall)) {
      await setMeta(db, RECALL_META_KEY, given);
      recall = given;
    }
    if (comesTooLate()) return;
    await store.save(draft);
    // In turn with the saves: a milestone changes the stored text that the next save is compared with.
    await recordDraftMilestones(db, draftId, sections).catch(() => {});
  });

  return {
    async save(given) {
      if (guards.isClosed()) return;
      // Whoever only reads it doesn't move its end: what was coded counts for the very same answers.
      const draft = finished && sameButEnd(finished, given.data) ? { ...given, data: finished } : given;
      if (guards.isNoPending() && draft.data[CONSENT_QUESTION] === 'no') return;
      if (interview.accessVersion !== guards.lockVersion()) throw new Error('interview_access_changed');
      if (guards.isRecording() || !latest || !sameAnswers(latest.draft.data, draft.data)) guards.activity();
      // Reading an interview must not make it newer than the copy that another phone has changed.
      if (latest && isSame(latest.draft, draft)) return latest.written;
      const next = { draft, written: write(draft) };
      latest = next;
      try {
        await next.written;
      } catch (error) {
        if (latest === next) latest = undefined;
        throw error;
      }
    },

    async load(id) {
      const draft = await store.load(id);
      if (ends.some(({ name }) => draft?.data[name])) finished = draft?.data;
      const isAsConfigured =
        draft?.locale === config.locale && draft?.translation_version === config.translationVersion;
      latest = draft && isAsConfigured ? { draft, written: Promise.resolve() } : undefined;
      // Under another name of the same questionnaire the form would open empty, and then erase the answers.
      return draft && { ...draft, instrumentId: definition.instrument.id };
    },

    remove: store.remove,
  };
}

/** For a form that may not show what consent covers: as long as `unseen` holds what was answered elsewhere, it stays stored. */
export const withUnseen = (
  store: DraftStore,
  covered: readonly string[],
  unseen: { current: Answers },
): DraftStore => ({
  ...store,
  async load(id) {
    const draft = await store.load(id);
    if (!draft) return undefined;
    const data = withoutCovered(draft.data, covered);
    unseen.current = withoutCovered(draft.data, Object.keys(data));
    return { ...draft, data };
  },
  save: (draft) => store.save({ ...draft, data: { ...draft.data, ...unseen.current } }),
});
