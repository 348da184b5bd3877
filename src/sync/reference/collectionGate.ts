/**
 * When and where a project collects data. The rules come with every access summary; between two of them the phone counts
 * the interviews that are started on it. Only fresh rules close anything: without them nobody is kept from work.
 */

import { t } from '../../language/i18n';
import { parseTime } from '../../lib/dates';
import { isCount, isRecord } from '../../lib/guards';
import type { AccessSummary } from '../../model/access';
import type { StoreHandle } from '../../model/storeHandle';
import { isOffline } from '../../server/network';
import { correctedNow } from '../../server/phoneClock';
import { runInTransaction } from '../../store/db/dbTransaction';
import { getMeta, setMeta } from '../../store/db/meta';

export interface GateEntry {
  site_id: string;
  /** On rules of one organisation unit. */
  org_unit_id?: string | undefined;
  /** False while collection is paused. */
  enabled: boolean;
  /** First and last day. */
  start_date: string | null;
  end_date: string | null;
  daily_interviewer_limit: number | null;
  /** The interviewer's new interviews as the server had counted them. */
  today_count: number;
  display_name: string;
}

export interface ProjectGate {
  project_id: string;
  timezone?: string | undefined;
  /** The project's day, and the time, at which the server counted. */
  project_today: string;
  server_time: string;
  sites: GateEntry[];
  units: GateEntry[];
}

interface InterviewStart {
  project_id: string;
  site_id: string;
  org_unit_id: string | null;
  day: string;
  /** By the server's clock. */
  at: number;
}

export interface CollectionGate {
  projects: ProjectGate[];
  /** Oldest first. */
  starts: InterviewStart[];
  /** By the phone's clock. */
  fetched_at?: number | undefined;
}

type GateReason = 'collection_paused' | 'collection_not_started' | 'collection_ended' | 'collection_daily_limit';

export interface ClosedGate {
  open: false;
  reason: GateReason;
  displayName: string;
  date: string | null;
  limit: number | null;
}

export type GateVerdict = { open: true } | ClosedGate;

const GATE = 'collection_gate';
const FRESH_MS = 15 * 60_000;
const MAX_STARTS = 2000;
const OPEN: GateVerdict = { open: true };

const isDay = (value: unknown): value is string => typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value);
const isDayOrNull = (value: unknown): value is string | null => value === null || isDay(value);

function readEntry(value: unknown, ofUnit: boolean): GateEntry | undefined {
  if (!isRecord(value)) return undefined;
  const { site_id, org_unit_id, enabled, start_date, end_date, display_name, today_count } = value;
  const limit = value.daily_interviewer_limit;
  if (
    typeof site_id !== 'string' ||
    (ofUnit && typeof org_unit_id !== 'string') ||
    typeof enabled !== 'boolean' ||
    !isDayOrNull(start_date) ||
    !isDayOrNull(end_date) ||
    typeof display_name !== 'string' ||
    !(limit === null || isCount(limit)) ||
    !isCount(today_count)
  ) {
    return undefined;
  }
  const entry = { site_id, enabled, start_date, end_date, daily_interviewer_limit: limit, today_count, display_name };
  return ofUnit ? { ...entry, org_unit_id: org_unit_id as string } : entry;
}

/** The rules of each project that sent sound ones; a single broken entry and the project has none. */
export function gatesFromAccess({ projects }: Pick<AccessSummary, 'projects'>): ProjectGate[] {
  return projects.flatMap(({ project_id, collection_gate: gate, project_today, server_time, timezone }) => {
    if (!isRecord(gate) || !Array.isArray(gate.sites) || !Array.isArray(gate.units)) return [];
    if (!isDay(project_today) || typeof server_time !== 'string' || Number.isNaN(parseTime(server_time))) return [];
    const sites = gate.sites.map((entry) => readEntry(entry, false));
    const units = gate.units.map((entry) => readEntry(entry, true));
    const sound = (entries: (GateEntry | undefined)[]): entries is GateEntry[] => entries.every(Boolean);
    if (!sound(sites) || !sound(units)) return [];
    return [
      { project_id, ...(typeof timezone === 'string' && { timezone }), project_today, server_time, sites, units },
    ];
  });
}

async function readGate(db: StoreHandle): Promise<CollectionGate> {
  const stored = await getMeta(db, GATE).catch((error: unknown) => {
    if (error instanceof SyntaxError) return undefined;
    throw error;
  });
  const sound = isRecord(stored) && Array.isArray(stored.projects) && Array.isArray(stored.starts);
  return sound ? (stored as unknown as CollectionGate) : { projects: [], starts: [] };
}

/** Reads and writes in one go, so that a start and a new summary do not undo each other. */
const changeGate = (db: StoreHandle, change: (gate: CollectionGate) => CollectionGate | undefined): Promise<void> =>
  runInTransaction(db, async (tx) => {
    const changed = change(await readGate(tx));
    if (changed) await setMeta(tx, GATE, changed);
  });

