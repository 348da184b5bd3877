/**
 * The form's draft store in the browser, where an interview lives on the server. A save becomes a PATCH of the sections
 * that changed, conditional on the server's last `updated_at`. One write is in flight at a time; a save made meanwhile
 * joins the next one.
 */
import { narrativeLanguage } from '@corvelle/quellform/surface';
import { isFilledText, isRecord } from '../../lib/guards';
import type { LastChange } from '../../model/access';
import {
  type Answers,
  type DefinitionPin,
  type DraftEnvelope,
  readDefinitionPin,
  type WorkflowEvent,
  type WorkflowTimelineEvent,
  withDefinitionPin,
} from '../../model/draft';
import { ApiError, type CsrfContext } from '../../model/errors';
import { changesGiven, isOnlyRead } from '../../model/revisionVersions';
import { readLastChange } from '../../server/accessSummary';
import { ACCESS_PATH, isSignedOutError, requestClientJson } from '../../server/api';
import { ErrorCode } from '../../server/errorCodes';
import { CONSENT_QUESTION, holdsMoreThanRefusal, isRefused, refusalAnswers } from '../../store/consent/consentAnswers';
import { appendWorkflowEvent, reachedMilestones } from '../../store/drafts/workflowTimeline';
import { type LocaleMetadata, metadataOf, metadataText, sameOptionalDefinitionPin, timelineOf } from './draftMetadata';
import { DraftRequests, isRefusal } from './draftRequests';
import {
  answersDigest,
  OTHER_SECTION,
  SectionBaseline,
  type SectionMap,
  serialise,
  splitBySection,
} from './draftSections';
import { forgetKeptDraft, keepDraft, readKeptDraft } from './keptDrafts';
import { RetrySchedule } from './retrySchedule';

export interface SavedStatus {
  savedSections: number;
  updatedAt?: string | undefined;
}

export interface ServerDraftStoreOptions extends LocaleMetadata {
  endpoint: string;
  csrf: CsrfContext;
  /** Whose answers these are: after a new sign-in they are sent only for the same user. */
  userId: string;
  sectionOf: SectionMap;
  /** The questions that each completion answers anew. */
  ends?: readonly string[] | undefined;
  /** Laid under the server's answers, as long as the draft is still at `initialDataVersion`. */
  initialData?: Answers | undefined;
  initialDataVersion?: string | undefined;
  /** The questionnaire that the form runs on, and where a draft that was never saved begins. */
  identity: { instrumentId: string; instrumentVersion: string; firstSection: string };
  definitionPin?: DefinitionPin | null | undefined;
  onError?(error: unknown): void;
  onSignedOut?(): void;
  onSaveHeld?(error: ApiError): void;
  onSaveAcknowledged?(status: SavedStatus): void;
}

interface Waiter {
  resolve(): void;
  reject(error: unknown): void;
}

interface WriteOptions {
  /** The server time that is being overwritten. */
  overwrite?: string;
  isPinOnly?: boolean;
}

const ignore = () => {};
const signedOutError = () => new ApiError(401, ErrorCode.UNAUTHORIZED);

export class ServerDraftStore {
  private readonly options: ServerDraftStoreOptions;
  private readonly requests: DraftRequests;
  private readonly sectionNames: string[];
  private initialDataVersion: string | undefined;
  private definitionPin: DefinitionPin | null;
  private language: LocaleMetadata;
  private workflowTimeline: WorkflowTimelineEvent[] = [];

  /** The server's copy at load, with its own answers only. Set once a load has succeeded. */
  private loadedEnvelope: DraftEnvelope | undefined;
  private draftId: string | undefined;
  private serverUpdatedAt: string | undefined;
  private baseline: SectionBaseline;
  private baselineMetadata = '';
  /** Milestones travel with the next change of the answers; an event that the screen records does not wait for one. */
  private isEventDue = false;
  /**
   * The answers as the form opened them, until something is written. Sending them would change nothing but the time of
   * the server's copy, which would then win over what a phone has not sent yet.
   */
  private untouched: Answers | undefined;
  /** The form's answers when the server last had them. */
  private savedAnswers: Answers = {};
  private hasFormOpened = false;
  private staleKept: { data: Answers; change: LastChange } | undefined;

