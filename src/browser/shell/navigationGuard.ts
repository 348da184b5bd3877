/** Holds every way of leaving a page that has unsaved work until the user has decided. One guard per tab. */

export interface NavigationGuard {
  isDirty(): boolean;
  /** True when the work was saved. */
  save(): Promise<boolean>;
  saveFailed?: (() => boolean) | undefined;
}

type LinkClick = Partial<
  Pick<MouseEvent, 'defaultPrevented' | 'button' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>
> & { preventDefault(): void };

let guard: NavigationGuard | undefined;
let leaveGranted = false;
let pending: { leave: () => unknown } | undefined;
const listeners = new Set<() => void>();
/** How the user's next action on the page begins. */
const ACTIONS = ['pointerdown', 'keydown', 'input'];

export const isGuarded = (): boolean => !leaveGranted && guard?.isDirty() === true;

function setPending(next: typeof pending): void {
  if (pending === next) return;
  pending = next;
  for (const listener of [...listeners]) listener();
}

function askBeforeUnload(event: BeforeUnloadEvent): void {
  if (!isGuarded()) return;
  event.preventDefault();
  event.returnValue = '';
}

/** For a leave that was granted and then didn't happen, as a sign-out that was called off: the page is guarded again. */
export function withdrawLeave(): void {
  leaveGranted = false;
}

/** Returns the function that removes the guard. */
export function registerNavigationGuard(next: NavigationGuard): () => void {
  guard = next;
  leaveGranted = false;
  window.addEventListener('beforeunload', askBeforeUnload);
  // Whoever can still work on the page has not left it.
  for (const name of ACTIONS) window.addEventListener(name, withdrawLeave, true);
  return () => {
    if (guard !== next) return;
    window.removeEventListener('beforeunload', askBeforeUnload);
    for (const name of ACTIONS) window.removeEventListener(name, withdrawLeave, true);
    guard = undefined;
    leaveGranted = false;
    setPending(undefined);
  };
}

/** Runs the action now, or after the leave dialog. A second leave while one is waiting is dropped. */
export function guardedNavigate<Result>(action: () => Result): Result | undefined {
  if (!isGuarded()) return action();
  if (!pending) setPending({ leave: action });
  return undefined;
}

/** True when the click was taken over; false when the browser should follow the link. */
export function holdLinkClick(event: LinkClick, href: string, beforeLeaving?: () => void): boolean {
  const modified = event.metaKey || event.ctrlKey || event.shiftKey || event.altKey;
  if (event.defaultPrevented || event.button || modified || !isGuarded()) return false;
  event.preventDefault();
  guardedNavigate(() => {
    beforeLeaving?.();
    window.location.assign(href);
  });
  return true;
}

export function subscribeLeaveDialog(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export const leaveDialogOpen = (): boolean => pending !== undefined;
export const leaveSaveFailed = (): boolean => guard?.saveFailed?.() === true;
export const stayOnPage = (): void => setPending(undefined);

export function leavePage(): void {
  const held = pending;
  if (!held) return;
  leaveGranted = true;
  setPending(undefined);
  held.leave();
}

/** True when the page was left. A save that throws leaves the dialog open. */
export async function saveAndLeave(): Promise<boolean> {
  const [asked, held] = [guard, pending];
  if (!asked || !held) return false;
  const saved = await asked.save();
  if (guard !== asked || pending !== held) return false;
  if (saved) leavePage();
  else stayOnPage();
  return saved;
}
