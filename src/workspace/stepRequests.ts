// Requests that take a case to its next step, or end the work on it. One whose reply was lost may have been taken.
import type { WorkspaceIdentity, WorkspaceRecord } from '../coding/contracts/workspace';
import type { CaseApi } from '../coding/workspaceApi';
import { t } from '../language/i18n';
import { isText } from '../lib/guards';
import { ApiError, OfflineError } from '../model/errors';
import { ErrorCode } from '../server/errorCodes';
import { isOutOfReach } from '../server/network';
import type { CaseMemory, Ending, QualityPanel } from '../store/drafts/caseEntries';
import { isAccountGate } from '../sync/upload/uploadErrors';
import { isAllocationLost } from './allocationLost';
import { contentOf, NOTE, NOTES_AREA } from './keptEntries';
import { conditionList, joinedConditions } from './simple-cod/simpleCodForm';
import type { Outcome } from './useOutcomeToast';

type Assessments = WorkspaceRecord['assessments'];

interface LastWord extends WorkspaceIdentity {
  outcome: Ending;
  /** As it is sent. */
  body: object;
  /** As they were before it. */
  assessments: Assessments;
  api: Pick<CaseApi, 'saveNote' | 'getWorkspace'>;
}

const assessmentOf = ({ outcome, mode }: LastWord, { final, reviewer_final, not_codeable }: Assessments) =>
  outcome === 'reported' ? not_codeable : mode === 'reviewing' ? reviewer_final : final;

/** The same for what is sent and what the server makes of it: trimmed, and with a title behind the code of a cause. */
function comparable(name: string, value: unknown): string | undefined {
  const text = Array.isArray(value) ? joinedConditions(value) : isText(value) ? value : '';
  if (name === 'other_conditions') return joinedConditions(conditionList(text).sort());
  return name.endsWith('_cod') ? text.trim().split(/\s/)[0] : text.replace(/\s/g, '');
}

/** A request whose connection broke may be sent again, by the user or by the browser itself, after it was taken. */
async function isTaken(last: LastWord): Promise<boolean> {
  const found = assessmentOf(last, (await last.api.getWorkspace(last.vaSid, 'view')).assessments);
  // A case that is being recoded had one before, perhaps with the same cause.
  const earlier = assessmentOf(last, last.assessments);
  if (!found || (earlier && earlier.id === found.id)) return false;
  // Another tab may have ended the case, and only partly with the same. What the server leaves out says nothing.
  const known = new Map<string, unknown>(Object.entries(found));
  return Object.entries(last.body).every(
    ([name, value]) => known.get(name) === undefined || comparable(name, known.get(name)) === comparable(name, value),
  );
}

/** What the last save of a case would drop unseen: what was changed in a quality panel after that was saved. */
export function unsavedQuality({ entries, requests, sentAnswers }: CaseMemory, workspace: WorkspaceRecord): string {
  const isWaiting = (panel: QualityPanel) => {
    const entered = entries.get(panel) as { isSaved?: boolean } | undefined;
    return entered && !entered.isSaved && !requests[panel] && !sentAnswers[panel]?.taken;
  };
  const names = [
    ...(workspace.narrative_qa?.saved && isWaiting('narrative') ? ['Narrative quality'] : []),
    ...(workspace.social_autopsy?.saved && isWaiting('socialAutopsy') ? ['Social autopsy'] : []),
  ];
  return names
    .map((name) => `${name} was changed and is not saved. Save it before the final cause of death.`)
    .join(' ');
}

/**
 * For just before the last save of a case, which ends all entries. Afterwards only another holder could save a note.
 * False when the server refused it with the case.
 */
export async function saveTypedNote(
  { entries }: CaseMemory,
  { api, vaSid, mode }: WorkspaceIdentity & { api: Pick<CaseApi, 'saveNote'> },
): Promise<boolean> {
  const note = entries.get(NOTE);
  if (!isText(note) || note.trim() === '') return true;
  try {
    await api.saveNote(vaSid, mode, note);
  } catch (error) {
    const status = error instanceof ApiError ? error.status : 0;
    // The cause itself will tell that the session or the case is gone.
    if (status === 401 || isAllocationLost(error)) return false;
    // It is not about the note. A proxy answers so while the server restarts.
    if (isAccountGate(error) || (status === 404 && isOutOfReach(error))) throw error;
    // Perhaps the server can't take just this note, and nobody would look there.
    if (status >= 400 && status <= 500) {
      const messages = [t('noteKeepsCaseOpen')];
      throw new ApiError(500, ErrorCode.FINAL_BLOCKED, undefined, undefined, { messages });
    }
    if (isOutOfReach(error)) throw error;
  }
  return true;
}

/** A save whose connection broke may have been taken all the same: then the case stands at its next step. */
export async function saveStep1(
  { api, vaSid, mode }: WorkspaceIdentity & { api: Pick<CaseApi, 'saveInitial' | 'getWorkspace'> },
  body: object,
): Promise<void> {
  try {
    await api.saveInitial(vaSid, body, mode);
  } catch (error) {
    if (!isOutOfReach(error) || error instanceof OfflineError) throw error;
    const found = await api.getWorkspace(vaSid, mode).catch(() => undefined);
    if (!found || found.step === 'initial') throw error;
  }
}

/** Sends the user's last word on the case. With it all entries go, also when its panel has left the screen since. */
export async function sendLastWord(memory: CaseMemory, last: LastWord, send: () => Promise<unknown>): Promise<void> {
  const { entries } = memory;
  const { unanswered } = memory.requests;
  const note = entries.get(NOTE);
  // A user who comes back meanwhile finds the note saved: that changes these two, and nothing that could be lost.
  const content = () =>
    contentOf([...entries].filter(([name, value]) => name !== NOTES_AREA && (name !== NOTE || value !== note)));
  const sent = content();
  // Whatever was taken then, it had nothing that was entered since.
  const isRepeated = !unanswered || (unanswered.content === sent && (!note || unanswered.note === note));
  const isNoteTaken = await saveTypedNote(memory, last);
  // One that is refused now can only have gone with an earlier attempt.
  const hasNote = isNoteTaken || unanswered !== undefined;
  try {
    await send();
  } catch (error) {
    const isUnknown = isOutOfReach(error) && !(error instanceof OfflineError);
    if (isUnknown) memory.requests.unanswered = unanswered ?? { content: sent, note: isNoteTaken ? note : undefined };
    const mayBeTaken = isAllocationLost(error) && isRepeated && hasNote;
    if (!mayBeTaken || !(await isTaken(last).catch(() => false))) throw error;
  }
  memory.requests = content() === sent ? { outcome: last.outcome } : {};
  entries.clear();
}

/** None for a user who has changed or sent anything since: that is not saved, and must not pass for it. */
export function outcomeOf(memory: CaseMemory | undefined): Outcome | undefined {
  const { outcome, unanswered, ...since } = memory?.requests ?? {};
  if (unanswered) return 'unanswered';
  return memory?.entries.size === 0 && Object.keys(since).length === 0 ? outcome : undefined;
}
