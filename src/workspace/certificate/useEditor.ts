import { useEffect, useLayoutEffect, useState } from 'react';
import { createLatest } from '../../lib/useLatest';
import { onLifecycle } from '../../platform/lifecycle';
import { useCaseMemory } from '../keptEntries';
import { useOutcomeToast } from '../useOutcomeToast';
import { createEditor, type DorisPanelProps, type Editor } from './editor';

/** The editor of the case and step that the panel shows; another case, step or API gets a new one. */
export function useEditor(props: DorisPanelProps): Editor {
  const announce = useOutcomeToast();
  const memory = useCaseMemory();
  const [held, setHeld] = useState(() => createEditor(props, announce, memory));
  const editor = held.owns(props, memory) ? held : createEditor(props, announce, memory);
  if (editor !== held) setHeld(editor);

  useLayoutEffect(() => editor.follow(props));
  // Before the form is seen: it takes what is typed at once.
  useLayoutEffect(() => {
    editor.activate();
    return editor.deactivate;
  }, [editor]);

  // No certificate stays on screen while the app is in the background; the in-memory draft keeps the work.
  useEffect(() => {
    const returns = createLatest();
    let away = false;
    const stop = onLifecycle((state) => {
      const isLatest = returns.start();
      if (state !== 'active') editor.hide();
      else if (away) void editor.returnToFront(isLatest);
      away = state !== 'active';
    });
    return () => {
      stop();
      returns.cancel();
    };
  }, [editor]);

  return editor;
}
