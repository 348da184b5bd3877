/** What the ICD-11 picker holds and does: searching, opening cards, staging a code and confirming it. */
import { extractIcd11CodeExpression } from '../../coding/icd11/codeSyntax';
import {
  type BuiltExpression,
  type CodeRecord,
  isComplete,
  looksCode,
  NON_LEAF_REFUSAL,
  needsBuild,
  notFinal,
  splitExpression,
} from '../../coding/icd11/expression';
import type { PickerItem, RelatedChapter } from '../../coding/icd11/guidanceReplies';
import { t } from '../../language/i18n';
import { createStore } from '../../lib/createStore';
import { createLatest } from '../../lib/useLatest';
import {
  AUTO_SEARCH_DELAY_MS,
  AUTO_SEARCH_MIN_CHARS,
  MAX_QUERY_LENGTH,
  MAX_TERMS,
  MIN_QUERY_LENGTH,
} from './autoSearch';
import type { PickerInit, PickerMessage } from './pickerBridge';
import { errorMessage, isCodeNotFound, Notice, PickerError } from './pickerErrors';
import type { Post } from './usePost';

/** What the builder reports to the footer while no code is staged. */
export interface BuildPreview {
  /**
   * The stem that the expression in `built` starts from.
   */
  stem: CodeRecord;
  built: BuiltExpression;
  complete: boolean;
  /** No axis is required. */
  stemAlone: boolean;
}

export interface Message {
  text: string;
  error?: true;
}

/** `sequence` is new for every opening, so that the card starts afresh. */
type Open<Content> = (Content & { sequence: number; scroll: boolean }) | null;

export interface PickerState {
  query: string;
  results: PickerItem[];
  status: Message | null;
  /**
   * `built` marks an expression that came from the builder, which `confirm` must not send back
   * there. `causingUnknown` is passed on with the choice.
   */
  selection: (PickerItem & { built?: true; causingUnknown?: true }) | null;
  footer: Message | null;
  verifying: boolean;
  details: Open<{ item: PickerItem }>;
  builder: Open<{ stemCode: string; preselect: string[] }>;
  hierarchy: Open<{ code: string }>;
  related: Open<{ item: PickerItem; chapter: RelatedChapter }>;
  preview: BuildPreview | null;
  /** The key of the result row last acted on, for "Back to results". */
  anchor: string | null;
}

export type Picker = ReturnType<typeof createPicker>;

export const rowKey = ({ code, uri }: PickerItem): string => `${code}:${uri}`;

/**
 * Spread into the state at creation, on reset and by `closePanels`. It leaves the query, results,
 * status, `verifying` and `preview` as they are.
 */
const NOTHING_OPEN = {
  selection: null,
  footer: null,
  details: null,
  builder: null,
  hierarchy: null,
  related: null,
  anchor: null,
};

const failed = (error: unknown): Message => ({ text: errorMessage(error), error: true });

/**
 * Asks for one code if the text looks like one, and for terms otherwise. A code that isn't found
 * may be searched again as words.
 */
async function find(post: Post, text: string): Promise<{ items: PickerItem[]; truncated: boolean }> {
  const searchTerms = () => post('terms', { query: text, limit: MAX_TERMS });
  if (!looksCode(text)) return searchTerms();
  try {
    // The service knows codes only in capitals, and the field doesn't capitalise.
    return { items: [(await post('codeinfo', { code: text.toUpperCase() })).item], truncated: false };
  } catch (error) {
    // "covid-19" and "h1n1" only look like codes.
    if (!isCodeNotFound(error) || extractIcd11CodeExpression(text)) throw error;
    // If the words fail or find nothing either, the error of the code lookup is thrown, as that is
    // what the coder should read.
    const found = await searchTerms().catch(() => undefined);
    if (!found?.items.length) throw error;
    return found;
  }
}

/**
 * Holds the whole state in one store, which the cards read and the returned methods change. The
 * usual path is `type` or `search`, then `stage`, then `confirm`, whose `select` message goes out
 * through `send`.
 */
