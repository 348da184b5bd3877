/**
 * The diagnostic log that a user can export: what failed, on which screen, without names, paths or numbers from the work
 * itself. Entries wait here in memory until a writer can store them in an unlocked account store.
 */
import { uiTextKnown } from '../language/i18n';
import { ApiError, OfflineError } from '../model/errors';
import { APP_VERSION } from '../platform/appVersion';
import { deviceModel } from '../platform/build';
import { networkSpell } from './network';

export interface ErrorLogEntry {
  /** UTC. */
  at: string;
  appVersion: string;
  route: string;
  what: string;
  device: string;
  android: string;
}

/** Gives true once the entries are stored. */
export type ErrorWriter = (entries: ErrorLogEntry[]) => Promise<boolean>;

/** Limits of the stored log. */
export const MAX_ERRORS = 500;
export const MAX_ERROR_AGE_DAYS = 30;

const MAX_QUEUED = 50;
const REPEAT_WINDOW_MS = 60_000;
const TOAST_WINDOW_MS = 2000;
const MAX_REMEMBERED_KEYS = 100;
const MAX_ROUTE = 60;
const MAX_WHAT = 200;
const MAX_TOAST = 120;
const MAX_DESCRIPTION = 160;
const EXPORT_LIMIT = 60_000;

let route = '';
let queue: ErrorLogEntry[] = [];
let lastRecordAt = 0;
let loggedSpell = -1;
let flushing = false;
let writer: ErrorWriter | undefined;
let countError: (() => void) | undefined;
let countCrash: (() => void) | undefined;
const loggedAt = new Map<string, number>();

// After the clock was set back, an earlier time lies in the future and holds nothing up.
const within = (windowMs: number, since: number, now: number) => now >= since && now - since < windowMs;

const device = () => {
  const { brand, model, release } = deviceModel();
  return { device: [brand, model].filter(Boolean).join(' ') || 'unknown', android: release || 'unknown' };
};

function callHook(hook: (() => void) | undefined): void {
  try {
    hook?.();
  } catch {
    // Counting must not add a failure to the one being logged.
  }
}

export function recordError(what: string): void {
  const now = Date.now();
  const key = `${route}|${what}`;
  lastRecordAt = now;
  if (what === 'offline') return;
  if (what === 'network') {
    if (loggedSpell === networkSpell()) return;
    loggedSpell = networkSpell();
  }
  if (within(REPEAT_WINDOW_MS, loggedAt.get(key) ?? 0, now)) return;
  callHook(countError);
  if (loggedAt.size > MAX_REMEMBERED_KEYS) loggedAt.clear();
  loggedAt.set(key, now);
  const entry = { at: new Date(now).toISOString(), appVersion: APP_VERSION, route, what: what.slice(0, MAX_WHAT) };
  queue = [...queue, { ...entry, ...device() }].slice(-MAX_QUEUED);
  void flushErrors();
}

/** An error toast that follows the error it words is no second entry, and only the app's own texts are logged. */
export function recordToastError(text: string): void {
  if (within(TOAST_WINDOW_MS, lastRecordAt, Date.now()) || !uiTextKnown(text)) return;
  recordError(`toast: ${text.slice(0, MAX_TOAST)}`);
}

const isIdentifier = (text: string) => text.length <= 60 && /^[a-z_]\w*(\.[a-z_]\w*)*$/i.test(text);

/** A short text for anything thrown, with everything left out that may come from a person's data. */
export function describeError(error: unknown): string {
  if (error instanceof ApiError) {
    const { status, code, path, method } = error;
    return ['HTTP', status, code, path && (method ?? 'GET'), path].filter(Boolean).join(' ');
  }
  if (error instanceof OfflineError) return 'offline';
  if (error instanceof TypeError) return 'network';
  if (!(error instanceof Error)) return 'unknown';
  const message = error.message
    .replace(/(["'`])(.*?)\1/g, (quoted, quote, text) => (isIdentifier(text) ? quoted : `${quote}…${quote}`))
    .replace(/(?:file:\/\/|\/data\/)[^\s"'`]*/g, 'file:…')
    .replace(/\d{4,}/g, '#')
    .replace(/\s+/g, ' ')
    .slice(0, MAX_DESCRIPTION);
  return `${error.name} ${message}`.trim();
}

/** Hands the waiting entries to the writer; what it could not store stays for the next time. */
export async function flushErrors(): Promise<void> {
  if (!writer || flushing || queue.length === 0) return;
  flushing = true;
  const handedOver = new Set(queue);
  try {
    if (await writer([...handedOver])) queue = queue.filter((entry) => !handedOver.has(entry));
  } catch {
    // A store that closed meanwhile; the entries wait for the next one.
  } finally {
    flushing = false;
  }
}

/** The name of the screen that later entries carry. */
export function setErrorRoute(next: string): void {
  route = next.slice(0, MAX_ROUTE);
}

export function setErrorWriter(next: ErrorWriter | undefined): void {
  writer = next;
}

export const pendingErrors = (): ErrorLogEntry[] => [...queue];

export function setPerformanceErrorCounter(count: (() => void) | undefined): void {
  countError = count;
}

export function setPerformanceCrashCounter(count: (() => void) | undefined): void {
  countCrash = count;
}

export const recordPerformanceCrash = (): void => callHook(countCrash);

export function resetErrorLog(): void {
  queue = [];
  loggedAt.clear();
  lastRecordAt = 0;
  loggedSpell = -1;
  route = '';
  flushing = false;
  countError = undefined;
  countCrash = undefined;
}

/** The log as a text file to share; `entries` come newest first, and the oldest are left out beyond the limit. */
export function buildErrorExport(
  entries: readonly ErrorLogEntry[],
  now: Date,
  limit = EXPORT_LIMIT,
): { name: string; text: string; shown: number } {
  const exported = now.toISOString();
  const name = `tamsel-errors-${exported.slice(0, 10)}.txt`;
  const phone = device();
  let text = [
    `File: ${name}`,
    `App: Tamsel v${APP_VERSION}`,
    `Device: ${phone.device}, Android ${phone.android}`,
    `Exported: ${exported}`,
    `Entries: ${entries.length}`,
    '',
  ].join('\n');
  let shown = 0;
  for (const entry of entries) {
    const { at, appVersion, what } = entry;
    const line = `${at} | v${appVersion} | ${entry.route || '-'} | ${what} | ${entry.device}, Android ${entry.android}\n`;
    if (text.length + line.length > limit) {
      text += `… ${entries.length - shown} older entries left out to fit the share sheet.\n`;
      break;
    }
    text += line;
    shown += 1;
  }
  return { name, text, shown };
}
