import { useEffect, useRef, useState } from 'react';
import { createStore } from './createStore';
import { useInFront } from './useInFront';
import { type IsCurrent, useLatest } from './useLatest';
import { useStableCallback } from './useStableCallback';

/** What the data belongs to, compared element by element like a dependency list. Null: nothing to load or to show. */
export type LoadKey = readonly unknown[] | null;

export interface LoadOptions {
  /** Keeps the data but loads nothing and ignores what is in flight; loads again when the pause ends. */
  paused?: boolean;
  /** A change loads again and keeps the old data meanwhile, as for `lockVersion`. */
  version?: unknown;
  /** Forgets the data while the app is in the background, and loads it again on return. */
  dropInBackground?: boolean;
  /** Words a failure, once and outside rendering (`errorText` also writes to the error log). */
  errorText?: (error: unknown) => string;
}

interface LoadFailure {
  cause: unknown;
  /** Empty without the `errorText` option. */
  text: string;
}

export interface Load<Data> {
  /** Never that of another key. It stays during a reload and after a failed one. */
  data: Data | undefined;
  error: LoadFailure | undefined;
  loading: boolean;
  /** Supersedes what is in flight. Never rejects. */
  reload(): Promise<void>;
  /** Like `reload`, with another way to get the data. */
  loadWith(load: (isCurrent: IsCurrent) => Promise<Data>): Promise<void>;
  /** Changes loaded data in place, as after a save. */
  update(change: (data: Data) => Data): void;
}

interface State<Data> {
  key: LoadKey;
  data?: Data | undefined;
  error?: LoadFailure | undefined;
  loading: boolean;
}

const retries = createStore(0);

/** For when the reason of many failures is over, as after a new sign-in. */
export const retryFailedLoads = (): void => retries.set(retries.get() + 1);

/** For loads that don't go through `useLoad`. */
export function useFailureRetry(failed: boolean, load: () => unknown): void {
  const retry = useStableCallback(() => void (failed && load()));
  useEffect(() => retries.subscribe(retry), [retry]);
}

const sameKey = (one: LoadKey, other: LoadKey) =>
  one && other ? one.length === other.length && one.every((part, at) => Object.is(part, other[at])) : one === other;

/** Loads data for a key and ignores stale responses. `load` needs no memoising; the returned functions are stable. */
export function useLoad<Data>(
  wantedKey: LoadKey,
  load: (isCurrent: IsCurrent) => Promise<Data>,
  { paused = false, version, dropInBackground = false, errorText }: LoadOptions = {},
): Load<Data> {
  const inFront = useInFront();
  const nextKey = dropInBackground && !inFront ? null : wantedKey;
  const fresh: State<Data> = { key: nextKey, loading: nextKey !== null };
  const [held, setState] = useState(fresh);
  const state = sameKey(held.key, nextKey) ? held : fresh;
  if (state !== held) setState(state);
  const { key } = state;
  const latest = useLatest();
  const lastTask = useRef(load);

  const loadWith = useStableCallback(async (task: (isCurrent: IsCurrent) => Promise<Data>) => {
    if (key === null || paused) return;
    lastTask.current = task;
    const isCurrent = latest.start();
    const change = (changes: Partial<State<Data>>) =>
      setState((before) => (before.key === key ? { ...before, ...changes } : before));
    change({ loading: true, error: undefined });
    try {
      const data = await task(isCurrent);
      if (isCurrent()) change({ data, error: undefined, loading: false });
    } catch (cause) {
      if (isCurrent()) change({ error: { cause, text: errorText?.(cause) ?? '' }, loading: false });
    }
  });
  const loadAnew = useStableCallback(load);
  const reload = useStableCallback(() => loadWith(loadAnew));
  const update = useStableCallback((change: (data: Data) => Data) =>
    setState((before) => (before.data === undefined ? before : { ...before, data: change(before.data) })),
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: `reload` reads the key and the pause; `version` only triggers
  useEffect(() => {
    void reload();
    return latest.cancel;
  }, [key, paused, version]);

  // Not always a reload: a list whose next page failed keeps the rows that it has.
  useFailureRetry(state.error !== undefined, () => loadWith(lastTask.current));

  return { data: state.data, error: state.error, loading: state.loading && !paused, reload, loadWith, update };
}
