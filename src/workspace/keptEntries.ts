// State for what a user enters into an open case. Its panels leave the screen with every look at another category, tab or
// app; mounted again, they go on where they were.
import { createContext, useContext, useEffect, useState } from 'react';
import type { WorkspaceIdentity, WorkspaceRecord } from '../coding/contracts/workspace';
import type { CaseApi } from '../coding/workspaceApi';
import { t } from '../language/i18n';
import { isText } from '../lib/guards';
import { ApiError, OfflineError } from '../model/errors';
import { ErrorCode } from '../server/errorCodes';
import { isOutOfReach } from '../server/network';
import type { CaseEntries } from '../store/drafts/caseEntries';
import { isAccountGate } from '../sync/upload/uploadErrors';
import { isAllocationLost } from './allocationLost';
import type { Outcome } from './useOutcomeToast';

export const EntriesContext = createContext<CaseEntries | undefined>(undefined);

export const DRAFT_RESTORED = 'Unsaved draft restored.';

interface Held<Value> {
  entries: CaseEntries | undefined;
  source: string;
  value: Value;
  restored: boolean;
}

const contentOf = (value: unknown) => JSON.stringify(value, (_, part) => (part instanceof Map ? [...part] : part));

/** `saved` is what the state starts from, also whenever `source` changes: that names the record behind it. */
export function useKeptState<Value>(name: string, saved: Value, source = '') {
  const entries = useContext(EntriesContext);
  function start(): Held<Value> {
    const kept = entries?.get(name) as Pick<Held<Value>, 'source' | 'value'> | undefined;
    return kept?.source === source
      ? { ...kept, entries, restored: true }
      : { entries, source, value: saved, restored: false };
  }
  const [held, setHeld] = useState(start);
  const state = held.source === source && held.entries === entries ? held : start();
  if (state !== held) setHeld(state);

  const differs = contentOf(state.value) !== contentOf(saved);
  useEffect(() => {
    if (differs) entries?.set(name, { source: state.source, value: state.value });
    else entries?.delete(name);
  }, [entries, name, state, differs]);

  return {
    value: state.value,
    /** It was entered before the panel left the screen, and is not saved. */
    restored: state.restored,
    change: (next: (before: Value) => Value) => setHeld((before) => ({ ...before, value: next(before.value) })),
  };
}

/** Why a case can't be coded, until that is reported. */
export function useNotCodeableReason() {
  const { value, restored, change } = useKeptState('not codeable', { reason: '', other: '' });
  return {
    ...value,
    restored,
    setReason: (reason: string) => change((before) => ({ ...before, reason })),
    setOther: (other: string) => change((before) => ({ ...before, other })),
  };
}

/** The private note, while it differs from the saved one. */
export const NOTE = 'note';
/** Whether the note is in sight. */
export const NOTES_AREA = 'notes area';

/** A save, or the report that the case can't be coded. */
export interface Sent {
  step: string;
  reply: Promise<unknown>;
  /** Of a request that ends the work on the case. */
  outcome?: LastWord['outcome'] | undefined;
}

const SENT = 'sent';

/**
 * Keeps what was sent until a panel has told how that ended, with `forgetSent`. Every panel that shows the step meanwhile
 * waits for the reply too: what is entered before it could not be saved any more.
 */
export function keepSent(entries: CaseEntries | undefined, sent: Sent): Sent {
  entries?.set(SENT, sent);
  return sent;
}

export function sentFrom(entries: CaseEntries | undefined, step: string): Sent | undefined {
  const sent = entries?.get(SENT) as Sent | undefined;
  return sent?.step === step ? sent : undefined;
}

/** The server may refuse the case before its answer to the last save has come: the callback runs once that is known. */
export function afterReply(entries: CaseEntries | undefined, then: () => void): void {
  const sent = entries?.get(SENT) as Sent | undefined;
  if (sent) void sent.reply.then(then, then);
  else then();
}

export const forgetSent = (entries: CaseEntries | undefined): void => void entries?.delete(SENT);

/** The replies to saves of the quality panels, which may be under way together, and beside that of the step. */
export const NARRATIVE_REPLY = 'narrative reply';
export const SOCIAL_AUTOPSY_REPLY = 'social autopsy reply';

const OUTCOME = 'outcome';
/** The last word was sent, and nobody knows whether it arrived: with these entries. */
const UNANSWERED = 'unanswered';

interface Unanswered {
  content: string;
  note: unknown;
}

type Assessments = WorkspaceRecord['assessments'];

