/**
 * What screens know of the frame around them: the selected account, what is left to send, the open sheet, which bars
 * are shown. The app shell provides it; the default value serves screens rendered on their own.
 */
import { createContext, useContext } from 'react';
import { t, uiLanguageTag } from '../language/i18n';
import type { UnsentWorkSummary } from '../model/unsentWork';

export type SheetName = 'account' | 'help' | 'sync';

export interface SyncSummary {
  work: UnsentWorkSummary | null;
  /** When the last complete send, refresh or sync ended, in milliseconds. */
  lastAt: number | null;
  busy: boolean;
  /** What the last send or refresh came to, in one line. */
  result: string | null;
  offline: boolean;
}

export interface ShellContextValue {
  sheet: SheetName | null;
  openSheet: (name: SheetName | null) => void;
  closeSheet: () => void;
  userId: string | null;
  server?: string | undefined;
  sync: SyncSummary;
  sendNow: () => Promise<void>;
  recount: () => Promise<void>;
  refreshNow: () => Promise<void>;
  /** Which bars the shell renders around the current screen. */
  header: boolean;
  tabs: boolean;
  modeBar: boolean;
  titleInBar: boolean;
  screenTitle: string | null;
  /** Each screen publishes under a key of its own; no title takes it back. */
  publishTitle: (key: object, title: string | null | undefined) => void;
}

const nothing = () => {};
const done = () => Promise.resolve();

export const ShellContext = createContext<ShellContextValue>({
  sheet: null,
  openSheet: nothing,
  closeSheet: nothing,
  userId: null,
  sync: { work: null, lastAt: null, busy: false, result: null, offline: false },
  sendNow: done,
  recount: done,
  refreshNow: done,
  header: false,
  tabs: false,
  modeBar: false,
  titleInBar: false,
  screenTitle: null,
  publishTitle: nothing,
});

export const useShell = () => useContext(ShellContext);

/** The time of day as the UI language writes it. */
export const clock = (time: number | string | Date): string =>
  new Date(time).toLocaleTimeString(uiLanguageTag(), { hour: 'numeric', minute: '2-digit' });

export function syncedText(lastAt: number | null | undefined, now: number = Date.now()): string {
  if (!lastAt) return t('syncChipNever');
  const last = new Date(lastAt);
  const time = clock(last);
  if (last.toDateString() === new Date(now).toDateString()) return t('syncedToday', { time });
  const date = last.toLocaleDateString(uiLanguageTag(), { day: 'numeric', month: 'short' });
  return t('syncedOn', { date, time });
}
