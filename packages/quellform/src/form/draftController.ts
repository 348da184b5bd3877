/**
 * Keeps the interview's draft: brings it back when the form opens, writes it while the interviewer works, and follows
 * the host's history. Nothing that was answered is ever replaced by something older.
 */
import { useEffect, useRef, useState } from 'react';
import { finishRecordings, flushPendingAnswers } from '../controls/pendingAnswers';
import { decodeWhoVaDraft, WHO_VA_DRAFT_SCHEMA_VERSION, type WhoVaDraft, type WhoVaDraftStore } from '../engine/drafts';
import { WHO_VA_FORM_VERSION, withoutRefusedAnswers } from '../engine/rules';
import type { UniversalWhoVaSession } from '../engine/session';
import type { AnswerMap, InstrumentDefinition } from '../engine/types';
import { isEmpty } from '../engine/values';
import { createDraftStatus, type DraftStatusSource } from './draftStatus';
import { useHandler } from './handlers';
import type { FormNavigation, FormNavigationState, FormView, RestoreStatus, WhoVaFormProps } from './types';

const AUTO_SAVE_INTERVAL_MS = 20_000;

const asError = (error: unknown) => (error instanceof Error ? error : new Error(String(error)));

/**
 * Runs one write at a time. Whoever asks while one runs shares the single write that follows it, so a write never
 * misses an answer that was there when it was asked for. It follows whatever became of the one before.
 */
export const createWriteQueue = (write: () => Promise<void>): (() => Promise<void>) => {
  let running: Promise<void> | undefined;
  let waiting: Promise<void> | undefined;
  const start = () => {
    const current = write().finally(() => {
      if (running === current) running = undefined;
    });
    running = current;
    return current;
  };
  return () => {
    if (!waiting && running) {
      const next = () => {
        waiting = undefined;
        return start();
      };
      waiting = running.then(next, next);
    }
    return waiting ?? start();
  };
};

/** The stored draft with everything on top that was answered, changed or cleared since the form opened. */
const withNewerAnswers = (stored: AnswerMap, opened: AnswerMap, now: AnswerMap): AnswerMap => {
  const answers = { ...stored };
  for (const name of new Set([...Object.keys(opened), ...Object.keys(now)])) {
    if (now[name] !== opened[name]) answers[name] = now[name];
  }
  return Object.fromEntries(Object.entries(answers).filter(([, value]) => !isEmpty(value)));
};

interface DraftInputs
  extends Pick<
    WhoVaFormProps,
    'autoSaveDraftIntervalMs' | 'autoSaveDraftOnChange' | 'onDraftSaved' | 'onDraftError' | 'onDraftRestored'
  > {
  session: UniversalWhoVaSession;
  instrument: InstrumentDefinition;
  draftId: string;
  store: WhoVaDraftStore | undefined;
  navigation: FormNavigation | undefined;
  /** The position in the host's history with which the form opened. */
  openedAt: FormNavigationState | undefined;
  /** The answers that are shown; each change of them is a reason to save. */
  data: AnswerMap;
  setView: (view: FormView) => void;
}

export interface Draft {
  status: DraftStatusSource;
  /** Whether the stored draft is known, so that the form may write and fill in answers. */
  ready: boolean;
  save: () => Promise<void>;
}

