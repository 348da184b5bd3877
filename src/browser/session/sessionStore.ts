/** Who is signed in to this tab, and what lives as long as their session. */
import { drainNotificationPages } from '../../accounts/notificationPages';
import { setBrowserDraftOwner } from '../../coding/browserDraft';
import { type DefinitionIdentity, identityKey } from '../../definitions/definitionIdentity';
import type { VerifiedDefinition } from '../../definitions/formDefinitions';
import { browserErrorText } from '../../kit/browserErrorText';
import { getUiLocalePreference, setUiLocalePreference } from '../../kit/theme/displayPreferences';
import { loadUiTexts, setUiLocale, subscribeUiLanguages, uiLocale } from '../../language/i18n';
import { createStore } from '../../lib/createStore';
import { quietly } from '../../lib/quietly';
import { singleFlight } from '../../lib/singleFlight';
import { createLatest } from '../../lib/useLatest';
import { ApiError } from '../../model/errors';
import { deviceLocales } from '../../platform/build';
import { lifecycle } from '../../platform/lifecycle';
import { browserLocalStore } from '../../platform/pageStorage';
import { abortClientRequests, requestClientJson } from '../../server/api';
import { clearIdentifierTypeCache } from '../../server/browser/identifierRequests';
import type { BootstrapResult, ClientBootstrap } from '../../server/browser/intakeRequests';
import { clearStatsCache } from '../../server/browser/statsCache';
import { openClientSession } from '../../server/clientSession';
import { ErrorCode } from '../../server/errorCodes';
import { isOutOfReach, onReconnect } from '../../server/network';
import { syncUiPacks } from '../../server/uiPacks';
import { stableAccessJson } from '../../server/variant';
import { loadBrowserSession } from './browserSession';

export interface SessionView {
  /** False until the session has been looked up once. */
  ready: boolean;
  /** The same object for as long as user and access are the same. */
  bootstrap: ClientBootstrap | undefined;
  loginUrl: string | undefined;
  actionCode: 'terms_required' | undefined;
  /** Why the last look-up failed. */
  error: string | undefined;
  /** The page came back as it was left, and nobody knows yet whether its user is still signed in. */
  restored: boolean;
  uiLocale: string;
  /** Incremented when the user signs out or another one takes over. */
  sessionGeneration: number;
  /** Incremented when the server reports changes to the user's cases. */
  notificationGeneration: number;
  /** While the user is asked whether to sign out: how many files that would delete. */
  filesAtSignOut: number | undefined;
}

/** What a user leaves in the browser's storage. */
export interface BrowserTraces {
  waitingFiles(userId: string): Promise<number>;
  wipe(userId: string): Promise<void>;
}

type BeforeSignOutHook = (reason: 'lock') => Promise<unknown>;

export type SessionStore = ReturnType<typeof createSessionStore>;

const NOTIFICATION_POLL_MS = 60_000;
/** In local storage, of whose changes a browser tells the other tabs. */
export const SIGNED_OUT_KEY = 'tamsel.signedOutAt';