  private latestDraft: DraftEnvelope | undefined;
  private pending: DraftEnvelope | undefined;
  private waiters: Waiter[] = [];
  private writing: Promise<void> = Promise.resolve();
  private sending = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly retries = new RetrySchedule(() => this.flushQuietly());

  private signedOut = false;
  private held: ApiError | undefined;
  private abandoned = false;
  private refusalMode = false;
  /** A confirmed refusal that the server lacks. */
  private refusalDue = false;
  private noHeld = false;

  constructor(options: ServerDraftStoreOptions) {
    this.options = options;
    this.requests = new DraftRequests(options);
    this.sectionNames = [...new Set(options.sectionOf.values())];
    this.initialDataVersion = options.initialDataVersion;
    this.definitionPin = options.definitionPin ?? null;
    this.language = { locale: options.locale, translationVersion: options.translationVersion };
    this.baseline = new SectionBaseline(options.sectionOf);
  }

  /** While set, a "no" to the consent question waits for its confirmation and is not written. */
  holdNo(flag: boolean): void {
    this.noHeld = flag;
  }

  /** From now on only what a refusal may leave is written. */
  enterRefusal(): void {
    this.refusalMode = true;
    this.baseline.dropRetained();
    this.staleKept = undefined;
    forgetKeptDraft(this.draftId);
    this.pending &&= this.reduced(this.pending);
    this.latestDraft &&= this.reduced(this.latestDraft);
  }

  /** Once the respondent's "no" is confirmed. Until the server has it, it is unsaved work like any answer. */
  async refuse(): Promise<void> {
    const draft = this.latestDraft ?? this.loadedEnvelope;
    if (!draft) throw new Error('Draft must load before it can be refused.');
    this.noHeld = false;
    this.refusalDue = true;
    this.enterRefusal();
    await this.save({
      ...draft,
      updatedAt: new Date().toISOString(),
      data: { ...draft.data, [CONSENT_QUESTION]: 'no' },
    });
  }

  /** Before a refusal of the consent notice is recorded. Nothing has changed when it fails. */
  async emptyRefused(): Promise<void> {
    if (!this.draftId) return;
    const { draft, envelope } = await this.requests.read(this.draftId);
    const answers = (envelope.data ?? {}) as Answers;
    if (holdsMoreThanRefusal(answers)) {
      const baseline = new SectionBaseline(this.options.sectionOf, answers);
      baseline.dropRetained();
      const sections = Object.fromEntries(baseline.beginWrite(refusalAnswers(answers)).sections);
      await this.requests.request(this.draftId, 'PATCH', { sections, if_updated_at: draft.updated_at });
    }
    this.enterRefusal();
  }

  /** Nothing while the interview goes on. */
  refusal(): 'unsaved' | 'saved' | undefined {
    if (!this.refusalMode) return undefined;
    return this.refusalDue ? 'unsaved' : 'saved';
  }

  setLocaleMetadata(locale: string, translationVersion: number): void {
    this.language = { locale, translationVersion };
  }

  getLocaleMetadata(): LocaleMetadata {
    return this.language;
  }

  restoreLocaleMetadata(metadata: LocaleMetadata): void {
    this.language = metadata;
  }

  /** `send` gets the time of the server's copy as this store last knew it. */
  submit<Reply>(answers: Answers, send: (updatedAt: string | undefined) => Promise<Reply>): Promise<Reply> {
    return this.requests.submit(this.draftId ?? '', answers, this.serverUpdatedAt, send);
  }

