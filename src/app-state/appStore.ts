// The app-wide state without its rendering: who is on the phone, what is locked, what went wrong.
import { isServerAway } from '../accounts/accessRefresh';
import {
  accountServerChanged,
  bindLegacyAccounts,
  lacksServer,
  loadAccounts,
  loadActiveSlot,
  loadDevice,
  setActiveSlot,
  subscribeAccessChanges,
  subscribeAccountChanges,
} from '../accounts/accounts';
import { standaloneModeAvailable } from '../accounts/standaloneAccount';
import { errorText } from '../kit/errorText';
import { requestedUiLocale, setUiLocale, subscribeUiLanguages, uiLocale } from '../language/i18n';
import { singleFlight } from '../lib/singleFlight';
import type { AccountRecord, DeviceRecord, Slot } from '../model/account';
import { ApiError, isSessionEnd, NotInSlotError, OfflineError } from '../model/errors';
import type { StoreHandle } from '../model/storeHandle';
import { deviceLocales } from '../platform/build';
import { lifecycle, onLifecycle } from '../platform/lifecycle';
import { getSecureItem, setSecureItem } from '../platform/secureStore';
import { ErrorCode } from '../server/errorCodes';
import { isOffline, isOutOfReach, onNetworkChange } from '../server/network';
import { loadPhoneClock } from '../server/phoneClock';
import { offerBundledUiLanguagesOnly, syncUiPacks } from '../server/uiPacks';
import { anyUnlocked, isUnlocked, lockAll } from '../store/db/interviewerDb';
import type { NativeSyncHandlers } from '../sync/nativeNotificationSync';
import { createAccessChanges } from './accessChanges';
import { type AutoLock, createAutoLock } from './autoLock';
import { type ForegroundWork, lightRefresh, runForegroundLoop, syncOnReconnect } from './foregroundLoop';
import type { SyncReport, SyncServices } from './services';
import { dropWorklist } from './worklistCache';

const UI_LOCALE_KEY = 'ui_locale';
const START_AGAIN_MS = 2_000;

/** Why open editors are asked to save. Only a hook called with "lock" may refuse, by failing. */
export type SaveReason = 'lock' | 'save';
export type BeforeLockHook = (reason: SaveReason) => Promise<unknown>;

export interface AppView {
  ready: boolean;
  device: DeviceRecord | undefined;
  accounts: AccountRecord[];
  standaloneAvailable: boolean;
  slot: Slot;
  uiLocale: string;
  uiLocaleChosen: boolean;
  /** Steps with every lock, unlock, slot switch and data change: data screens read anew when it does. */
  lockVersion: number;
  lockWarning: boolean;
  error: string | undefined;
  errorBlocking: boolean;
  backgroundError: string | undefined;
  networkFailed: boolean;
}

export interface AppNavigation {
  goHome(): void;
  open(path: '/demo'): void;
}

const START: AppView = {
  ready: false,
  device: undefined,
  accounts: [],
  standaloneAvailable: false,
  slot: 'active',
  uiLocale: 'en',
  uiLocaleChosen: true,
  lockVersion: 0,
  lockWarning: false,
  error: undefined,
  errorBlocking: false,
  backgroundError: undefined,
  networkFailed: false,
};

const sameUser = (accounts: readonly AccountRecord[], { user_id }: AccountRecord) =>
  accounts.find((account) => account.user_id === user_id);

/** Nobody may go on with it, whatever is open: its user signed out, or lost the access. */
const isClosed = (account: AccountRecord | undefined): boolean =>
  !account || account.signed_out === true || account.access_removed === true;

/**
 * What the screens learn of an account. An interview with a family isn't broken off by an ended session, new terms or a
 * changed grant: they count once it is closed. The right to code on the phone counts at once, as no cause can be saved
 * without it. Terms that nobody can accept now wait until the server can be reached.
 */
function shownAccount(
  stored: AccountRecord,
  shown: AccountRecord | undefined,
  isWorking: boolean,
  termsWait: boolean,
): AccountRecord {
  if (isClosed(stored)) return stored;
  if (isWorking && shown && !shown.needs_sign_in && !shown.terms_required) {
    const { access_blocked, offline_coding_access } = stored;
    return { ...shown, access_blocked, offline_coding_access };
  }
  const { terms_required, ...others } = stored;
  return terms_required && termsWait ? others : stored;
}

const sameJson = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

export type AppStore = ReturnType<typeof createAppStore>;

