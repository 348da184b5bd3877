/** The preview of all answers: the way there and back, and the form's position in the host's history. */
import { useEffect, useRef } from 'react';
import { useHandler } from './handlers';
import type { FormNavigation, FormNavigationState, FormView } from './types';

interface PreviewInputs {
  position: FormNavigationState;
  navigation: FormNavigation | undefined;
  setView: (view: FormView) => void;
  save: () => Promise<void>;
  /** Called when the questions are on the screen again, by whatever way. */
  onReturn: () => void;
}

export function usePreview({ position, navigation, setView, save, onReturn }: PreviewInputs) {
  const { data, ...place } = position;
  const { instrumentId, draftId, currentSection, view } = place;

  const leaving = useRef(false);
  const keepPosition = useHandler(() => {
    // The entry that is being left stays the preview, so that the way forward leads there again.
    if (!leaving.current) navigation?.replace(position);
    leaving.current = false;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these changes the position
  useEffect(keepPosition, [keepPosition, instrumentId, draftId, currentSection, data, view]);

  const opening = useRef(false);
  const open = useHandler(async () => {
    if (opening.current || view === 'preview') return;
    opening.current = true;
    await save().finally(() => {
      opening.current = false;
    });
    navigation?.push({ ...place, view: 'preview' });
    setView('preview');
  });
  const leave = useHandler(() => {
    leaving.current = navigation !== undefined;
    setView('form');
    navigation?.back();
  });
  /** False when the questions are what shows already. */
  const close = useHandler(() => {
    if (view !== 'preview') return false;
    leave();
    return true;
  });

  const returned = useHandler(onReturn);
  useEffect(() => (view === 'preview' ? returned : undefined), [view, returned]);

  return { open, leave, close };
}