  /** Whether these answers were submitted elsewhere, and what is open here adds nothing or would take back later ones. */
  isOvertakenBy(submitted: Answers): boolean {
    if (this.requests.hasSubmitted(submitted)) return false;
    const stamped = ['interview_outcome', ...(this.options.ends ?? [])];
    const changed = (answers: Answers) =>
      Object.keys(changesGiven(this.savedAnswers, answers)).filter((name) => !stamped.includes(name));
    const own = changed(this.latestDraft?.data ?? {});
    return own.length === 0 || changed(submitted).some((name) => !own.includes(name));
  }

  /** Lifts the server's refusal of the draft, unless the questionnaire's own consent question says "no". */
  async resumeAfterConsentGrant(): Promise<void> {
    const { draftId, loadedEnvelope, language, definitionPin: pin, workflowTimeline: timeline } = this;
    if (!draftId || !loadedEnvelope) throw new Error('Draft must load before consent can be resumed.');
    const { draft, envelope } = await this.requests.read(draftId);
    if (envelope.data?.[CONSENT_QUESTION] === 'no') return;
    const meta = this.isMetadataSaved() ? undefined : metadataOf(loadedEnvelope, language, pin, timeline);
    const json = { sections: {}, resume_refused: true, if_updated_at: draft.updated_at, ...(meta && { meta }) };
    await this.requests.request(draftId, 'PATCH', json);
  }

  async load(draftId: string): Promise<DraftEnvelope> {
    // A read that overtook a write would put the baseline back behind it.
    await this.writing.catch(ignore);
    const reply = await this.requests.read(draftId);
    const { updated_at: updatedAt, current_section } = reply.draft;
    const envelope = reply.envelope as Partial<DraftEnvelope>;
    const timeline = timelineOf(envelope);
    const pin = readDefinitionPin(envelope);
    if (pin && this.definitionPin && !sameOptionalDefinitionPin(pin, this.definitionPin)) {
      throw new ApiError(200, 'definition_pin_mismatch');
    }
    this.definitionPin = pin ?? this.definitionPin;

    const { identity, initialData, sectionOf } = this.options;
    const answers = envelope.data ?? {};
    const kept = this.judgeKeptDraft(draftId, updatedAt, answers, reply.last_change);
    const initial = !kept && (this.initialDataVersion ?? updatedAt) === updatedAt ? initialData : undefined;
    const loaded = withDefinitionPin(
      {
        ...envelope,
        // Not what the draft was begun on: the form would open empty, and its first save would erase the answers.
        instrumentId: identity.instrumentId,
        instrumentVersion: identity.instrumentVersion,
        currentSection: envelope.currentSection || current_section || '',
        data: answers,
      } as DraftEnvelope,
      this.definitionPin,
    );

    const stored = {
      locale: envelope.locale ?? this.language.locale,
      translationVersion: envelope.translation_version ?? this.language.translationVersion,
    };
    this.workflowTimeline = timeline;
    this.baselineMetadata = metadataText(stored, pin);
    this.baseline = new SectionBaseline(sectionOf, answers);
    if (this.refusalMode) this.baseline.dropRetained();
    this.draftId = draftId;
    this.serverUpdatedAt = updatedAt;
    this.loadedEnvelope = loaded;

    if (this.definitionPin && !pin) {
      await this.writeDraft(loaded, { isPinOnly: true });
      if (kept) this.keep({ id: draftId, data: kept });
    }
    // An interview that a refusal has emptied starts over.
    const isBegun = kept !== undefined || holdsMoreThanRefusal(answers);
    const currentSection = (isBegun && loaded.currentSection) || identity.firstSection;
    // Kept answers are the whole form's: a question that they lack was cleared, and no older answer must return.
    const latest = kept ? { ...splitBySection(answers, sectionOf).get(OTHER_SECTION), ...kept } : answers;
    const data = { ...initial, ...latest };
    this.untouched = !kept && isBegun ? data : undefined;
    if (kept && isRefused(kept)) this.refuse().catch(ignore);
    return { ...loaded, currentSection, data };
  }

