/**
 * Usage counts that the user may agree to: launches, foreground time, errors and crashes per UTC day, sent once a day with
 * coarse facts about the hardware. Nothing is counted or kept before the user said yes, and a no deletes what was kept.
 */
import { DAY_MS, utcIsoDay } from '../lib/dates';
import { createTaskChain } from '../lib/taskChain';
import { APP_VERSION } from '../platform/appVersion';
import { nativeModule } from '../platform/build';
import { randomUUID } from '../platform/crypto';
import { lifecycle, onLifecycle } from '../platform/lifecycle';
import { deleteSecureItem, getSecureItem, setSecureItem } from '../platform/secureStore';
import type { JsonReply, RequestOptions } from './api';
import { setPerformanceCrashCounter, setPerformanceErrorCounter } from './errorLog';
import { isOrvoVariant } from './variant';

export type TelemetryChoice = 'on' | 'off' | 'unasked';
export type TelemetryRequest = (path: string, options: RequestOptions) => Promise<JsonReply>;

type Counter = 'foreground_ms' | 'launches' | 'crashes' | 'errors';
type DayCounts = Record<Counter, number>;

interface Batch {
  day: string;
  payload: { batch_id: string; [field: string]: unknown };
}

const CHOICE_KEY = 'performance_telemetry_enabled';
const DAILY_KEY = 'performance_telemetry_daily';
const BATCHES_KEY = 'performance_telemetry_batches';
const FLUSH_DAY_KEY = 'performance_telemetry_flush_day';
const DATA_KEYS = [DAILY_KEY, BATCHES_KEY, FLUSH_DAY_KEY];

const BATCH_PATH = '/api/v1/analytics/app/batches';
const LIMITS: DayCounts = { foreground_ms: DAY_MS, launches: 1000, crashes: 1000, errors: 1000 };
const MAX_AGE_DAYS = 7;
const MAX_BATCHES = 2;
const MAX_PAYLOAD = 8192;
const SAVE_DELAY_MS = 250;

const DEVICE_TYPES = ['phone', 'tablet', 'emulator', 'other'];
const RAM_BUCKETS = ['lt2', '2_3', '4_5', '6_7', '8_11', '12plus'];
const CORE_BUCKETS = ['1_2', '3_4', '5_8', '9plus'];
const MANUFACTURERS = ['samsung', 'google', 'xiaomi', 'oneplus', 'motorola', 'oppo', 'vivo', 'apple', 'other'];

/** Absent while it is not known; nothing is counted then. */
let choice: TelemetryChoice | undefined;
// Raised by every change of the choice: what was read or counted under an earlier one is not written any more.
let generation = 0;
let choiceRead: Promise<TelemetryChoice> | undefined;
let dataRead: Promise<void> | undefined;
let days = new Map<string, DayCounts>();
let batches: Batch[] = [];
let flushDay: string | undefined;
let saveTimer: ReturnType<typeof setTimeout> | undefined;
let foreground: { since: number; day: string } | undefined;
let dataLeftBehind = false;
let installed = false;
const inWriteOrder = createTaskChain();

const isOn = () => choice === 'on';
const dayBefore = (day: string) => utcIsoDay(new Date(Date.parse(day) - DAY_MS));
const isTooOld = (day: string, now: string) =>
  !(Math.floor((Date.parse(now) - Date.parse(day)) / DAY_MS) <= MAX_AGE_DAYS);
const elapsedClock = () => (typeof performance === 'undefined' ? Date.now() : performance.now());

const clamped = (counter: Counter, total: number) =>
  Number.isFinite(total) ? Math.min(Math.max(Math.round(total), 0), LIMITS[counter]) : 0;

function sumOf(one: Partial<DayCounts>, other: Partial<DayCounts>): DayCounts {
  const sum = (counter: Counter) =>
    clamped(counter, clamped(counter, Number(one[counter] ?? 0)) + clamped(counter, Number(other[counter] ?? 0)));
  return {
    foreground_ms: sum('foreground_ms'),
    launches: sum('launches'),
    crashes: sum('crashes'),
    errors: sum('errors'),
  };
}

function dropData(): void {
  days = new Map();
  batches = [];
  flushDay = undefined;
  dataRead = undefined;
  foreground = undefined;
  clearTimeout(saveTimer);
  saveTimer = undefined;
}

