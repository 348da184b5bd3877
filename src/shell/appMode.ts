import type { AccountRecord, Slot } from '../model/account';
import { routeOf } from './navigation';

export interface ModeSituation {
  pathname: string;
  userId: string | null | undefined;
  accounts: readonly AccountRecord[];
  slot: Slot;
  standaloneAvailable: boolean;
  enrolled?: boolean | undefined;
}

/** The way of working that users must not mistake for the real one, or for one with a server behind it. */
export function resolveModeBanner({
  pathname,
  userId,
  accounts,
  slot,
  standaloneAvailable,
  enrolled = false,
}: ModeSituation): 'demo' | 'standalone' | undefined {
  const route = routeOf(pathname);
  if (slot === 'demo' || route === '/demo') return 'demo';
  if (!standaloneAvailable) return undefined;
  if (userId && accounts.some((account) => account.user_id === userId && account.standalone)) return 'standalone';
  if (enrolled) return undefined;
  const standalonePage =
    route === '/standalone-setup' ||
    route === '/standalone' ||
    (route === '/' && accounts.some((account) => account.standalone));
  return standalonePage ? 'standalone' : undefined;
}