  /**
   * Called with the form's answers once it has read its draft: it adds its own calculations. False when they are to be
   * saved, because the interview has only begun or because the tab had kept unsaved answers.
   */
  noteOpened(answers: Answers): boolean {
    this.hasFormOpened = true;
    if (this.untouched === undefined) return false;
    this.untouched = answers;
    this.savedAnswers = answers;
    return true;
  }

  /** Settles with the write that carries this draft or a later one. */
  async save(given: DraftEnvelope): Promise<void> {
    if (!this.loadedEnvelope) throw new Error('Draft must load before it can be saved.');
    if (this.abandoned || (this.noHeld && isRefused(given.data))) return;
    this.noHeld = false;
    const draft = this.reduced(given);
    const isRetried = this.retries.isArmed() && serialise(this.pending?.data) === serialise(draft.data);
    this.latestDraft = draft;
    this.noteWorkflowMilestones(draft);
    this.pending = draft;
    if (this.signedOut || this.held) {
      this.keep(draft);
      throw this.signedOut ? signedOutError() : this.held;
    }
    // Kept through maintenance: a reload must not bring back anything older.
    if (readKeptDraft(draft.id)) this.keep(draft);
    if (isRetried) throw this.retries.error;
    clearTimeout(this.timer);
    this.timer = setTimeout(this.flushQuietly, 0);
    return this.nextWrite();
  }

  async recordTimelineEvent(event: WorkflowEvent, at?: string, elapsedMs?: number): Promise<void> {
    this.workflowTimeline = appendWorkflowEvent(this.workflowTimeline, event, at, elapsedMs);
    if (!this.latestDraft) return;
    this.isEventDue = true;
    this.pending = this.latestDraft;
    await this.flush();
  }

  private isMetadataSaved(): boolean {
    return metadataText(this.language, this.definitionPin) === this.baselineMetadata;
  }

  /** For a language that is chosen before the form has opened. After a refusal it waits for the new consent. */
  async saveLanguage(): Promise<void> {
    if (!this.isMetadataSaved() && !this.refusalMode) this.pending ??= this.latestDraft ?? this.loadedEnvelope;
    await this.flush();
  }

  /** Writes what is pending now; fails when the server does not have it afterwards. */
  async flush(): Promise<void> {
    clearTimeout(this.timer);
    const draft = this.pending;
    if (!draft || this.abandoned) return this.writing;
    if (this.signedOut) throw signedOutError();
    if (this.held) throw this.held;
    this.retries.cancel();
    if (this.sending) return this.nextWrite();
    this.pending = undefined;
    return this.send(draft, this.waiters.splice(0));
  }

  dispose(): void {
    this.retries.dispose();
  }

  isSignedOut(): boolean {
    return this.signedOut;
  }

  isSaveHeld(): boolean {
    return this.held !== undefined;
  }

  retrySave(): Promise<void> {
    this.held = undefined;
    return this.flush();
  }

  /** What changed the draft elsewhere, when that is why saves are held. */
  heldStaleChange(): { updatedAt: string; change: LastChange } | undefined {
    if (this.held?.code !== ErrorCode.DRAFT_STALE) return undefined;
    const { updated_at: updatedAt, last_change } = this.held.payload ?? {};
    const change = readLastChange(last_change);
    return change && isFilledText(updatedAt) ? { updatedAt, change } : undefined;
  }

  async useMyAnswers(): Promise<void> {
    const stale = this.heldStaleChange();
    const draft = this.pending ?? this.latestDraft;
    if (!stale || stale.change.refusal || !draft) throw new Error('No stale save to replace the draft with.');
    this.held = undefined;
    this.pending = undefined;
    await this.send(draft, this.waiters.splice(0), { overwrite: stale.updatedAt });
  }

