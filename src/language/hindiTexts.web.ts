/**
 * The built-in Hindi texts, which a browser fetches when Hindi is first shown. English stands in until they are there.
 * Without a connection it stays at that, and whoever asks next tries again.
 */
import type { TextTable } from './strings';

let texts: TextTable | undefined;
let loading: Promise<void> | undefined;

/** What is there by now; whoever wants to hear of the rest starts the fetching. */
export function hindiTexts(whenFetched?: () => void): TextTable {
  if (whenFetched && !texts && !loading) void loadHindiTexts().then(() => texts && whenFetched());
  return texts ?? {};
}

/** Never fails. */
export function loadHindiTexts(): Promise<void> {
  loading ??= import('./hindi').then(
    ({ hindi }) => {
      texts = hindi;
    },
    () => {
      loading = undefined;
    },
  );
  return loading;
}
