import { useEffect, useState } from 'react';
import { lifecycle } from '../../platform/lifecycle';

/** Where galleries stood when the app left the foreground: a look at another app or tab, and every PDF, closes the case. */
const leftAt = new Map<string, number>();

/** Which attachment a gallery shows. */
export function useGalleryPosition(id: string) {
  const [position, setPosition] = useState(() => leftAt.get(id) ?? 0);
  useEffect(
    () => () => {
      if (lifecycle() === 'active') leftAt.delete(id);
      else leftAt.set(id, position);
    },
    [id, position],
  );
  return [position, setPosition] as const;
}
