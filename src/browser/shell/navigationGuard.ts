/** Holds every way of leaving a page that has unsaved work until the user has decided. One guard per tab. */

export interface NavigationGuard {
  isDirty(): boolean;
  /** True when the work was saved. Absent where nothing can be saved on the way out. */
  save?: (() => Promise<boolean>) | undefined;
  saveFailed?: (() => boolean) | undefined;
  /** The work itself: another value after every change of the user's. */
  work?: (() => unknown) | undefined;
}

type LinkClick = Partial<
  Pick<MouseEvent, 'defaultPrevented' | 'button' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>
> & { preventDefault(): void };

let guard: NavigationGuard | undefined;
/** The leave that the user has chosen, and the work that they would leave. What they change after it is guarded again. */
let granted: { work: unknown } | undefined;
let pending: { leave: () => unknown } | undefined;
const listeners = new Set<() => void>();

export const isGuarded = (): boolean => guard?.isDirty() === true && !(granted && granted.work === guard.work?.());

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

/** Returns the function that removes the guard. */
export function registerNavigationGuard(next: NavigationGuard): () => void {
  guard = next;
  granted = undefined;
  window.addEventListener('beforeunload', askBeforeUnload);
  return () => {
    if (guard !== next) return;
    window.removeEventListener('beforeunload', askBeforeUnload);
    guard = undefined;
    granted = undefined;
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
export const leaveCanSave = (): boolean => guard?.save !== undefined;
export const leaveSaveFailed = (): boolean => guard?.saveFailed?.() === true;
export const stayOnPage = (): void => setPending(undefined);

export function leavePage(): void {
  const held = pending;
  if (!held) return;
  granted = { work: guard?.work?.() };
  setPending(undefined);
  held.leave();
}

/** For a leave that was granted and then called off, as a sign-out can be: the page is guarded again. */
export function withdrawLeave(): void {
  granted = undefined;
}

/** True when the page was left. A save that throws leaves the dialog open. */
export async function saveAndLeave(): Promise<boolean> {
  const [asked, held] = [guard, pending];
  if (!asked?.save || !held) return false;
  const saved = await asked.save();
  if (guard !== asked || pending !== held) return false;
  if (saved) leavePage();
  else stayOnPage();
  return saved;
}
