// The second JavaScript runtime, on which Android runs gestures and animations. A worklet gets there as source text with
// copies of what it captured, so one that calls an ordinary function fails as it would on a phone.
import { globals, host, lenient, nothing } from './phone';

type Runtime = typeof globals;
type Unpack = (runtime: Runtime) => unknown;
type Work = (...args: unknown[]) => unknown;
type Fields = Record<string, object>;

const FRAME_MS = 16;
/** The unpackers' texts come each with its location and its source map. */
const ARGUMENTS_PER_UNPACKER = 3;

const ui: Runtime = host.createRuntime();
const unpackers = new WeakMap<object, Unpack>();
/** The values that both runtimes read and write. */
const cells = new WeakMap<object, { value: unknown }>();

function packed(unpack: Unpack, ref: object = { __serializableRef: true }): object {
  unpackers.set(ref, unpack);
  return ref;
}

const unpack = (ref: object, runtime: Runtime) => unpackers.get(ref)?.(runtime);
const asItIs = (value: unknown) => packed(() => value);
const listIn = (runtime: Runtime, refs: object[]) => runtime.Array.from(refs, (ref: object) => unpack(ref, runtime));

function objectIn(runtime: Runtime, fields: Fields): object {
  const object = new runtime.Object();
  for (const [name, ref] of Object.entries(fields)) object[name] = unpack(ref, runtime);
  return object;
}

function oncePerRuntime(make: Unpack): Unpack {
  const made = new Map<Runtime, unknown>();
  return (runtime) => (made.has(runtime) ? made : made.set(runtime, make(runtime))).get(runtime);
}

const kinds = {
  Undefined: () => asItIs(undefined),
  Null: () => asItIs(null),
  Boolean: asItIs,
  Number: asItIs,
  String: asItIs,
  RegExp: (source: string, flags: string) => packed((runtime) => new runtime.RegExp(source, flags)),
  HostObject: asItIs,
  TurboModuleLike: asItIs,
  Synchronizable: (value: object) => value,
  Array: (refs: object[]) => packed((runtime) => listIn(runtime, refs)),
  Set: (refs: object[]) => packed((runtime) => new runtime.Set(listIn(runtime, refs))),
  Map: (keys: object[], values: object[]) =>
    packed((runtime) => new runtime.Map(keys.map((key, at) => listIn(runtime, [key, values[at] ?? {}])))),
  Object(fields: Fields, retained: boolean) {
    const make: Unpack = (runtime) => objectIn(runtime, fields);
    return packed(retained ? oncePerRuntime(make) : make);
  },
  Worklet: (fields: Fields) => packed(oncePerRuntime((runtime) => runtime.__valueUnpacker(objectIn(runtime, fields)))),
  NonWorkletFunction(work: Work, name?: string) {
    const make: Unpack = (runtime) => (runtime === ui ? packed(make, ui.__remoteFunctionUnpacker(name)) : work);
    return packed(make);
  },
};

const creators = (prefix: string) =>
  Object.fromEntries(Object.entries(kinds).map(([kind, create]) => [prefix + kind, create]));

function createSynchronizable(value: unknown, isFixed: boolean): object {
  const cell = { value };
  function newRef(): object {
    const ref = packed((runtime) => runtime.__synchronizableUnpacker(newRef(), isFixed));
    cells.set(ref, cell);
    return ref;
  }
  return newRef();
}

function createShareable(_runtimeId: number, initial: object, _atOnce: boolean, decorate: object): object {
  const hosted = oncePerRuntime(() => ui.__shareableHostUnpacker(unpack(initial, ui), unpack(decorate, ui)));
  const ref: object = packed((runtime) => (runtime === ui ? hosted(ui) : ref));
  return ref;
}