interface LastWord extends WorkspaceIdentity {
  outcome: 'saved' | 'reported';
  /** The code of the cause, or the reason why there is none. */
  word: string;
  /** Of a cause. */
  remark?: string | undefined;
  /** As they were before it. */
  assessments: Assessments;
  api: Pick<CaseApi, 'saveNote' | 'getWorkspace'>;
}

const assessmentOf = ({ outcome, mode }: LastWord, { final, reviewer_final, not_codeable }: Assessments) =>
  outcome === 'reported' ? not_codeable : mode === 'reviewing' ? reviewer_final : final;

/** As the server may have trimmed it. */
const withoutSpaces = (text: string | null | undefined) => text?.replace(/\s/g, '') ?? '';

/** A request whose connection broke may be sent again, by the user or by the browser itself, after it was taken. */
async function isTaken(last: LastWord): Promise<boolean> {
  const found = assessmentOf(last, (await last.api.getWorkspace(last.vaSid, 'view')).assessments);
  // A case that is being recoded had one before, perhaps with the same cause.
  const earlier = assessmentOf(last, last.assessments);
  if (!found || (earlier && earlier.id === found.id)) return false;
  // The same cause may have been saved in another tab, with another remark.
  const { remark: saved = last.remark } = found;
  const { remark: sent = saved } = last;
  if (withoutSpaces(saved) !== withoutSpaces(sent)) return false;
  // A title may follow the code.
  return (last.outcome === 'reported' ? found.reason : found.conclusive_cod)?.split(' ')[0] === last.word;
}

/** For just before the last save of a case, which ends all entries. Afterwards only another holder could save a note. */
export async function saveTypedNote(
  entries: CaseEntries | undefined,
  { api, vaSid, mode }: WorkspaceIdentity & { api: Pick<CaseApi, 'saveNote'> },
): Promise<void> {
  const note = entries?.get(NOTE);
  if (!isText(note) || note.trim() === '') return;
  await api.saveNote(vaSid, mode, note).catch((error) => {
    const status = error instanceof ApiError ? error.status : 0;
    // The cause itself will tell that the session or the case is gone.
    if (status === 401 || isAllocationLost(error)) return;
    // It is not about the note.
    if (isAccountGate(error)) throw error;
    // Perhaps the server can't take just this note, and nobody would look there.
    if (status >= 400 && status <= 500) {
      const messages = [t('noteKeepsCaseOpen')];
      throw new ApiError(500, ErrorCode.FINAL_BLOCKED, undefined, undefined, { messages });
    }
    if (isOutOfReach(error)) throw error;
  });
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
export async function endEntries(
  entries: CaseEntries | undefined,
  last: LastWord,
  send: () => Promise<unknown>,
): Promise<void> {
  const note = entries?.get(NOTE);
  // A user who comes back meanwhile finds the note saved: that changes these two, and nothing that could be lost.
  const isSent = ([name, value]: [string, unknown]) =>
    [NOTES_AREA, UNANSWERED, SENT, NARRATIVE_REPLY, SOCIAL_AUTOPSY_REPLY].includes(name) ||
    (name === NOTE && value === note);
  const content = () => contentOf([...(entries ?? [])].filter((entry) => !isSent(entry)));
  const sent = content();
  const unanswered = entries?.get(UNANSWERED) as Unanswered | undefined;
  // Whatever was taken then, it had nothing that was entered since.
  const isRepeated = !unanswered || (unanswered.content === sent && (!note || unanswered.note === note));
  await saveTypedNote(entries, last);
  try {
    await send();
  } catch (error) {
    const isUnknown = isOutOfReach(error) && !(error instanceof OfflineError);
    if (isUnknown) entries?.set(UNANSWERED, unanswered ?? ({ content: sent, note } satisfies Unanswered));
    if (!isAllocationLost(error) || !isRepeated || !(await isTaken(last).catch(() => false))) throw error;
  }
  const isWhole = content() === sent;
  entries?.clear();
  if (isWhole) entries?.set(OUTCOME, last.outcome);
}

/** The server gives the case out again, so whatever was told about its end no longer counts. */
export function reopenEntries(entries: CaseEntries): CaseEntries {
  entries.delete(OUTCOME);
  entries.delete(UNANSWERED);
  return entries;
}

/** None for a user who has changed anything since: that is not saved, and must not pass for it. */
export function outcomeOf(entries: CaseEntries | undefined): Outcome | undefined {
  if (entries?.has(UNANSWERED)) return 'unanswered';
  return entries?.size === 1 ? (entries.get(OUTCOME) as Outcome | undefined) : undefined;
}