/** Takes over the rules of a summary. The server has counted the starts that were made before it. */
export function rememberCollectionGate(
  db: StoreHandle,
  access: Pick<AccessSummary, 'projects'>,
  fetchedAt: number = Date.now(),
): Promise<void> {
  const projects = gatesFromAccess(access);
  const countedUntil = new Map(projects.map((gate) => [gate.project_id, parseTime(gate.server_time)]));
  return changeGate(db, ({ starts }) => ({
    projects,
    starts: starts.filter(({ project_id, at }) => at > (countedUntil.get(project_id) ?? Number.POSITIVE_INFINITY)),
    fetched_at: fetchedAt,
  }));
}

function dayIn(timeZone: string, time: Date): string | undefined {
  try {
    const parts = new Intl.DateTimeFormat('en-US', {
      timeZone,
      calendar: 'gregory',
      numberingSystem: 'latn',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
    }).formatToParts(time);
    const part = (type: string) => parts.find((candidate) => candidate.type === type)?.value;
    return `${part('year')}-${part('month')}-${part('day')}`;
  } catch {
    return undefined; // a time zone that the phone does not know
  }
}

/** The project's calendar day, which never falls behind the server's. */
export function projectToday({ timezone, project_today }: ProjectGate, now: Date): string {
  const day = timezone === undefined ? undefined : dayIn(timezone, now);
  return isDay(day) && day > project_today ? day : project_today;
}

export function evaluateGate(
  entry: GateEntry | undefined,
  day: string,
  localCount: number,
  serverDay: string = day,
): GateVerdict {
  if (!entry) return OPEN;
  const { enabled, start_date, end_date, daily_interviewer_limit: limit, today_count, display_name } = entry;
  const closed = (reason: GateReason, date: string | null = null, atLimit: number | null = null): GateVerdict => ({
    open: false,
    reason,
    displayName: display_name,
    date,
    limit: atLimit,
  });
  if (!enabled) return closed('collection_paused');
  if (start_date && day < start_date) return closed('collection_not_started', start_date);
  if (end_date && day > end_date) return closed('collection_ended', end_date);
  if (limit === null) return OPEN;
  const count = localCount + (day === serverDay ? today_count : 0);
  return count >= limit ? closed('collection_daily_limit', null, limit) : OPEN;
}

const unitEntry = (gate: ProjectGate, siteId: string, orgUnitId: string | null | undefined) =>
  orgUnitId
    ? gate.units.find(({ site_id, org_unit_id }) => site_id === siteId && org_unit_id === orgUnitId)
    : undefined;

/** May a new interview or registration start here and now? */
export async function checkCollectionGate(
  db: StoreHandle,
  projectId: string,
  siteId: string,
  orgUnitId?: string | null,
): Promise<GateVerdict> {
  if (isOffline()) return OPEN;
  const { projects, starts, fetched_at } = await readGate(db);
  const age = Date.now() - (fetched_at ?? Number.NaN);
  if (!(age >= 0 && age <= FRESH_MS)) return OPEN;
  const gate = projects.find(({ project_id }) => project_id === projectId);
  if (!gate) return OPEN;
  const ofUnit = unitEntry(gate, siteId, orgUnitId);
  const unit = ofUnit?.org_unit_id ?? null;
  const day = projectToday(gate, correctedNow());
  const localCount = starts.filter(
    (start) =>
      start.project_id === projectId &&
      start.site_id === siteId &&
      start.org_unit_id === unit &&
      start.day === day &&
      start.at > parseTime(gate.server_time),
  ).length;
  const entry = ofUnit ?? gate.sites.find(({ site_id }) => site_id === siteId);
  return evaluateGate(entry, day, localCount, gate.project_today);
}

/** Why nothing can start in any of these places; nothing when one of them is open, or when there are none. */
export async function closedFor(
  db: StoreHandle,
  places: readonly { projectId: string; siteId: string; orgUnitId?: string | null | undefined }[],
): Promise<ClosedGate | undefined> {
  let first: ClosedGate | undefined;
  for (const { projectId, siteId, orgUnitId } of places) {
    const verdict = await checkCollectionGate(db, projectId, siteId, orgUnitId);
    if (verdict.open) return undefined;
    first ??= verdict;
  }
  return first;
}

/** Counts a started interview until the server does. */
export const recordCollectionStart = (
  db: StoreHandle,
  projectId: string,
  siteId: string,
  orgUnitId?: string | null,
): Promise<void> =>
  changeGate(db, (stored) => {
    const gate = stored.projects.find(({ project_id }) => project_id === projectId);
    if (!gate) return undefined;
    const now = correctedNow();
    const start: InterviewStart = {
      project_id: projectId,
      site_id: siteId,
      org_unit_id: unitEntry(gate, siteId, orgUnitId)?.org_unit_id ?? null,
      day: projectToday(gate, now),
      at: now.getTime(),
    };
    return { ...stored, starts: [...stored.starts, start].slice(-MAX_STARTS) };
  });

const MESSAGES: Record<GateReason, string> = {
  collection_paused: 'collectionPaused',
  collection_not_started: 'collectionNotStarted',
  collection_ended: 'collectionEnded',
  collection_daily_limit: 'collectionDailyLimit',
};

export const gateMessage = ({ reason, displayName, date, limit }: Omit<ClosedGate, 'open'>): string =>
  t(MESSAGES[reason] ?? MESSAGES.collection_daily_limit, { name: displayName, date: date ?? '', limit: limit ?? '' });