export function useDraft(inputs: DraftInputs): Draft {
  const { session, instrument, draftId, store, navigation, openedAt, data, setView } = inputs;
  const { autoSaveDraftIntervalMs: interval = AUTO_SAVE_INTERVAL_MS, autoSaveDraftOnChange = false } = inputs;
  const { onDraftRestored } = inputs;
  const [phase, setPhase] = useState<'pending' | 'ready' | 'blocked'>(openedAt?.data ? 'ready' : 'pending');
  const [restored, setRestored] = useState<{ status: RestoreStatus }>();
  const [status] = useState(createDraftStatus);
  const [opened] = useState(() => ({ data: session.data, section: session.currentSectionName }));
  const createdAt = useRef(new Date().toISOString());
  /** The session's answers as they were last known to be in the store. */
  const stored = useRef<AnswerMap>(undefined);
  const reportError = useHandler((error: unknown) => inputs.onDraftError?.(asError(error)));

  useEffect(() => session.subscribe(() => status.set('idle')), [session, status]);

  const write = useHandler(async () => {
    if (!store) return;
    const written = session.data;
    const draft: WhoVaDraft = {
      schemaVersion: WHO_VA_DRAFT_SCHEMA_VERSION,
      formVersion: WHO_VA_FORM_VERSION,
      id: draftId,
      instrumentId: instrument.id,
      instrumentVersion: instrument.version,
      currentSection: session.currentSection().name,
      createdAt: createdAt.current,
      updatedAt: new Date().toISOString(),
      data: { ...written },
    };
    status.set('saving');
    try {
      await store.save(draft);
    } catch (error) {
      status.set('error');
      reportError(error);
      return;
    }
    stored.current = written;
    // What was answered during the write is not saved yet.
    status.set(session.data === written ? 'saved' : 'idle');
    inputs.onDraftSaved?.(draft);
  });
  const [queueWrite] = useState(() => createWriteQueue(write));

  const save = useHandler(async () => {
    flushPendingAnswers();
    if (store && phase === 'ready') await queueWrite();
  });
  /** An interview without any answer needs no draft, unless one exists that would keep a cleared answer. */
  const saveWork = useHandler(() => {
    if (stored.current || Object.values(session.data).some((answer) => !isEmpty(answer))) void save();
  });

  const load = useHandler(async (): Promise<WhoVaDraft | undefined> => {
    const found = await store?.load?.(draftId);
    if (found === undefined || found === null) return undefined;
    const draft = decodeWhoVaDraft(found);
    if (draft.instrumentId !== instrument.id || draft.instrumentVersion !== instrument.version) return undefined;
    // Prefilled answers, or those of another version, may not fit: their questions are asked, as with `initialData`.
    return { ...draft, data: withoutRefusedAnswers(instrument, draft.data) };
  });

  const restore = useHandler((draft: WhoVaDraft | undefined) => {
    const hasMovedOn = session.currentSectionName !== opened.section;
    if (draft) {
      const answers = withNewerAnswers(draft.data, opened.data, session.data);
      const changed = session.data !== opened.data;
      session.replaceData(answers, draft.data);
      createdAt.current = draft.createdAt;
      if (!changed) stored.current = session.data;
    }
    const section = (openedAt ?? draft)?.currentSection;
    if (section !== undefined && !hasMovedOn) session.goToSection(section);
    if (openedAt) setView(openedAt.view);
    setPhase('ready');
    setRestored({ status: draft ? 'restored' : 'empty' });
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another store or questionnaire is asked anew
  useEffect(() => {
    if (phase !== 'pending') return;
    let abandoned = false;
    load()
      .then((draft) => {
        if (!abandoned) restore(draft);
      })
      .catch((error) => {
        if (abandoned) return;
        setPhase('blocked');
        // Tried again and again, but complained of once.
        if (restored?.status === 'error') return;
        setRestored({ status: 'error' });
        reportError(error);
      });
    return () => {
      abandoned = true;
    };
  }, [phase, store, draftId, instrument.id, instrument.version, load, restore, reportError]);

  useEffect(() => {
    if (restored) onDraftRestored?.(restored);
  }, [restored, onDraftRestored]);

  const latestMove = useRef(0);
  const follow = useHandler(async (state: FormNavigationState | undefined) => {
    if (state?.instrumentId !== instrument.id || state.draftId !== draftId) return;
    latestMove.current += 1;
    const move = latestMove.current;
    try {
      await finishRecordings();
      if (move !== latestMove.current) return;
      flushPendingAnswers();
      const before = session.data;
      if (state.data && before === opened.data) session.replaceData(state.data);
      // At once: the stored draft may be slow to come, or out of reach.
      session.goToSection(state.currentSection);
      setView(state.view);
      if (state.data || before !== stored.current) return;
      const draft = await load();
      if (move !== latestMove.current) return;
      if (draft && session.data === before) {
        session.replaceData(draft.data);
        stored.current = session.data;
      }
    } catch (error) {
      reportError(error);
    }
  });
  useEffect(() => navigation?.subscribe((state) => void follow(state)), [navigation, follow]);

  const ready = phase === 'ready';
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the answers is saved
  useEffect(() => {
    if (autoSaveDraftOnChange && ready) queueMicrotask(saveWork);
  }, [autoSaveDraftOnChange, ready, data, saveWork]);

  useEffect(() => {
    if (interval === false || !(interval > 0)) return;
    // A draft that cannot be read is never overwritten; without another try, all of this interview would be lost.
    const timer = setInterval(phase === 'blocked' ? () => setPhase('pending') : saveWork, interval);
    return () => clearInterval(timer);
  }, [interval, phase, saveWork]);

  return { status: status.source, ready, save };
}
