// The native view tree, with what Android's views refuse.
import { globals, host, lenient } from './phone';

// biome-ignore lint/suspicious/noExplicitAny: props of any native view
type Props = Record<string, any>;

export interface NativeView {
  tag: number;
  name: string;
  props: Props;
  handle: unknown;
  children: NativeView[];
}

export const SCREEN = { width: 360, height: 720 };
export const WINDOW_METRICS = { insets: { top: 24, left: 0, right: 0, bottom: 16 }, frame: { x: 0, y: 0, ...SCREEN } };
const ROW_HEIGHT = 48;
const SCROLLER_HEIGHT = 640;
const ANDROID_ROLES = `none button dropdownlist togglebutton link search image imagebutton keyboardkey text adjustable
  summary header alert checkbox combobox menu menubar menuitem progressbar radio radiogroup scrollbar spinbutton switch
  tab tabbar tablist timer list grid pager toolbar`.split(/\s+/);

let root: NativeView[] = [];
let handleEvent: (handle: unknown, type: string, event: object) => void;

export const rootViews = () => root;
export const dispatch = (view: NativeView, type: string, event: object = {}) =>
  handleEvent(view.handle, type, { target: view.tag, ...event });

function checkProps(name: string, props: Props | null): void {
  for (const [key, value] of Object.entries(props ?? {})) {
    if (key === 'accessibilityRole' && value !== null && !ANDROID_ROLES.includes(value))
      host.fault(`Android throws on accessibilityRole "${value}"`);
    if (typeof value === 'number' && !Number.isFinite(value)) host.fault(`${name}.${key} is ${value}`);
  }
}

function clone(view: NativeView, props: Props | null, children: NativeView[]): NativeView {
  checkProps(view.name, props);
  return { ...view, props: { ...view.props, ...props }, children: [...children] };
}

function loadImage(view: NativeView): void {
  const [{ uri }] = view.props.source;
  if (uri.startsWith('file:') && !host.files.stat(uri)) dispatch(view, 'topError', { error: 'No such file' });
  else dispatch(view, 'topLoad', { source: { uri, width: 800, height: 600 } });
}

/** What a view reports by itself once it is on the screen. */
function announce(view: NativeView): void {
  const height = /Scroll/.test(view.name) || view.props.flex ? SCROLLER_HEIGHT : ROW_HEIGHT;
  if (view.props.onLayout) dispatch(view, 'topLayout', { layout: { x: 0, y: 0, width: SCREEN.width, height } });
  if (view.name === 'RNCSafeAreaProvider') dispatch(view, 'topInsetsChange', WINDOW_METRICS);
  if (view.props.shouldNotifyLoadEvents) loadImage(view);
  if (view.name === 'ModalHostView') dispatch(view, 'topShow');
}

type Measured = (...numbers: number[]) => void;
const BOX = [0, 0, SCREEN.width, ROW_HEIGHT];

/** There is no layout: every view is one row at the top. */
export const measuring = {
  linkRootNode: (tag: number) => ({ tag }),
  isConnected: () => true,
  getChildNodes: () => [],
  getParentNode: () => null,
  getBoundingClientRect: () => BOX,
  getOffset: () => [null, 0, 0],
  getScrollPosition: () => [0, 0],
  getScrollSize: () => [SCREEN.width, SCREEN.height],
  getInnerSize: () => [SCREEN.width, ROW_HEIGHT],
  measure: (_view: unknown, done: Measured) => done(...BOX, 0, 0),
  measureInWindow: (_view: unknown, done: Measured) => done(...BOX),
  measureLayout: (_view: unknown, _ancestor: unknown, _failed: unknown, done: Measured) => done(...BOX),
};

export function installViews(): void {
  globals.__nativeComponentRegistry__hasComponent = () => true;
  globals.nativeFabricUIManager = lenient({
    createNode(tag: number, name: string, _root: number, props: Props | null, handle: unknown): NativeView {
      checkProps(name, props);
      const view = { tag, name, props: props ?? {}, handle, children: [] };
      setTimeout(() => announce(view));
      return view;
    },
    cloneNode: (view: NativeView) => clone(view, null, view.children),
    cloneNodeWithNewProps: (view: NativeView, props: Props) => clone(view, props, view.children),
    cloneNodeWithNewChildren: (view: NativeView) => clone(view, null, []),
    cloneNodeWithNewChildrenAndProps: (view: NativeView, props: Props) => clone(view, props, []),
    appendChild(parent: NativeView, child: NativeView) {
      if (child.name === 'RCTRawText' && !/Text/.test(parent.name))
        host.fault(`text outside <Text>: "${child.props.text}"`);
      parent.children.push(child);
    },
    createChildSet: () => [],
    appendChildToSet: (set: NativeView[], child: NativeView) => set.push(child),
    completeRoot(_root: number, set: NativeView[]) {
      root = set;
    },
    registerEventHandler(handler: typeof handleEvent) {
      handleEvent = handler;
    },
    ...measuring,
    unstable_DefaultEventPriority: 0,
    unstable_DiscreteEventPriority: 1,
    unstable_ContinuousEventPriority: 2,
    unstable_IdleEventPriority: 3,
    unstable_getCurrentEventPriority: () => 0,
  });
}
