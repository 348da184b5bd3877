// Finds views by their accessible name and sends them real touch and text events, through React Native's responders.
import { deviceEvent, phone, sleep } from './phone';
import { dispatch, type NativeView, rootViews } from './views';

type Name = string | RegExp;
type Kind = (view: NativeView) => boolean;

/** Generous, for a busy machine. */
const PATIENCE_MS = 30_000;

const isShown = ({ props }: NativeView) => props.display !== 'none' && props.activityState !== 0;
const shownChildren = ({ name, children }: NativeView) =>
  (name === 'RNSScreenStack' ? children.slice(-1) : children).filter(isShown);

const viewsIn = (views: NativeView[]): NativeView[] => views.flatMap((view) => [view, ...viewsIn(shownChildren(view))]);

/** A dialog is a window of its own: it takes every touch, and the back key. */
const topWindow = () => viewsIn(rootViews()).findLast(({ name }) => name === 'ModalHostView');

/** All views below these; without any, all that a finger can reach. */
export function allViews(views?: NativeView[]): NativeView[] {
  const window = views ? undefined : topWindow();
  return viewsIn(views ?? (window ? [window] : rootViews()));
}

export function textOf(view: NativeView): string {
  if (view.name === 'RCTRawText') return view.props.text;
  return shownChildren(view)
    .map(textOf)
    .join(/Text/.test(view.name) ? '' : ' ')
    .trim();
}

export const nameOf = (view: NativeView): string => view.props.accessibilityLabel ?? textOf(view);
export const roleOf = ({ props }: NativeView): string => props.role ?? props.accessibilityRole ?? '';

export const isField: Kind = ({ name }) => name === 'AndroidTextInput';
export const isPressable: Kind = (view) =>
  view.props.accessible && view.props.focusable && !isField(view) && !view.props.accessibilityState?.disabled;

export const screenText = (): string =>
  viewsIn(rootViews())
    .filter(({ name }) => name === 'RCTText')
    .map(textOf)
    .join(' | ');

export const controlsText = (): string =>
  allViews()
    .filter((view) => isPressable(view) || isField(view))
    .map((view) => `[${isField(view) ? 'field' : roleOf(view)}] ${nameOf(view)}`)
    .join('; ');

/** The last one, as a form's button comes after the row that opened it. */
export const find = (kind: Kind, name: Name): NativeView | undefined =>
  allViews().findLast(
    (view) => kind(view) && (typeof name === 'string' ? nameOf(view) === name : name.test(nameOf(view))),
  );

export async function until<Found>(what: Name, look: () => Found): Promise<NonNullable<Found>> {
  for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await sleep(10)) {
    const found = look();
    if (found) return found;
  }
  throw new Error(`never saw ${what}`);
}

export async function touch(view: NativeView): Promise<void> {
  const at = { pageX: 5, pageY: 5, locationX: 5, locationY: 5 };
  const point = { identifier: 0, target: view.tag, timestamp: Date.now(), ...at };
  dispatch(view, 'topTouchStart', { ...point, touches: [point], changedTouches: [point] });
  dispatch(view, 'topTouchEnd', { ...point, touches: [], changedTouches: [point] });
  await sleep(15);
}

let eventCount = 0;

export async function write(field: NativeView, text: string, { blur = true } = {}): Promise<void> {
  eventCount += 1;
  dispatch(field, 'topFocus');
  dispatch(field, 'topChange', { text, eventCount });
  await sleep(5);
  if (blur) dispatch(field, 'topBlur');
  await sleep(5);
}

export const see = (text: Name) =>
  until(text, () => (typeof text === 'string' ? screenText().includes(text) : text.test(screenText())));
export const press = async (name: Name) => touch(await until(name, () => find(isPressable, name)));
/** A button of the first card that has such a test id and this text. */
export async function pressOnCard(id: RegExp, text: string, button: string): Promise<void> {
  const cards = () => allViews().filter((view) => id.test(view.props.testID ?? '') && textOf(view).includes(text));
  const isWanted = (view: NativeView) => isPressable(view) && nameOf(view).startsWith(button);
  await touch(await until(`${button} of ${text}`, () => allViews(cards()).find(isWanted)));
}

export async function back(): Promise<void> {
  const window = topWindow();
  if (window) dispatch(window, 'topRequestClose');
  else deviceEvent('hardwareBackPress');
  await sleep(15);
}

const POSITIVE_BUTTON = -1;

export async function confirmAlert(button: string): Promise<void> {
  const alert = await until(button, () => phone.alerts.find(({ buttonPositive }) => buttonPositive === button));
  phone.alerts = phone.alerts.filter((other) => other !== alert);
  alert.answer('buttonClicked', POSITIVE_BUTTON);
}

const KEYBOARD = { screenX: 0, screenY: 420, width: 360, height: 284 };

export async function showKeyboard(shown: boolean): Promise<void> {
  deviceEvent(shown ? 'keyboardDidShow' : 'keyboardDidHide', { endCoordinates: KEYBOARD });
  await sleep(15);
}

export const withId = (id: string) => allViews().find(({ props }) => props.testID === id);
export const pressId = async (id: RegExp) =>
  touch(await until(id, () => allViews().find((view) => isPressable(view) && id.test(view.props.testID ?? ''))));
export const fill = async (name: Name, text: string) => write(await until(name, () => find(isField, name)), text);
