import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { isDemoServer } from '../accounts/accountServer';
import { withDemoPrefix } from './demoTitle';

/** Marks the public demo in the browser's tab too, also after the router has set another title. */
export function useDemoDocumentTitle(): void {
  const pathname = usePathname();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page can bring a title of its own
  useEffect(() => {
    if (isDemoServer(window.location.origin)) document.title = withDemoPrefix(document.title);
  }, [pathname]);
}