export function createPicker(init: PickerInit, post: Post, send: (message: PickerMessage) => void) {
  const store = createStore<PickerState>({
    ...NOTHING_OPEN,
    query: (init.query ?? '').slice(0, MAX_QUERY_LENGTH),
    results: [],
    status: null,
    verifying: false,
    preview: null,
  });
  // Merges into the state as it is at that moment, so an answer that arrives late doesn't undo
  // changes made while it was awaited.
  const set = (changes: Partial<PickerState>) => store.set({ ...store.get(), ...changes });
  // Each tracker makes older requests of its own kind stale. They are separate so that a new
  // search, for instance, doesn't cancel a verification.
  const searches = createLatest();
  const lookups = createLatest();
  const verifications = createLatest();
  // The trimmed text of the last search. `type` compares with it, so adding a space doesn't search
  // again.
  let lastSearched = '';
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Shared by all cards, so no two openings get the same number.
  let sequence = 0;

  function open<Content>(content: Content, scroll = true): Open<Content> {
    sequence += 1;
    return { ...content, sequence, scroll };
  }

  // The pending lookup is cancelled first: its answer would otherwise stage a code after the
  // panels were closed.
  function closePanels() {
    lookups.cancel();
    set(NOTHING_OPEN);
  }

  // The hierarchy and the builder replace each other: opening one closes the other.
  const openHierarchy = (code: string) => set({ builder: null, hierarchy: open({ code }) });

  const openBuilder = (stemCode: string, preselect: string[] = [], scroll = true) =>
    set({ hierarchy: null, builder: open({ stemCode, preselect }, scroll) });

  /** An expression opens the builder at its stem, with its other parts chosen. */
  function routeToBuild(item: PickerItem, scroll = true) {
    const { stem, parts } = splitExpression(item.code);
    // The details open without scrolling, because the builder is the card to be brought into view.
    // In final mode they aren't opened at all.
    if (!init.finalMode) set({ details: open({ item }, false) });
    openBuilder(stem, parts, scroll);
  }

  // Replaces the timer, the running search and the open panels, whether it was called by the
  // timer, the coder or `start`.
  async function search(text = store.get().query) {
    clearTimeout(timer);
    // Comes before the length check, so that an earlier search goes stale even if the new text is
    // too short to be searched.
    const isCurrent = searches.start();
    lastSearched = text.trim();
    closePanels();
    const tooShort = lastSearched.length < MIN_QUERY_LENGTH;
    set({ results: [], status: { text: tooShort ? 'Type at least 2 characters.' : 'Searching…' } });
    if (tooShort) return;
    try {
      const { items, truncated } = await find(post, lastSearched);
      if (!isCurrent()) return;
      const [first] = items;
      const hint = first ? 'Choose a result.' : t('icdNoMatchingConditions');
      set({
        results: items,
        status: { text: truncated ? 'Showing the first 20 matches. Refine the search to see others.' : hint },
      });
      // Only the first result can open the builder by itself, and without scrolling, so the list
      // of results stays in view.
      if (first && needsBuild(first) && !notFinal(first)) routeToBuild(first, false);
    } catch (error) {
      if (isCurrent()) set({ status: failed(error) });
    }
  }

  // Works by trimmed length: below 2 everything shown is cleared, at 2 the coder has to start the
  // search, and from 3 a timer starts it. Any earlier timer is dropped, so only the last keystroke
  // counts.
  function type(query: string) {
    clearTimeout(timer);
    lookups.cancel();
    set({ query, selection: null, footer: null, details: null });
    const text = query.trim();
    // Forgets the last search, so that going from "fev" to "fe" and back to "fev" searches again.
    if (text.length < AUTO_SEARCH_MIN_CHARS) lastSearched = '';
    if (text.length < MIN_QUERY_LENGTH) {
      searches.cancel();
      set({ results: [], builder: null, hierarchy: null, status: null });
    } else if (text.length >= AUTO_SEARCH_MIN_CHARS && text !== lastSearched) {
      timer = setTimeout(() => void search(query), AUTO_SEARCH_DELAY_MS);
    }
  }

  // Sorts a code into one of three outcomes: refused with a reason, sent to the builder for its
  // missing parts, or staged for `confirm`. A refused category also opens the hierarchy at its
  // stem.
  function stage(item: NonNullable<PickerState['selection']>) {
    // The search for the last letters would take the choice away again.
    clearTimeout(timer);
    lookups.cancel();
    const refusal = notFinal(item);
    if (refusal) {
      set({ selection: null, footer: { text: refusal.message } });
      if (refusal.kind === 'category') openHierarchy(refusal.stem);
    } else if (needsBuild(item)) routeToBuild(item);
    else set({ selection: item, footer: null, details: open({ item }, false) });
  }

  // For a code whose URI isn't known: fetches the full item first and then stages it like any
  // other.
  async function resolveAndStage(code: string) {
    const isCurrent = lookups.start();
    set({ builder: null, footer: { text: `Checking ${code} with WHO…` } });
    try {
      const { item } = await post('codeinfo', { code });
      if (!isCurrent()) return;
      if (!item.code || !item.uri) throw new Notice(`WHO did not return ${code}.`);
      // Cleared before staging, because the way to the builder doesn't touch the footer and
      // "Checking…" would stay there.
      set({ footer: null });
      stage(item);
    } catch (error) {
      if (isCurrent()) set({ footer: failed(error) });
    }
  }

  // The order of the cases matters. A term that needs postcoordination, or any term in final mode,
  // becomes a new search even if it has a URI. After that a URI is enough to stage it, a complete
  // expression goes to the builder, and the rest is looked up.
  function pickRelated(term: PickerItem & { requires_postcoordination?: boolean }) {
    set({ related: null });
    if (term.requires_postcoordination || init.finalMode) {
      set({ query: term.code });
      void search();
    } else if (term.uri) stage(term);
    else if (isComplete(term.code)) {
      const { stem, parts } = splitExpression(term.code);
      openBuilder(stem, parts);
    } else void resolveAndStage(term.code);
  }

  async function confirm() {
    const { selection, verifying } = store.get();
    // A second press during a check does nothing, so one choice isn't sent twice.
    if (!selection || verifying) return;
    const isLatest = verifications.start();
    // The coder may stage another code while this one is being verified.
    const isStillWanted = () => isLatest() && store.get().selection === selection;
    set({ verifying: true, footer: { text: `Verifying ${selection.code}…` } });
    try {
      const { item } = await post('selection-check', { code: selection.code, uri: selection.uri });
      if (!isStillWanted()) return;
      if (!item.code || !item.uri) throw new Notice('The server did not return a verified code and URI.');
      // The check may show that parts are missing which the staged item didn't tell of. An
      // expression from the builder is exempt, or it would be sent straight back there.
      if (needsBuild(item) && !selection.built) {
        set({ selection: null, footer: { text: `${item.code} needs postcoordination. Complete it in the builder.` } });
        routeToBuild(item);
        return;
      }
      const unknown = selection.causingUnknown && { causing_condition_unknown: true as const };
      // Sends code and URI as the check returned them. The bridge files verified choices under
      // those values, so the staged ones might not match.
      send({ t: 'select', choice: { code: item.code, uri: item.uri, ...unknown } });
    } catch (error) {
      if (!isStillWanted()) return;
      set({ footer: failed(error) });
      // A refusal because the code has finer ones below it leads to the hierarchy, unless the code
      // is an expression containing "/".
      if (error instanceof PickerError && NON_LEAF_REFUSAL.test(error.message) && !selection.code.includes('/')) {
        set({ selection: null });
        openHierarchy(splitExpression(selection.code).stem);
      }
    } finally {
      // Asks only whether this check is the latest, not whether its code is still staged.
      // Otherwise staging another code meanwhile would leave `verifying` on and block every later
      // confirm.
      if (isLatest()) set({ verifying: false });
    }
  }

  /** Makes everything that is pending stale. */
  function stop() {
    clearTimeout(timer);
    for (const requests of [searches, lookups, verifications]) requests.cancel();
  }

  return {
    store,
    type,
    search,
    stage,
    confirm,
    routeToBuild,
    openBuilder,
    openHierarchy,
    pickRelated,
    stop,

    /** At opening, and whenever the host replaces its bridge: what was asked of the old one is never answered. */
    start() {
      stop();
      // The check that `stop` has just made stale no longer lifts the flag itself.
      set({ verifying: false });
      if (store.get().query.trim().length >= MIN_QUERY_LENGTH) void search();
      else closePanels();
    },
    reset() {
      stop();
      // Without this, typing the same text after a reset wouldn't search.
      lastSearched = '';
      set({ ...NOTHING_OPEN, query: '', results: [], status: null, verifying: false });
    },
    addUncoded() {
      const text = store.get().query.trim();
      if (text) send({ t: 'uncoded', text });
      else set({ status: { text: 'Enter the condition text first.' } });
    },
    stageBuilt(expression: BuiltExpression) {
      stage({ ...expression, built: true });
      set({ builder: null });
    },
    stageFromHierarchy(code: string) {
      set({ hierarchy: null });
      void resolveAndStage(code);
    },
    moveInHierarchy(code: string) {
      const { hierarchy } = store.get();
      // Keeps `sequence`, so the open card moves to the code instead of starting afresh.
      if (hierarchy) set({ hierarchy: { ...hierarchy, code } });
    },
    openDetails: (item: PickerItem) => set({ details: open({ item }) }),
    openRelated: (item: PickerItem, chapter: RelatedChapter) => set({ related: open({ item, chapter }) }),
    close: (card: 'details' | 'builder' | 'hierarchy' | 'related') => set({ [card]: null }),
    clearSelection: () => set({ selection: null, footer: null }),
    setAnchor: (item: PickerItem) => set({ anchor: rowKey(item) }),
    setPreview: (preview: BuildPreview | null) => set({ preview }),
  };
}
