// What coders have entered into server or local cases and not saved yet, and which requests they have sent. It outlives the
// case's screen and a lock, and is kept in memory only.

export interface CaseMemory {
  /** What isn't saved, by the name of the panel that it was entered in. */
  entries: Map<string, unknown>;
  requests: CaseRequests;
  /** What a quality panel has sent, until the record shows it. */
  sentAnswers: Partial<Record<QualityPanel, SentAnswers>>;
}

interface CaseRequests {
  /**
   * Stays until a panel has told how it ended. Every panel that shows the step meanwhile waits for the reply too: what is
   * entered before it could not be saved any more.
   */
  sent?: SentStep;
  /** The replies to saves of the quality panels, which may be under way together, and beside that of the step. */
  narrative?: Promise<unknown>;
  socialAutopsy?: Promise<unknown>;
  /** As it went with the last save of Step 1 from here. */
  certificate?: string;
  /** The last word on the case was sent, and nobody knows whether it arrived: with these entries. */
  unanswered?: { content: string; note: unknown };
  /** The last word has arrived. */
  outcome?: Ending;
}

export type QualityPanel = 'narrative' | 'socialAutopsy';

export interface SentAnswers {
  /** The last one, and those before it whose reply was lost. */
  contents: string[];
  /** The server has confirmed the last one. */
  taken: boolean;
}

/** A save, or the report that the case can't be coded. */
export interface SentStep {
  step: string;
  reply: Promise<unknown>;
  /** Of a request that ends the work on the case. */
  outcome?: Ending | undefined;
}

export type Ending = 'saved' | 'reported';

export const emptyMemory = (): CaseMemory => ({ entries: new Map(), requests: {}, sentAnswers: {} });

export interface EntriesOwner {
  userId: string;
  /** Within one role the user works on one case at a time: opening another drops the entries of the one before. */
  role: string;
}

interface OpenedCase extends EntriesOwner {
  vaSid: string;
  /** Names the interview's version: entries never pass from one to another. */
  version: string;
  /** The server's name for the work on the case: another one in each allocation, and perhaps after Step 1. */
  context?: string | null | undefined;
  step?: string;
}

interface KeptCase extends OpenedCase {
  memory: CaseMemory;
  /** A case of another role was opened since, and has taken the browser tab's only draft. */
  hasLostDraft: boolean;
}

let cases: KeptCase[] = [];

export function memoryOfCase(opened: OpenedCase): CaseMemory {
  const { userId, role, vaSid, version, context, step } = opened;
  const ofRole = cases.filter((one) => one.userId === userId && one.role === role);
  const own = ofRole.find((one) => {
    const goesOn = one.context === context || (one.step === 'initial' && step === 'final');
    return one.vaSid === vaSid && one.version === version && goesOn;
  });
  const memory = own?.memory ?? emptyMemory();
  const others = cases.filter((one) => !ofRole.includes(one)).map((one) => ({ ...one, hasLostDraft: true }));
  cases = [...others, { ...opened, memory, hasLostDraft: own?.hasLostDraft ?? false }];
  return memory;
}

/** That of a case that can no longer be opened, as far as there is any. */
export const memoryLeftOf = ({ userId, role, vaSid }: EntriesOwner & { vaSid: string }): CaseMemory | undefined =>
  cases.find((one) => one.userId === userId && one.role === role && one.vaSid === vaSid)?.memory;

const LOST_WITH_PAGE = ['causes', 'not codeable', 'narrative', 'socialAutopsy'];

/** When its page is loaded anew, a browser tab keeps the note and the causes of a certificate by itself, for one case. */
export const losesWithPage = (): boolean =>
  cases.some(({ memory: { entries }, hasLostDraft }) => {
    const names = hasLostDraft ? [...LOST_WITH_PAGE, 'certificate', 'note'] : LOST_WITH_PAGE;
    return names.some((name) => entries.has(name));
  });

/** Drops the entries of every case that has all of these properties. */
export function forgetEntries(wanted: Partial<EntriesOwner & { vaSid: string }>): void {
  const properties = Object.entries(wanted);
  cases = cases.filter((one) => !properties.every(([name, value]) => one[name as keyof typeof wanted] === value));
}

/** Somebody else uses the browser tab now. */
export function forgetEntriesOfOthers(userId: string): void {
  cases = cases.filter((one) => one.userId === userId);
}