  /** Gives up the held answers; nothing is written after this. */
  keepNewerVersion(): void {
    this.abandoned = true;
    this.refusalDue = false;
    this.held = undefined;
    this.pending = undefined;
    this.retries.cancel();
    this.sending = false;
    this.writing = Promise.resolve();
    for (const { resolve } of this.waiters.splice(0)) resolve();
    forgetKeptDraft(this.draftId);
  }

  /** What changed the draft since this tab kept answers that it could not save. */
  overtakenAnswers(): LastChange | undefined {
    return this.staleKept?.change;
  }

  async useOvertakenAnswers(): Promise<void> {
    const { staleKept, loadedEnvelope, serverUpdatedAt } = this;
    if (!staleKept || !loadedEnvelope || !serverUpdatedAt) throw new Error('No kept answers to use.');
    await this.send({ ...loadedEnvelope, data: staleKept.data }, [], { overwrite: serverUpdatedAt });
    this.discardOvertakenAnswers();
  }

  discardOvertakenAnswers(): void {
    // A failed attempt to use them must not be retried behind the user's back.
    if (this.staleKept && this.pending?.data === this.staleKept.data) {
      this.pending = undefined;
      this.writing = Promise.resolve();
      this.retries.cancel();
    }
    this.staleKept = undefined;
    forgetKeptDraft(this.draftId);
  }

  /** After a new sign-in. Fails, and stays signed out, unless the same user has signed in. */
  async resume(): Promise<void> {
    const { user } = (await requestClientJson(ACCESS_PATH, { csrf: this.options.csrf })) ?? {};
    const userId = isRecord(user) ? user.user_id : undefined;
    if (userId !== undefined && userId !== this.options.userId) throw signedOutError();
    this.signedOut = false;
    await this.flush();
  }

  async remove(draftId: string): Promise<void> {
    await this.flush();
    await this.requests.request(draftId, 'POST', undefined, '/discard');
  }

  private readonly flushQuietly = (): void => void this.flush().catch(ignore);

  private nextWrite(): Promise<void> {
    return new Promise((resolve, reject) => this.waiters.push({ resolve, reject }));
  }

  private reduced(draft: DraftEnvelope): DraftEnvelope {
    return this.refusalMode ? { ...draft, data: refusalAnswers(draft.data) } : draft;
  }

  private keep(draft: Pick<DraftEnvelope, 'id' | 'data'> | undefined): void {
    keepDraft(draft, this.serverUpdatedAt, this.requests.unanswered);
  }

  /** The kept answers when they are based on the server's copy. Overtaken ones wait for the user's choice. */
  private judgeKeptDraft(
    draftId: string,
    updatedAt: string,
    answers: Answers,
    lastChange: unknown,
  ): Answers | undefined {
    this.staleKept = undefined;
    const kept = readKeptDraft(draftId);
    if (!kept || kept.baseUpdatedAt === updatedAt) return kept?.data;
    let change = readLastChange(lastChange);
    if (!change?.refusal && kept.unanswered?.includes(answersDigest(answers))) return kept.data;
    // Not every server says what has changed. That it was a refusal shows in the answers.
    if (!change && !isRefused(answers) && holdsMoreThanRefusal(answers)) {
      change = { at: updatedAt, via: null, by_you: null, name: null, refusal: false };
    }
    if (change && !change.refusal) this.staleKept = { data: kept.data, change };
    else forgetKeptDraft(draftId);
    return undefined;
  }

  private send(draft: DraftEnvelope, waiters: Waiter[], options?: WriteOptions): Promise<void> {
    this.sending = true;
    const write: Promise<void> = this.writing
      .catch(ignore)
      .then(() => this.writeDraft(draft, options))
      .then(
        () => {
          if (this.writing === write) this.sending = false;
          this.retries.reset();
          for (const { resolve } of waiters) resolve();
          if (this.pending && !this.sending) this.flushQuietly();
        },
        (error: unknown) => {
          if (this.writing === write) this.sending = false;
          if (!this.abandoned) this.afterFailure(draft, error);
          for (const { reject } of [...waiters, ...this.waiters.splice(0)]) reject(error);
          throw error;
        },
      );
    this.writing = write;
    return write;
  }

