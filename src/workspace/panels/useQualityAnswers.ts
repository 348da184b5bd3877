import { useLayoutEffect, useState } from 'react';
import { canonicalJson } from '../../engines/icd11/canonicalJson';
import { useAction } from '../../kit/useAction';
import { isText } from '../../lib/guards';
import { useStableCallback } from '../../lib/useStableCallback';
import type { QualityPanel } from '../../store/drafts/caseEntries';
import { contentOf, useCaseMemory } from '../keptEntries';

/**
 * Resolves when the save and the reload after it have ended; the host reports failures. Without a body it waits for the
 * save that is under way.
 */
export type Save = (body?: object) => Promise<void>;

interface QualityAnswersInput<Answers> {
  panel: QualityPanel;
  /** The panel's part of the record, with what is saved. */
  data: object;
  saved: Answers;
  bodyOf: (answers: Answers) => object;
  onSave: Save;
}

interface Entered<Answers> {
  answers: Answers;
  /** The panel's part of the record beside which they were entered. */
  record: string;
  /** Names the panel's time on screen in which they were entered. */
  visit: object;
  /** They were changed back: a save would store nothing new. */
  isSaved?: boolean;
}

/**
 * The answers of a quality panel: the saved ones until others are entered. A different record replaces those too, as after
 * every save or when the panel was saved on another device. It may also come from an earlier save whose reply was lost:
 * then what was entered since stays.
 */
export function useQualityAnswers<Answers extends object>(input: QualityAnswersInput<Answers>) {
  const { panel, data, saved, bodyOf, onSave } = input;
  const saving = useAction();
  const memory = useCaseMemory();
  const { entries, sentAnswers } = memory;
  const [visit] = useState({});
  const [, showChange] = useState({});

  /** As the server may store them: in any order, without spaces at the ends, and without grades where there can be none. */
  function storedForm(answers: Answers): string {
    const stored = JSON.stringify(bodyOf(answers), (_, part) => {
      if (Array.isArray(part)) return part.map(canonicalJson).sort();
      return isText(part) ? part.trim() : part;
    });
    return canonicalJson(JSON.parse(stored));
  }

  const record = canonicalJson({ ...data, saved: storedForm(saved) });
  const entered = entries.get(panel) as Entered<Answers> | undefined;
  const sent = sentAnswers[panel];
  const isTaken = entered !== undefined && sent?.taken === true && sent.contents.at(-1) === storedForm(entered.answers);
  // Before the reply to a save nobody knows whether the record is older or newer.
  const isReplaced = entered !== undefined && entered.record !== record && !memory.requests[panel];
  const isSentFromHere = sent !== undefined && (sent.taken || sent.contents.includes(storedForm(saved)));

  function isSettled({ answers }: Entered<Answers>): boolean {
    const isShown = storedForm(answers) === storedForm(saved);
    if (isReplaced) return !isSentFromHere || isTaken || isShown;
    // After a lost reply the server may have other answers than the record that is here.
    return sent ? isTaken && isShown : contentOf(answers) === contentOf(saved);
  }
  const unsaved = entered && !isSettled(entered) ? entered : undefined;
  const answers = unsaved?.answers ?? saved;

  // Before anything else can be entered.
  useLayoutEffect(() => {
    if (!unsaved) entries.delete(panel);
    else if (isReplaced) entries.set(panel, { ...unsaved, record });
    if (!unsaved || (isReplaced && isSentFromHere)) delete sentAnswers[panel];
  });

  // A panel that is back on screen before the reply to its save stays locked until then.
  const takeUp = useStableCallback(() => {
    if (memory.requests[panel]) void saving.run(() => onSave());
  });
  useLayoutEffect(takeUp, [takeUp]);

  return {
    answers,
    /** They were entered before the panel left the screen, and are not saved. */
    restored: unsaved !== undefined && unsaved.visit !== visit && !isTaken,
    change(changes: Partial<Answers>) {
      const before = entries.get(panel) as Entered<Answers> | undefined;
      const answers = { ...(before?.answers ?? saved), ...changes };
      const isSaved = !sent && storedForm(answers) === storedForm(saved);
      entries.set(panel, { record, visit, ...before, answers, isSaved });
      showChange({});
    },
    saving: saving.busy,
    save: () =>
      void saving.run(() => {
        if (unsaved) {
          sentAnswers[panel] = { contents: [...(sent?.contents ?? []), storedForm(answers)], taken: false };
        }
        return onSave(bodyOf(answers));
      }),
  };
}
