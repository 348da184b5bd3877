/**
 * Reads the server's notification feed. The phone acts on no single notification; it learns whether anything arrived,
 * whether the user's access changed, and where the feed now stands.
 */
import { isRecord, isUuid } from '../lib/guards';

export interface NotificationPage {
  nextCursor: number;
  nonEmpty: boolean;
  hasMore: boolean;
  accessChanged: boolean;
}

export interface NotificationDrain {
  /** The cursor to store. */
  nextCursor: number;
  /** A full sync is owed: something arrived, or a page did not. */
  needsSync: boolean;
  hasMore: boolean;
  accessChanged: boolean;
}

export interface NotificationDrainOptions {
  after: number;
  /** Fetches the page after a cursor and gives its body. */
  request: (cursor: number) => Promise<unknown>;
  maxPages?: number | undefined;
  isAuthorizationError?: ((error: unknown) => boolean) | undefined;
}

export interface NotificationPollGate {
  run<T>(task: () => Promise<T>): Promise<T | undefined>;
}

export const ACCESS_CHANGED_KIND = 'access_changed';

const PAGE_SIZE = 100;
const MAX_PAGES = 10;
const MIN_INTERVAL_MS = 30_000;
const TIMESTAMP = /^(\d{4})-(\d{2})-(\d{2})T(\d{2}):(\d{2}):(\d{2})(?:\.\d+)?(?:Z|[+-](\d{2}):(\d{2}))$/i;

export class NotificationPollError extends Error {
  constructor() {
    super('Invalid notification poll response.');
    this.name = 'NotificationPollError';
  }
}

export const isCursor = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;
const shortText = (value: unknown, limit: number): value is string =>
  typeof value === 'string' && value.length <= limit;
const uuidOrNull = (value: unknown) => value === null || isUuid(value);

function isTimestamp(value: unknown): boolean {
  const parts = typeof value === 'string' ? TIMESTAMP.exec(value) : null;
  if (!parts) return false;
  const fields = parts.slice(1).map((part) => Number(part ?? 0));
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, zoneHour = 0, zoneMinute = 0] = fields;
  const daysInMonth = new Date(Date.UTC(year, month, 0)).getUTCDate();
  const realDay = month >= 1 && month <= 12 && day >= 1 && day <= daysInMonth;
  return realDay && Math.max(hour, zoneHour) <= 23 && Math.max(minute, second, zoneMinute) <= 59;
}

const isNotification = (item: unknown, lastId: number): item is { id: number; kind: string } =>
  isRecord(item) &&
  Number.isSafeInteger(item.id) &&
  (item.id as number) > lastId &&
  shortText(item.kind, 32) &&
  item.kind.trim() !== '' &&
  shortText(item.project_id, 6) &&
  isTimestamp(item.created_at) &&
  uuidOrNull(item.death_id) &&
  uuidOrNull(item.draft_id) &&
  (item.va_sid === null || shortText(item.va_sid, 64));

/** Checks the page asked for after a cursor; one bad item refuses the whole page. */
export function parseNotificationPage(body: unknown, after: number): NotificationPage {
  const { notifications, next_cursor } = isRecord(body) ? body : {};
  if (!isCursor(after) || !Array.isArray(notifications) || notifications.length > PAGE_SIZE || !isCursor(next_cursor)) {
    throw new NotificationPollError();
  }
  let lastId = after;
  let accessChanged = false;
  for (const item of notifications as unknown[]) {
    if (!isNotification(item, lastId)) throw new NotificationPollError();
    lastId = item.id;
    accessChanged ||= item.kind === ACCESS_CHANGED_KIND;
  }
  const nonEmpty = notifications.length > 0;
  if (nonEmpty && next_cursor !== lastId) throw new NotificationPollError();
  return { nextCursor: next_cursor, nonEmpty, hasMore: notifications.length === PAGE_SIZE, accessChanged };
}

function refusesAccess(error: unknown): boolean {
  if (!isRecord(error)) return false;
  const statuses = [error.status, isRecord(error.response) ? error.response.status : undefined];
  return statuses.some((status) => status === 401 || status === 403);
}

/**
 * Reads the feed from a cursor on. A page that does not arrive may have held something, so a sync is then owed and the
 * cursor stays behind the last good page; only a refusal to answer this user at all is thrown.
 */
export async function drainNotificationPages(options: NotificationDrainOptions): Promise<NotificationDrain> {
  const { after, request, maxPages = MAX_PAGES, isAuthorizationError } = options;
  if (!isCursor(after) || !Number.isInteger(maxPages) || maxPages < 1 || maxPages > MAX_PAGES) {
    throw new NotificationPollError();
  }
  const result: NotificationDrain = { nextCursor: after, needsSync: false, hasMore: false, accessChanged: false };
  for (let count = 0; count < maxPages; count += 1) {
    try {
      const page = parseNotificationPage(await request(result.nextCursor), result.nextCursor);
      result.nextCursor = page.nextCursor;
      result.hasMore = page.hasMore;
      result.needsSync ||= page.nonEmpty;
      result.accessChanged ||= page.accessChanged;
    } catch (error) {
      if (refusesAccess(error) || isAuthorizationError?.(error)) throw error;
      return { ...result, needsSync: true };
    }
    if (!result.hasMore) break;
  }
  return result;
}

/** Lets one poll run at a time, and none sooner than the interval after the start of the last. */
export function createNotificationPollGate({
  now = () => Date.now(),
  minIntervalMs = MIN_INTERVAL_MS,
}: {
  now?: () => number;
  minIntervalMs?: number;
} = {}): NotificationPollGate {
  const interval = Number.isFinite(minIntervalMs) ? Math.max(minIntervalMs, MIN_INTERVAL_MS) : MIN_INTERVAL_MS;
  let running: Promise<unknown> | undefined;
  let startedAt: number | undefined;
  return {
    run<T>(task: () => Promise<T>): Promise<T | undefined> {
      if (running) return running as Promise<T>;
      const time = now();
      // A start that lies in the future comes from before the clock was set back.
      if (startedAt !== undefined && time >= startedAt && time - startedAt < interval)
        return Promise.resolve(undefined);
      startedAt = time;
      const run = Promise.resolve()
        .then(task)
        .finally(() => {
          running = undefined;
        });
      running = run;
      return run;
    },
  };
}
