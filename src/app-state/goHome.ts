import { type Href, useRouter } from 'expo-router';
import { useEffect } from 'react';

export type HomeRouter = Pick<ReturnType<typeof useRouter>, 'canDismiss' | 'dismissAll' | 'replace'>;

/** Leaves no screen behind that "back" could return to. */
export function goHome(router: HomeRouter, path: Href = '/'): void {
  if (router.canDismiss()) router.dismissAll();
  router.replace(path);
}

export function RedirectHome(): null {
  const router = useRouter();
  useEffect(() => goHome(router), [router]);
  return null;
}