export function createAppStore(services: SyncServices, navigation: AppNavigation) {
  let view = START;
  const listeners = new Set<() => void>();
  const hooks = new Set<BeforeLockHook>();
  let autoLock: AutoLock | undefined;
  let reloadGeneration = 0;
  /** As they are stored; the view holds some changes back while a screen is open. */
  let accounts: AccountRecord[] = [];
  let holds = 0;
  let changedDuringHold = false;
  let loopRunning = false;
  /** Android may call a phone connected whose network leads nowhere. */
  let serverAway = false;

  function change(next: Partial<AppView>): void {
    view = { ...view, ...next };
    for (const listener of [...listeners]) listener();
  }

  function stepLockVersion(): void {
    change({ lockVersion: view.lockVersion + 1 });
    access.replay().catch(reportBackgroundError);
  }

  async function runHooks(reason: SaveReason): Promise<void> {
    for (const hook of [...hooks]) await hook(reason);
  }
  const saveOpenWork = () => runHooks('save');

  function setError(failure?: unknown): void {
    change({
      error: failure === undefined ? undefined : errorText(failure),
      errorBlocking: isSessionEnd(failure),
    });
  }

  function reportBackgroundError(failure: unknown): void {
    if (failure instanceof NotInSlotError) return;
    // Every poll meets a server's maintenance anew, and the pages that it closes speak of it themselves.
    const isMaintenance = failure instanceof ApiError && failure.code === ErrorCode.MAINTENANCE;
    change({
      backgroundError: failure instanceof OfflineError || isMaintenance ? undefined : errorText(failure),
      networkFailed: failure instanceof TypeError,
    });
  }

  function clearBackgroundError(): void {
    if (view.backgroundError !== undefined || view.networkFailed) {
      change({ backgroundError: undefined, networkFailed: false });
    }
  }

  function dataChanged(): void {
    if (holds > 0) changedDuringHold = true;
    else stepLockVersion();
  }

  async function reload(): Promise<void> {
    const generation = ++reloadGeneration;
    try {
      const slot = await loadActiveSlot();
      let [device, stored] = await Promise.all([loadDevice(slot), loadAccounts(slot)]);
      if (device && stored.some(lacksServer) && (await bindLegacyAccounts(slot))) stored = await loadAccounts(slot);
      stored = stored.filter((account) => !accountServerChanged(account, device));
      const standaloneAvailable = await standaloneModeAvailable();
      if (generation !== reloadGeneration) return;
      // Its screens are about to go: what is being recorded there would go with them. Others who use this phone have none.
      const losesScreens = (shown: AccountRecord) =>
        isUnlocked(shown.user_id) && !isClosed(shown) && isClosed(sameUser(stored, shown));
      if (holds > 0 && view.accounts.some(losesScreens)) {
        for (const hook of [...hooks]) await hook('lock').catch(() => {});
        if (generation !== reloadGeneration) return;
      }
      accounts = stored;
      const termsWait = serverAway || isOffline();
      const shown = stored.map((account) =>
        shownAccount(account, sameUser(view.accounts, account), holds > 0, termsWait),
      );
      const deviceChanged = !sameJson(device, view.device);
      change({
        slot,
        device: deviceChanged ? device : view.device,
        accounts: sameJson(shown, view.accounts) ? view.accounts : shown,
        standaloneAvailable,
        ready: true,
      });
      if (deviceChanged || !packsOffered) offerUiPacks();
    } catch (error) {
      if (generation !== reloadGeneration) return;
      change({ standaloneAvailable: false });
      throw error;
    }
  }

  const reloadSoon = () => void reload().catch(reportBackgroundError);

  async function setServerAway(isAway: boolean): Promise<void> {
    if (isAway === serverAway) return;
    serverAway = isAway;
    await reload();
  }

  const termsChecks = singleFlight<void>();
  /** An account with new terms isn't synced, so nothing else would tell whether they can be accepted. */
  const checkTerms = () =>
    termsChecks.run(async () => {
      const waiting = accounts.find(({ terms_required, needs_sign_in }) => terms_required && !needs_sign_in);
      await setServerAway(waiting !== undefined && (await isServerAway(waiting.user_id)));
    });

  let packsOffered = false;
  /** Without the server the app goes on with the languages that it has, and a later reload asks again. */
  function refreshUiPacks(locale = requestedUiLocale()): void {
    if (!view.device) return;
    syncUiPacks(view.device.server, locale).catch((error) => {
      if (isOutOfReach(error)) packsOffered = false;
    });
  }

  function offerUiPacks(): void {
    packsOffered = true;
    if (view.device) refreshUiPacks();
    else offerBundledUiLanguagesOnly();
  }

  let locking: Promise<boolean> | undefined;
  /** One lock at a time: what open editors save first may take a while. */
  function lockNow(): Promise<boolean> {
    locking ??= lockOnce().finally(() => {
      locking = undefined;
    });
    return locking;
  }

  async function lockOnce(): Promise<boolean> {
    if (!anyUnlocked()) return true;
    try {
      await runHooks('lock');
      await lockAll();
      dropWorklist();
      access.forgetApplied();
      setError();
      navigation.goHome();
      stepLockVersion();
      return true;
    } catch (error) {
      setError(error);
      return false;
    }
  }

  async function switchSlot(target: Slot): Promise<boolean> {
    if (!(await lockNow())) return false;
    // Without an enrolment the active slot still offers every way to one, most of which the demo doesn't have.
    if (target === 'demo' && !(await loadDevice(target))) {
      navigation.open('/demo');
      return true;
    }
    await setActiveSlot(target);
    await reload();
    navigation.goHome();
    stepLockVersion();
    return true;
  }

  const access = createAccessChanges({ services, saveOpenWork, dataChanged, reload });
  const work: ForegroundWork = {
    services,
    accounts: () => accounts,
    saveOpenWork,
    dataChanged,
    reload,
    checkTerms,
    reportBackgroundError,
    clearBackgroundError,
  };

  async function readStoredLocale(): Promise<void> {
    const stored = await getSecureItem(UI_LOCALE_KEY);
    const [preferred = 'en'] = deviceLocales();
    change({ uiLocale: setUiLocale(stored ?? preferred.split('-')[0]), uiLocaleChosen: stored !== null });
  }

  /** Follows the phone until the returned function is called. */
  function start(): () => void {
    const lock = createAutoLock(
      // A refused lock tries again after the same time: an unattended phone must not stay open.
      () => void lockNow().then((locked) => locked || lock.activity()),
      Date.now,
      (shown) => change({ lockWarning: shown && anyUnlocked() }),
    );
    autoLock = lock;
    lock.appStateChanged(lifecycle());
    const stops = [lock.stop, onLifecycle(lock.appStateChanged)];
    loadPhoneClock().catch(() => {});
    stops.push(
      subscribeUiLanguages(() => change({ uiLocale: uiLocale() })),
      subscribeAccountChanges(reloadSoon),
      onNetworkChange(() => view.ready && reloadSoon()),
      subscribeAccessChanges(async (userId, summary) => {
        try {
          await access.apply(userId, summary);
        } catch (error) {
          reportBackgroundError(error);
          throw error;
        }
      }),
    );
    let startAgain: ReturnType<typeof setTimeout> | undefined;
    // Now and then Android can't read its secure store, and until that is read there is no screen.
    const readStored = () =>
      readStoredLocale()
        .then(reload)
        .catch((error) => {
          reportBackgroundError(error);
          startAgain = setTimeout(readStored, START_AGAIN_MS);
        });
    void readStored();
    stops.push(() => clearTimeout(startAgain), syncOnReconnect(work));
    return () => {
      for (const stop of stops.reverse()) stop();
    };
  }

  /** To be called again whenever `ready` changes. */
  function startLoop(): () => void {
    const stop = runForegroundLoop(work, view.ready);
    loopRunning = true;
    return () => {
      loopRunning = false;
      stop();
    };
  }

  return {
    view: () => view,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    start,
    startLoop,
    /** The clock block covers the screen next: what is open must be saved before. */
    saveBeforeClockBlock: () => saveOpenWork().catch(() => {}),
    operations: {
      reload,
      lockNow,
      switchSlot,
      dataChanged,
      /** Accepting them has just failed for want of a server. */
      postponeTerms: () => setServerAway(true),
      clearError: () => setError(),
      dismissBackgroundError: clearBackgroundError,
      activity: () => autoLock?.activity(),
      unlocked(): void {
        autoLock?.activity();
        stepLockVersion();
        if (loopRunning) void lightRefresh(work);
      },
      onBeforeLock(hook: BeforeLockHook): () => void {
        hooks.add(hook);
        return () => hooks.delete(hook);
      },
      holdRefresh(): () => void {
        holds++;
        let released = false;
        return () => {
          if (released) return;
          released = true;
          holds--;
          if (holds > 0) return;
          reloadSoon();
          if (!changedDuringHold) return;
          changedDuringHold = false;
          stepLockVersion();
        };
      },
      async syncAccount(userId: string, db: StoreHandle, handlers?: NativeSyncHandlers): Promise<SyncReport> {
        checkTerms().catch(() => {});
        const result = await services.runNativeSync(userId, db, handlers);
        refreshUiPacks();
        return result;
      },
      async chooseUiLocale(code: string): Promise<void> {
        change({ uiLocale: setUiLocale(code), uiLocaleChosen: true });
        refreshUiPacks(code);
        await setSecureItem(UI_LOCALE_KEY, code);
      },
    },
  };
}
