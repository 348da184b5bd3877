import { useEffect, useRef } from 'react';

/**
 * For messages that appear when a field is left. A mouse takes the focus as its button goes down: a message shown then
 * moves the pressed control from under it, and the click is lost. So it waits until the button is up again.
 */
export function useAfterPress(): (show: () => void) => void {
  const isPressing = useRef(false);
  useEffect(() => {
    function onDown(): void {
      isPressing.current = true;
      setTimeout(() => {
        isPressing.current = false;
      });
    }
    document.addEventListener('mousedown', onDown, true);
    return () => document.removeEventListener('mousedown', onDown, true);
  }, []);
  return (show) =>
    isPressing.current ? document.addEventListener('mouseup', show, { capture: true, once: true }) : show();
}
