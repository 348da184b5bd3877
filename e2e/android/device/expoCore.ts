// The base classes that Expo's native core gives every module.

type Listener = (...args: unknown[]) => void;

const listenersOf = new WeakMap<object, Map<string, Set<Listener>>>();

function listeners(emitter: object, event: string): Set<Listener> {
  const events = listenersOf.get(emitter) ?? new Map<string, Set<Listener>>();
  const set = events.get(event) ?? new Set();
  listenersOf.set(emitter, events.set(event, set));
  return set;
}

export class EventEmitter {
  addListener(event: string, listener: Listener) {
    listeners(this, event).add(listener);
    return { remove: () => this.removeListener(event, listener) };
  }
  removeListener(event: string, listener: Listener) {
    listeners(this, event).delete(listener);
  }
  removeAllListeners(event: string) {
    listeners(this, event).clear();
  }
  listenerCount(event: string) {
    return listeners(this, event).size;
  }
  emit(event: string, ...args: unknown[]) {
    for (const listener of [...listeners(this, event)]) listener(...args);
  }
}

export class SharedObject extends EventEmitter {
  release() {}
}
