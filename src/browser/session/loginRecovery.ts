// ".invalid" is reserved: no real site can have this origin.
const PLACEHOLDER = 'https://tamsel.invalid/app/';

const currentPage = () => (typeof window === 'undefined' ? PLACEHOLDER : window.location.href);

/** Where to sign in so as to come back to this page. Any address but the server's own sign-in page gives "/". */
export function loginRecoveryUrl(loginUrl?: string, actionCode?: string, page: string = currentPage()): string {
  if (actionCode === 'terms_required') return '/profile/force-password-change';
  if (!loginUrl) return '/';
  try {
    const base = new URL(page, PLACEHOLDER);
    const login = new URL(loginUrl, base);
    const isOurs = /^https?:$/.test(login.protocol) && login.origin === base.origin;
    if (!isOurs || login.pathname !== '/vaauth/valogin') return '/';
    login.searchParams.set('next', /^\/app(\/|$)/.test(base.pathname) ? base.pathname + base.search : '/app/');
    return /^\/(?!\/)/.test(loginUrl) ? login.pathname + login.search + login.hash : login.href;
  } catch {
    return '/';
  }
}
