/**
 * Keeps the form's position in the browser's history, so that its back and forward buttons move between the form and
 * its preview. Answers are never written there.
 */
import { isRecord } from '../engine/values';
import type { FormNavigation, FormNavigationState } from '../form/types';

const STATE_KEY = '__whoVaFormNavigation';

const page = (): Window | undefined => (typeof window === 'undefined' ? undefined : window);

const read = (): FormNavigationState | undefined => {
  const entry: unknown = page()?.history.state;
  const state = isRecord(entry) ? entry[STATE_KEY] : undefined;
  if (!isRecord(state)) return undefined;
  const { instrumentId, draftId, currentSection, view } = state;
  if (typeof instrumentId !== 'string' || typeof draftId !== 'string' || typeof currentSection !== 'string') {
    return undefined;
  }
  return view === 'form' || view === 'preview' ? { instrumentId, draftId, currentSection, view } : undefined;
};

/** The current entry's state with the form's position in it; whatever else it holds stays. */
const entryWith = ({ instrumentId, draftId, currentSection, view }: FormNavigationState) => {
  const entry: unknown = page()?.history.state;
  return { ...(isRecord(entry) && entry), [STATE_KEY]: { instrumentId, draftId, currentSection, view } };
};

export const navigation: FormNavigation = {
  read,
  replace(state) {
    const before = read();
    const isSame =
      before?.instrumentId === state.instrumentId &&
      before.draftId === state.draftId &&
      before.currentSection === state.currentSection &&
      before.view === state.view;
    // The form calls this with every keystroke, and browsers refuse to write their history that often.
    if (!isSame) page()?.history.replaceState(entryWith(state), '');
  },
  push: (state) => page()?.history.pushState(entryWith(state), ''),
  back: () => page()?.history.back(),
  subscribe(listener) {
    const tell = () => listener(read());
    page()?.addEventListener('popstate', tell);
    return () => page()?.removeEventListener('popstate', tell);
  },
};
