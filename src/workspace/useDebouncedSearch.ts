import { type Load, type LoadKey, type LoadOptions, useLoad } from '../lib/useLoad';

const PAUSE_MS = 250;

/** Like `useLoad`, but asks only once the key and the version have stood still for a moment. */
export function useDebouncedSearch<Reply>(
  key: LoadKey,
  search: () => Promise<Reply>,
  options?: LoadOptions,
): Load<Reply | undefined> {
  return useLoad(
    key,
    async (isCurrent) => {
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
      return isCurrent() ? search() : undefined;
    },
    options,
  );
}
