// What a browser keeps for a page. The phone has no such storage.

export const browserSessionStore = (): Storage | undefined => undefined;
export const browserLocalStore = (): Storage | undefined => undefined;
