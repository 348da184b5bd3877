// Answers that the server would not take, kept in the tab's session storage so that a reload brings them back.
import { isRecord, isText } from '../../lib/guards';
import { quietly } from '../../lib/quietly';
import type { Answers } from '../../model/draft';

const PREFIX = 'tamsel-kept-draft:';

export interface KeptDraft {
  data: Answers;
  /** The server's `updated_at` that these answers were based on. */
  baseUpdatedAt: string;
  /** Digests of the answers that the server may have got since from this very tab, although its reply was lost. */
  unanswered?: readonly unknown[] | undefined;
}

/** Session storage may be missing, full or refused; then nothing is kept. */
const tryStorage = <Result>(use: (storage: Storage) => Result) => quietly(() => use(sessionStorage));

export function forgetKeptDraft(id: string | undefined): void {
  if (id) tryStorage((storage) => storage.removeItem(PREFIX + id));
}

export function readKeptDraft(id: string): KeptDraft | undefined {
  return tryStorage((storage) => {
    const text = storage.getItem(PREFIX + id);
    if (text === null) return undefined;
    const entry: unknown = JSON.parse(text);
    if (isRecord(entry) && isText(entry.baseUpdatedAt) && isRecord(entry.data)) {
      const unanswered = Array.isArray(entry.unanswered) ? entry.unanswered : undefined;
      return { data: entry.data as Answers, baseUpdatedAt: entry.baseUpdatedAt, unanswered };
    }
    storage.removeItem(PREFIX + id);
    return undefined;
  });
}

export function keepDraft(
  draft: { id: string; data: Answers } | undefined,
  baseUpdatedAt: string | undefined,
  unanswered: Iterable<string> = [],
): void {
  if (!draft || !baseUpdatedAt) return;
  const entry: KeptDraft = { data: draft.data, baseUpdatedAt, unanswered: [...unanswered] };
  tryStorage((storage) => storage.setItem(PREFIX + draft.id, JSON.stringify(entry)));
}

/** For signing out: whoever uses the tab next must not find them. */
export function clearKeptDrafts(): void {
  tryStorage((storage) => {
    const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index));
    for (const key of keys) if (key?.startsWith(PREFIX)) storage.removeItem(key);
  });
}