  private afterFailure(draft: DraftEnvelope, error: unknown): void {
    const { onError, onSaveHeld, onSignedOut } = this.options;
    // Consent may have been refused while this draft was on its way.
    this.pending ??= this.reduced(draft);
    if (isSignedOutError(error)) {
      this.signedOut = true;
      this.keep(this.pending);
      onSignedOut?.();
    } else if (isRefusal(error)) {
      this.held = error;
      this.keep(this.pending);
      onError?.(error);
      onSaveHeld?.(error);
    } else {
      // Maintenance may outlast the page.
      if (error instanceof ApiError && error.code === ErrorCode.MAINTENANCE) this.keep(this.pending);
      onError?.(error);
      clearTimeout(this.timer);
      this.retries.arm(error);
    }
  }

  private async writeDraft(draft: DraftEnvelope, { overwrite, isPinOnly }: WriteOptions = {}): Promise<void> {
    const { language, definitionPin: pin, workflowTimeline: timeline, baseline } = this;
    const metadata = metadataText(language, pin);
    // Somebody who only reads the interview may do so in another language.
    const { untouched } = this;
    const isReading = this.hasFormOpened && untouched !== undefined;
    const isDue = overwrite !== undefined || this.isEventDue || (metadata !== this.baselineMetadata && !isReading);
    if (overwrite) baseline.invalidate();
    // Another choice than what the form suggests is an answer.
    const { Id10476: narrative, narr_language: told } = draft.data;
    const isChosen = ![untouched?.narr_language, narrativeLanguage(narrative, language.locale ?? 'en')].includes(told);
    const isWritten = isDue || isChosen || !untouched || !isOnlyRead(untouched, draft.data);
    const changes = isWritten ? baseline.beginWrite(draft.data) : undefined;
    if (!isWritten) this.untouched = draft.data;
    if (changes && (isDue || changes.sections.size > 0)) {
      this.untouched = undefined;
      const body = {
        sections: Object.fromEntries(changes.sections),
        ...(draft.currentSection && { current_section: draft.currentSection }),
        if_updated_at: overwrite ?? this.serverUpdatedAt,
        ...(overwrite && { overwrite: true }),
        meta: metadataOf(draft, language, pin, timeline),
      };
      const mayContinue = (change?: LastChange) => !this.abandoned && (this.refusalMode || !change?.refusal);
      const saved = await this.requests.write(draft.id, { body, whole: changes.whole, mayContinue });
      // The form has yet to load the draft, and must get the same answers at the new server time.
      const hasNoAnswers = changes.sections.size === 0 && this.initialDataVersion === this.serverUpdatedAt;
      if (hasNoAnswers) this.initialDataVersion = saved.updated_at;
      this.serverUpdatedAt = saved.updated_at;
      this.savedAnswers = draft.data;
      this.baselineMetadata = metadata;
      if (timeline === this.workflowTimeline) this.isEventDue = false;
      changes.acknowledge();
      const savedSections = saved.sections_saved ?? baseline.filledSections;
      if (!isPinOnly) this.options.onSaveAcknowledged?.({ savedSections, updatedAt: saved.updated_at });
    }
    if (isRefused(draft.data)) this.refusalDue = false;
    if (!isPinOnly && !this.pending) forgetKeptDraft(draft.id);
  }

  private noteWorkflowMilestones(draft: DraftEnvelope): void {
    for (const event of reachedMilestones(draft, this.sectionNames)) {
      this.workflowTimeline = appendWorkflowEvent(this.workflowTimeline, event);
    }
  }
}
