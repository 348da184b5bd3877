/** Knows what the frame around every phone screen has to know, and renders the three sheets that belong to it. */
import { useGlobalSearchParams, usePathname } from 'expo-router';
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { UNKNOWN_SERVER } from '../accounts/accounts';
import { useAppState } from '../app-state/appState';
import { useAccount } from '../app-state/useAccount';
import { IosDatePickerHost } from '../kit/phone/iosDate';
import { useKeyboardOpen } from '../kit/phone/keyboard';
import { type SheetName, ShellContext, type ShellContextValue } from '../kit/shellContext';
import { useToast } from '../kit/toasts';
import { t } from '../language/i18n';
import type { AccountRecord, DeviceRecord } from '../model/account';
import { openAddress } from '../platform/dialogs';
import { flushErrors, setErrorRoute } from '../server/errorLog';
import { isPlayDistribution } from '../server/variant';
import { isUnlocked } from '../store/db/interviewerDb';
import { installErrorLog } from './background/errorLogWriter';
import { checkForUpdateDaily } from './background/updateCheck';
import { useMode } from './ModeBanner';
import {
  isPreLoginRoute,
  routeOf,
  routeParam,
  showNativeBackTitle,
  showNativeHeader,
  showNativeTabs,
} from './navigation';
import { AccountSheet } from './sheets/AccountSheet';
import { HelpSheet } from './sheets/HelpSheet';
import { SyncSheet } from './sheets/SyncSheet';
import { useShellSync } from './sheets/shellSync';

/** The server that the account's requests go to; none while there is nobody to ask. */
function liveServer(account: AccountRecord | undefined, device: DeviceRecord | undefined): string | undefined {
  if (!account || account.standalone || account.signed_out || account.server === UNKNOWN_SERVER) return undefined;
  return account.server === device?.server ? account.server : undefined;
}

/** The newest screen that has a title gives the one in the header. */
function useScreenTitles() {
  const [titles, setTitles] = useState<ReadonlyMap<object, string>>(new Map());
  const publishTitle = useCallback<ShellContextValue['publishTitle']>(
    (key, title) =>
      setTitles((known) => {
        if ((title || undefined) === known.get(key)) return known;
        const next = new Map(known);
        if (title) next.set(key, title);
        else next.delete(key);
        return next;
      }),
    [],
  );
  return { publishTitle, screenTitle: [...titles.values()].at(-1) ?? null };
}

/** Looks for a newer release once, as soon as there is a server to ask. */
function useUpdateNotice(server: string | undefined): void {
  const { show } = useToast();
  const asked = useRef(false);
  useEffect(() => {
    if (!server || asked.current || isPlayDistribution()) return;
    asked.current = true;
    void checkForUpdateDaily(server).then((update) => {
      if (update?.status !== 'available') return;
      const { version, url } = update;
      const download = () => void openAddress(url).catch(() => {});
      show({
        kind: 'info',
        text: t('updateAvailable', { version }),
        action: { label: t('updateDownload'), onPress: download },
      });
    });
  }, [server, show]);
}

function useErrorLog(route: string, lockVersion: number): void {
  useEffect(installErrorLog, []);
  useEffect(() => setErrorRoute(route), [route]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: an unlocked store can take what has waited for one
  useEffect(() => void flushErrors(), [lockVersion]);
}

export function ShellProvider({ children }: { children?: ReactNode }) {
  const { device, ready, lockVersion } = useAppState();
  const route = routeOf(usePathname());
  const account = useAccount(routeParam(useGlobalSearchParams(), 'userId'));
  const userId = account?.user_id ?? null;
  const server = liveServer(account, device);
  const keyboardOpen = useKeyboardOpen();
  const [sheet, openSheet] = useState<SheetName | null>(null);
  const closeSheet = useCallback(() => openSheet(null), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a lock leads away from the account that the sheet is about
  useEffect(closeSheet, [userId]);
  const { publishTitle, screenTitle } = useScreenTitles();
  const { sync, recount, sendNow, refreshNow } = useShellSync(account, route);
  useUpdateNotice(server);
  useErrorLog(route, lockVersion);

  const header = showNativeHeader(route) || isPreLoginRoute(route);
  const mode = useMode(userId);
  const modeBar = !header && mode !== undefined;
  const titleInBar = ready && showNativeBackTitle(route, account);
  const unlocked = userId !== null && isUnlocked(userId);
  const tabs = showNativeTabs({ pathname: route, userId, unlocked, keyboardOpen });

  const value = useMemo<ShellContextValue>(
    () => ({
      sheet,
      openSheet,
      closeSheet,
      userId,
      server,
      sync,
      sendNow,
      recount,
      refreshNow,
      header,
      tabs,
      modeBar,
      titleInBar,
      screenTitle,
      publishTitle,
    }),
    [
      sheet,
      closeSheet,
      userId,
      server,
      sync,
      sendNow,
      recount,
      refreshNow,
      header,
      tabs,
      modeBar,
      titleInBar,
      screenTitle,
      publishTitle,
    ],
  );
  return (
    <ShellContext value={value}>
      {children}
      <AccountSheet />
      <HelpSheet />
      <SyncSheet />
    </ShellContext>
  );
}

export const ShellRoot = ({ children }: { children?: ReactNode }) => (
  <ShellProvider>
    {children}
    <IosDatePickerHost />
  </ShellProvider>
);