/** Writes in the order of the calls, and only while the user's yes from the time of the call still holds. */
function writeWhileOn(key: string, value: string): void {
  const asOf = generation;
  inWriteOrder(async () => {
    if (isOn() && asOf === generation) await setSecureItem(key, value);
  }).catch(() => {});
}

function scheduleSave(): void {
  saveTimer ??= setTimeout(() => {
    saveTimer = undefined;
    writeWhileOn(DAILY_KEY, JSON.stringify(Object.fromEntries(days)));
    writeWhileOn(BATCHES_KEY, JSON.stringify(batches));
  }, SAVE_DELAY_MS);
}

const known = (value: unknown, labels: string[], otherwise: string) =>
  typeof value === 'string' && labels.includes(value) ? value : otherwise;

function hardware() {
  let profile: Record<string, unknown> = {};
  try {
    profile = nativeModule<{ getHardwareProfile(): typeof profile }>('TamselDeviceInfo')?.getHardwareProfile() ?? {};
  } catch {
    // Unknown hardware.
  }
  return {
    device_type: known(profile.device_type, DEVICE_TYPES, 'other'),
    ram_bucket: known(profile.ram_bucket, RAM_BUCKETS, 'unknown'),
    core_bucket: known(profile.core_bucket, CORE_BUCKETS, 'unknown'),
    manufacturer: known(profile.manufacturer, MANUFACTURERS, 'unknown'),
  };
}

/** Makes a day's counts ready to send, when there is room. */
function seal(day: string): void {
  const metrics = days.get(day);
  if (!metrics || batches.length >= MAX_BATCHES || batches.some((batch) => batch.day === day)) return;
  const payload = {
    schema: 1,
    batch_id: randomUUID(),
    day,
    app_version: /^\d+\.\d+\.\d+/.exec(APP_VERSION)?.[0] ?? '0.0.0',
    variant: isOrvoVariant() ? 'orvo' : 'collect',
    platform: 'android',
    ...hardware(),
    metrics,
  };
  if (JSON.stringify(payload).length > MAX_PAYLOAD) return;
  batches = [...batches, { day, payload }];
  days.delete(day);
  scheduleSave();
}

function prune(now: string): void {
  if (!isOn()) return;
  const kept = batches.filter(({ day }) => !isTooOld(day, now));
  const passed = [...days.keys()].sort().filter((day) => day !== now && day !== dayBefore(now));
  const changed = kept.length < batches.length || passed.length > 0;
  batches = kept;
  for (const day of passed) {
    if (!isTooOld(day, now)) seal(day);
    days.delete(day);
  }
  if (changed) scheduleSave();
}

async function readStored(key: string): Promise<unknown> {
  try {
    return JSON.parse((await getSecureItem(key)) ?? 'null');
  } catch {
    return null;
  }
}

const isBatch = (value: Partial<Batch> | null): value is Batch =>
  typeof value?.day === 'string' && typeof value.payload?.batch_id === 'string';

async function readData(): Promise<void> {
  const asOf = generation;
  const [storedDays, storedBatches, storedFlushDay] = await Promise.all([
    readStored(DAILY_KEY),
    readStored(BATCHES_KEY),
    getSecureItem(FLUSH_DAY_KEY).catch(() => null),
  ]);
  if (!isOn() || asOf !== generation) return;
  for (const [day, counts] of Object.entries(storedDays ?? {})) days.set(day, sumOf(counts ?? {}, days.get(day) ?? {}));
  const held = Array.isArray(storedBatches) ? storedBatches.filter(isBatch) : [];
  batches = [...held, ...batches].slice(-MAX_BATCHES);
  flushDay ??= storedFlushDay ?? undefined;
  prune(utcIsoDay());
}

/** Once while the choice is on. */
function loadData(): Promise<void> {
  dataRead ??= readData();
  return dataRead;
}

/** Takes every step, also after one has failed, and then fails with the first failure. */
async function takeAll(steps: (() => Promise<void>)[]): Promise<void> {
  const failures: unknown[] = [];
  for (const step of steps) await step().catch((error) => failures.push(error));
  if (failures.length > 0) throw failures[0];
}

const dataDeletion = DATA_KEYS.map((key) => () => deleteSecureItem(key));
const deleteData = () => takeAll(dataDeletion);