function moduleFor(caller: Runtime) {
  const runSync = (worklet: object) => unpack((unpack(worklet, ui) as () => object)(), caller);
  const read = (ref: object) => {
    const value = cells.get(ref)?.value;
    return typeof value === 'object' && value !== null ? unpack(value, caller) : value;
  };
  const write = (ref: object, value: unknown) => void Object.assign(cells.get(ref) ?? {}, { value });
  return lenient({
    ...creators('createSerializable'),
    createSynchronizable,
    createShareable,
    synchronizableGetDirty: read,
    synchronizableGetBlocking: read,
    synchronizableSetDirty: write,
    synchronizableSetBlocking: write,
    loadUnpackersWithCode(...texts: string[]) {
      for (const code of texts.filter((_, at) => at % ARGUMENTS_PER_UNPACKER === 0)) ui.eval(code)();
    },
    runOnUISync: runSync,
    runOnRuntimeSyncWithId: (_runtimeId: number, worklet: object) => runSync(worklet),
    scheduleOnUI: (worklets: object, args: object) =>
      setTimeout(() => {
        const argsOf = unpack(args, ui) as unknown[][];
        for (const [at, work] of (unpack(worklets, ui) as Work[]).entries()) work(...(argsOf[at] ?? []));
      }),
    scheduleOnRN: (work: object, args?: object) =>
      setTimeout(() => (unpack(work, globals) as Work)(...(args ? (unpack(args, globals) as unknown[]) : []))),
    reportFatalErrorOnJS: (message: string) => host.fault(`worklet: ${message}`),
  });
}

/** What the animation runtime last gave to a view, past React. */
export const animated: { transform?: Record<string, number>[] } = {};

function installRuntime(): void {
  Object.assign(ui, creators('_createSerializable'), {
    global: ui,
    _WORKLET: true,
    __DEV__: false,
    __RUNTIME_KIND: 2,
    __workletsModuleProxy: moduleFor(ui),
    HermesInternal: { enqueueJob: host.queueMicrotask },
    performance: { now: Date.now },
    __drainMicrotasks: nothing,
    __nativeRequestAnimationFrame: (work: Work) => setTimeout(() => work(Date.now()), FRAME_MS),
    _getAnimationTimestamp: Date.now,
    _maybeFlushUIUpdatesQueue: nothing,
    _updateProps: (operations: { updates: object }[]) =>
      Object.assign(animated, ...operations.map(({ updates }) => updates)),
  });
  globals.__workletsModuleProxy = moduleFor(globals);
}

const GESTURE_EVENT = 'onGestureHandlerReanimatedEvent';
const gestureListeners = new Map<number, object>();
const gestureTags = new Map<string, number>();
let listenerCount = 0;

function installAnimations(): boolean {
  globals.__reanimatedModuleProxy = lenient({
    registerEventHandler(listener: object, event: string) {
      listenerCount += 1;
      if (event === GESTURE_EVENT) gestureListeners.set(listenerCount, listener);
      return listenerCount;
    },
    unregisterEventHandler: (id: number) => gestureListeners.delete(id),
    getSettledUpdates: () => [],
  });
  return true;
}

const [UNDETERMINED, BEGAN, ACTIVE, END] = [0, 2, 4, 5];

/** One gesture with a single move, as the newest recogniser of its kind reports it. */
export function gesture(kind: 'Pinch' | 'Pan' | 'Tap', handlerData: object): void {
  const steps = [
    { oldState: UNDETERMINED, state: BEGAN },
    { oldState: BEGAN, state: ACTIVE },
    { state: ACTIVE },
    { oldState: ACTIVE, state: END },
  ];
  const event = { eventName: GESTURE_EVENT, handlerTag: gestureTags.get(`${kind}GestureHandler`), handlerData };
  for (const step of steps)
    for (const listener of gestureListeners.values()) (unpack(listener, ui) as Work)(Date.now(), { ...event, ...step });
}

export const workletModules = {
  WorkletsModule: { installTurboModule: installRuntime },
  ReanimatedModule: { installTurboModule: installAnimations },
  RNGestureHandlerModule: {
    createGestureHandler: (name: string, tag: number) => void gestureTags.set(name, tag),
    installUIRuntimeBindings: () => true,
  },
};