export function createSessionStore(traces: BrowserTraces, openPage = (url: string) => window.location.assign(url)) {
  const store = createStore<SessionView>({
    ready: false,
    bootstrap: undefined,
    loginUrl: undefined,
    actionCode: undefined,
    error: undefined,
    restored: false,
    uiLocale: uiLocale(),
    sessionGeneration: 0,
    notificationGeneration: 0,
    filesAtSignOut: undefined,
  });
  const definitions = new Map<string, VerifiedDefinition>();
  const servedProjects = new Set<string>();
  const hooks = new Set<BeforeSignOutHook>();
  const lookups = createLatest();
  const localeChoices = createLatest();
  const polls = singleFlight<void>();
  const signOuts = singleFlight<boolean>();
  let cursor: { after: number; caughtUp: boolean } = { after: 0, caughtUp: false };
  let answerSignOut: (confirmed: boolean) => void = () => {};

  function change(changes: Partial<SessionView>): void {
    const view = store.get();
    const differs = Object.entries(changes).some(([name, value]) => view[name as keyof SessionView] !== value);
    if (differs) store.set({ ...view, ...changes });
  }

  function endSession(): Partial<SessionView> {
    abortClientRequests();
    clearIdentifierTypeCache();
    clearStatsCache();
    definitions.clear();
    servedProjects.clear();
    cursor = { after: 0, caughtUp: false };
    return { bootstrap: undefined, sessionGeneration: store.get().sessionGeneration + 1 };
  }

  function adopt(result: BootstrapResult): void {
    const before = store.get().bootstrap;
    const loaded = result.authenticated ? result.bootstrap : undefined;
    const sameUser = before?.user.user_id === loaded?.user.user_id;
    const sameAccess = before && loaded && stableAccessJson(before.access) === stableAccessJson(loaded.access);
    setBrowserDraftOwner(loaded?.user.user_id);
    if (loaded) openClientSession(loaded.user.user_id, loaded.csrf);
    change({
      ...(before && !sameUser && endSession()),
      ready: true,
      bootstrap: sameAccess ? before : loaded,
      loginUrl: result.authenticated ? undefined : result.loginUrl,
      actionCode: result.authenticated ? undefined : result.actionCode,
      error: undefined,
      restored: false,
    });
    if (!sameUser) void pollNotifications();
  }

  /** Never rejects, and a request that fails leaves the session as it was. */
  async function reload(): Promise<void> {
    const isCurrent = lookups.start();
    try {
      const result = await loadBrowserSession();
      if (isCurrent()) adopt(result);
    } catch (error) {
      if (isCurrent()) change({ ready: true, error: browserErrorText(error) });
    }
  }

  function pollNotifications(): Promise<void> {
    const { bootstrap, sessionGeneration } = store.get();
    if (!bootstrap) return Promise.resolve();
    const request = (after: number) =>
      requestClientJson(`/api/v1/me/notifications?after=${after}`, { csrf: bootstrap.csrf, background: true });
    return polls.run(async () => {
      const known = cursor;
      // An ended session is for the open page to find: it may hold answers that are not saved yet.
      const feed = await drainNotificationPages({ after: known.after, request }).catch(() => undefined);
      if (!feed || cursor !== known) return;
      const arrived = feed.nextCursor > known.after;
      // What the feed held when the page opened is already in the lists that the page loads.
      cursor = { after: feed.nextCursor, caughtUp: known.caughtUp || !feed.hasMore };
      if (arrived && known.caughtUp) change({ notificationGeneration: store.get().notificationGeneration + 1 });
    }, sessionGeneration);
  }

  async function showLocale(code: string): Promise<void> {
    const isCurrent = localeChoices.start();
    await loadUiTexts(code);
    if (!isCurrent()) return;
    change({ uiLocale: setUiLocale(code) });
    syncUiPacks('', code).catch(() => {});
  }

  async function confirmFileLoss(userId: string): Promise<boolean> {
    const count = await traces.waitingFiles(userId).catch(() => 0);
    if (count === 0) return true;
    const confirmed = await new Promise<boolean>((resolve) => {
      answerSignOut = resolve;
      change({ filesAtSignOut: count });
    });
    change({ filesAtSignOut: undefined });
    return confirmed;
  }

  async function signOut(): Promise<boolean> {
    const { bootstrap } = store.get();
    if (!bootstrap) return false;
    // Only the server ends the session, also during maintenance: behind the browser's error page it would be open to whoever
    // comes next.
    const answer = await loadBrowserSession().catch((error: unknown) => error);
    const isMaintenance = answer instanceof ApiError && answer.code === ErrorCode.MAINTENANCE;
    if (isOutOfReach(answer) && !isMaintenance) throw answer;
    // The navigation guard has asked about unsaved work; a save that fails must not keep anybody signed in.
    for (const hook of [...hooks]) await hook('lock').catch(() => {});
    if (!(await confirmFileLoss(bootstrap.user.user_id))) return false;
    lookups.cancel();
    // The pages go first, so that none of them stores something after the wipe.
    change({ ...endSession(), ready: false });
    await traces.wipe(bootstrap.user.user_id).catch(() => {});
    quietly(() => browserLocalStore()?.setItem(SIGNED_OUT_KEY, String(Date.now())));
    openPage(bootstrap.links.logout);
    return true;
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    pollNotifications,
    answerSignOut: (confirmed: boolean) => answerSignOut(confirmed),

    /** Returns the function that stops it. */
    start(): () => void {
      // A pack can change the texts of the same locale, so this always renders.
      const unsubscribe = subscribeUiLanguages(() => store.set({ ...store.get(), uiLocale: uiLocale() }));
      const timer = setInterval(() => lifecycle() === 'active' && void pollNotifications(), NOTIFICATION_POLL_MS);
      // "Back" can bring the page out of the browser's cache just as it was left, also after a sign-out.
      const onPageShow = ({ persisted }: PageTransitionEvent) => {
        if (!persisted) return;
        change({ restored: store.get().bootstrap !== undefined, error: undefined });
        void reload();
      };
      window.addEventListener('pageshow', onPageShow);
      const stopWaiting = onReconnect(() => store.get().restored && void reload());
      void getUiLocalePreference().then((stored) => showLocale(stored ?? deviceLocales()[0] ?? 'en'));
      void reload();
      return () => {
        unsubscribe();
        stopWaiting();
        clearInterval(timer);
        window.removeEventListener('pageshow', onPageShow);
        lookups.cancel();
      };
    },

    operations: {
      reload,
      /** False when the user chose to stay. Rejects, with nothing done, while the server is out of reach. */
      logout: (): Promise<boolean> => signOuts.run(signOut),
      /** After a sign-out in another tab. */
      closePages(): void {
        const { bootstrap } = store.get();
        if (!bootstrap) return;
        lookups.cancel();
        change({ ...endSession(), loginUrl: bootstrap.links.login, restored: false });
      },
      async chooseUiLocale(code: string): Promise<void> {
        await Promise.all([showLocale(code), setUiLocalePreference(code)]);
      },
      /** The hook runs before a sign-out. */
      onBeforeLock(hook: BeforeSignOutHook): () => void {
        hooks.add(hook);
        return () => void hooks.delete(hook);
      },
      definitionCache: {
        get: async (identity: DefinitionIdentity) => definitions.get(identityKey(identity)) ?? null,
        async put(definition: VerifiedDefinition): Promise<void> {
          const ofThisUser = definition.identity.accountId === store.get().bootstrap?.user.user_id;
          if (ofThisUser) definitions.set(identityKey(definition.identity), definition);
        },
      },
      hasServedDefinition: (projectId: string): boolean => servedProjects.has(projectId),
      markServedDefinition: async (projectId: string): Promise<void> => void servedProjects.add(projectId),
    },
  };
}
