import { isRecord } from '../../lib/guards';
import { guardedNavigate, isGuarded } from './navigationGuard';

/** The router's name for a page's entry. The questionnaire's preview has an entry of its own under the same name. */
const pageOf = (state: unknown) => (isRecord(state) ? state.id : undefined);

/**
 * A browser without the Navigation API tells of a step through its history only once it is made, and not which way it
 * went. While work is unsaved the router is kept from hearing of it, and the page is put on top again, so that the step
 * is now one back. To be called before the router starts: a window may call its listeners in the order they came in.
 */
export function guardHistorySteps(): void {
  if ('navigation' in window) return;
  let own: { state: unknown; url: string } | undefined;
  // Only the user's input makes work unsaved, and by then the router has written the page's entry.
  const remember = () => {
    own = { state: history.state, url: location.href };
  };
  for (const name of ['click', 'input']) addEventListener(name, remember, true);
  addEventListener('popstate', (event) => {
    if (!own || !isGuarded()) return;
    const page = pageOf(own.state);
    if (page !== undefined && pageOf(event.state) === page) return;
    event.stopImmediatePropagation();
    history.pushState(own.state, '', own.url);
    guardedNavigate(() => history.back());
  });
}