async function readChoice(): Promise<TelemetryChoice> {
  const asOf = generation;
  let answer: TelemetryChoice | undefined;
  try {
    const stored = await getSecureItem(CHOICE_KEY);
    if (stored === null) answer = 'unasked';
    else if (stored === 'true' || stored === 'false') answer = stored === 'true' ? 'on' : 'off';
  } catch {
    // Unknown until the next call; it counts as off meanwhile.
  }
  if (asOf !== generation) return choice ?? 'off';
  choiceRead = undefined;
  choice = answer;
  if (!isOn()) {
    dropData();
    inWriteOrder(deleteData).catch(() => {});
  }
  return answer ?? 'off';
}

export async function getPerformanceTelemetryChoice(): Promise<TelemetryChoice> {
  if (choice) return choice;
  choiceRead ??= readChoice();
  return choiceRead;
}

export const getPerformanceTelemetryEnabled = async (): Promise<boolean> =>
  (await getPerformanceTelemetryChoice()) === 'on';

/** Fails when the answer cannot be stored; then nothing is counted. */
export async function setPerformanceTelemetryEnabled(on: boolean): Promise<void> {
  generation += 1;
  const asOf = generation;
  choice = 'off';
  choiceRead = undefined;
  if (on) {
    if (dataLeftBehind) await inWriteOrder(deleteData);
    dataLeftBehind = false;
    await inWriteOrder(() => setSecureItem(CHOICE_KEY, 'true'));
    if (asOf === generation) choice = 'on';
    return;
  }
  dropData();
  dataLeftBehind = true;
  await inWriteOrder(() => takeAll([() => setSecureItem(CHOICE_KEY, 'false'), ...dataDeletion]));
  dataLeftBehind = false;
}

function count(counter: Counter, amount: number, day = utcIsoDay()): void {
  if (choice === undefined) void getPerformanceTelemetryChoice();
  if (!isOn()) return;
  void loadData();
  days.set(day, sumOf(days.get(day) ?? {}, { [counter]: amount }));
  prune(utcIsoDay());
  scheduleSave();
}

export const recordErrorMetric = (): void => count('errors', 1);
export const recordCrashMetric = (): void => count('crashes', 1);

function openForeground(): void {
  if (isOn()) foreground ??= { since: elapsedClock(), day: utcIsoDay() };
}

/** The time counts for the day on which it began. */
function closeForeground(): void {
  if (!foreground) return;
  const { since, day } = foreground;
  foreground = undefined;
  count('foreground_ms', Math.max(elapsedClock() - since, 0), day);
}

/** Counts from now on, as far as the user agreed; gives the function that ends it. */
export function installPerformanceTelemetryLifecycle(): () => void {
  if (installed) return () => {};
  installed = true;
  setPerformanceErrorCounter(recordErrorMetric);
  setPerformanceCrashCounter(recordCrashMetric);
  void getPerformanceTelemetryEnabled().then((on) => {
    if (!on || !installed) return;
    count('launches', 1);
    if (lifecycle() === 'active') openForeground();
  });
  const stopListening = onLifecycle((state) => (state === 'active' ? openForeground() : closeForeground()));
  return () => {
    closeForeground();
    stopListening();
    setPerformanceErrorCounter(undefined);
    setPerformanceCrashCounter(undefined);
    installed = false;
  };
}

/**
 * Sends the completed days, at most once per UTC day. The counts are the phone's, not the user's: they go to the server of
 * whichever account asks first.
 */
export async function flushPerformanceTelemetry(_userId: string, request: TelemetryRequest): Promise<void> {
  if (!(await getPerformanceTelemetryEnabled())) return;
  await loadData();
  const now = utcIsoDay();
  if (!isOn() || flushDay === now) return;
  seal(dayBefore(now));
  flushDay = now;
  writeWhileOn(FLUSH_DAY_KEY, now);
  for (const { day, payload } of batches) {
    if (!isOn()) return;
    if (day >= now) continue;
    const reply = await request(BATCH_PATH, { method: 'POST', body: payload }).catch(() => undefined);
    if (!reply || reply.status < 200 || reply.status > 299 || reply.body?.accepted !== true) continue;
    batches = batches.filter((batch) => batch.payload.batch_id !== payload.batch_id);
    scheduleSave();
  }
}

/** Forgets what this process knows, as a restart does. */
export function resetPerformanceTelemetry(): void {
  generation += 1;
  choice = undefined;
  choiceRead = undefined;
  dataLeftBehind = false;
  dropData();
}
