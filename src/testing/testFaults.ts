// Fault injection for tests: phones whose app is killed at any moment, and a server that drops the connection, refuses, answers
// late or acknowledges something else. Everything follows from the seed.
import { PRACTICE } from '../../practice-server/accounts';
import type { Misbehaviour } from '../../practice-server/misbehave';
import type { PracticeServer } from '../../practice-server/server';
import { hasStoredTokens } from '../accounts/accounts';
import { signIn } from '../accounts/signIn';
import { isRecord } from '../lib/guards';
import type { StoreHandle } from '../model/storeHandle';
import { deleteDatabase, openDatabase } from '../platform/database';
import { answerRequestsWith } from '../platform/http.node';
import { guardHandle } from '../store/db/dbTransaction';
import { migrate } from '../store/db/schema';
import { signInTestInterviewer } from './testInterviewer';
import { jsonOf, withMisfits } from './testMisfits';

export interface Random {
  /** From 0 up to 1. */
  (): number;
  below(limit: number): number;
  pick<T>(items: readonly T[]): T;
  uuid(): string;
}

export function createRandom(seed: number): Random {
  let state = seed;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const below = (limit: number) => Math.floor(next() * limit);
  const digits = (count: number) => Array.from({ length: count }, () => below(16).toString(16)).join('');
  return Object.assign(next, {
    below,
    pick: <T>(items: readonly T[]) => items[below(items.length)] as T,
    uuid: () => `${digits(8)}-${digits(4)}-4${digits(3)}-a${digits(3)}-${digits(12)}`,
  });
}

const SERVER_TROUBLE: Misbehaviour[] = [500, 503, 429].map((status) => ({ path: '*', status }));
const BROKEN: Misbehaviour[] = [
  { path: '*', drop: 'before' },
  { path: '*', drop: 'after' },
  { path: '*', drop: 'after' },
  { path: '*', proxyPage: true },
  { path: '*', proxyPage: true, status: 404 },
];
const refusals = (...codes: [status: number, code: string][]): Misbehaviour[] =>
  codes.map(([status, code]) => ({ path: '*', status, code }));
const ITEM_REFUSED = refusals([409, 'conflict'], [422, 'invalid_request'], [429, 'demo_limit']);
/** How the server may refuse a request to a path that ends like this; the first match counts. */
const REFUSALS: [end: RegExp, Misbehaviour[]][] = [
  [/\/auth\//, []],
  [/\/attachments\//, refusals([409, 'conflict'], [422, 'attachment_limit'])],
  [/\/submissions$/, [...ITEM_REFUSED, ...refusals([409, 'attachments_pending'], [422, 'answers_hash_invalid'])]],
  [/./, ITEM_REFUSED],
];
const FIRST_SEED = Number(process.env.FAULT_FIRST ?? 1);
/** Two of them, or as many as `npm run test:faults` asks for. */
export const faultSeeds = Array.from(
  { length: Number(process.env.FAULT_SEEDS ?? 2) },
  (_, number) => FIRST_SEED + number,
);
/** Enough for one seed on a busy machine. */
const TEST_TIMEOUT_MS = 60_000;
const SLOW_MS = 5000;
/** Longer than any request of the phone waits. */
const TOO_LATE_MS = 200_000;
/** An app that is killed does no more than this many statements and requests before. */
const MOST_STEPS = 1000;

interface FaultRigOptions {
  person?: { userId: string; email: string };
  /** Phones of the one interviewer. */
  phones?: number;
  /** False for a server that fails but refuses nothing. */
  refuses?: boolean;
  serverNow?: () => number;
}

/** Fake time and a silent console, as every fault test needs them. */
export function withFakeTime(): void {
  vi.setConfig({ testTimeout: TEST_TIMEOUT_MS });
  afterAll(() => vi.resetConfig());
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: new Date('2026-03-01T08:00:00Z') });
    vi.spyOn(console, 'warn').mockImplementation(() => {});
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
}

/**
 * A server that tells no more of an interview than it must: no hash, of the last change only that it was a refusal, and the
 * answers in another order. Of two copies it keeps the one that the clocks call newer, even when the other goes on from it.
 */
const tellingLittle = (server: PracticeServer) => async (request: Request) => {
  if (!/\/drafts\/[^/]+$/.test(new URL(request.url).pathname)) return server.fetch(request);
  const sent = await jsonOf(request);
  const goesOn = [...server.state.drafts.values()].some(({ updated_at }) => updated_at === sent.base_updated_at);
  // Where no base is named, the practice server goes by the clocks.
  const byClocks = () => new Request(request, { body: JSON.stringify({ ...sent, base_updated_at: null }) });
  const response = await server.fetch(goesOn ? byClocks() : request);
  const { envelope, last_change: change, ...reply } = await jsonOf(response);
  if (!reply.draft) return response;
  if (isRecord(change) && change.refusal) reply.last_change = change;
  if (goesOn) reply.conflict = false;
  if (!isRecord(envelope)) return Response.json(reply, response);
  const data = Object.fromEntries(Object.entries(envelope.data ?? {}).reverse());
  return Response.json({ ...reply, answers_sha256: null, envelope: { ...envelope, data } }, response);
};

export async function startFaultRig(seed: number, options: FaultRigOptions = {}) {
  const { person = PRACTICE.interviewer, phones = 1, refuses = true, serverNow } = options;
  const random = createRandom(seed);
  const phone = await signInTestInterviewer(person, serverNow);
  const names = Array.from({ length: phones }, (_, index) => `faults-${seed}-${index}.db`);
  let injecting = false;
  /** How many more steps the apps live. */
  let left = Number.POSITIVE_INFINITY;
  const late = new Set<Promise<unknown>>();

  /** Runs one step of the app, unless it is dead; it may die before or after. */
  async function step<T>(work: () => Promise<T>): Promise<T> {
    left -= 1;
    if (left < 0) throw new TypeError('killed');
    const result = await work();
    if (left === 0) throw new TypeError('killed');
    return result;
  }

  const serve = withMisfits(seed % 2 === 0 ? tellingLittle(phone.server) : phone.server.fetch);

  async function answer(request: Request): Promise<Response> {
    if (rig.offline) throw new TypeError('Network request failed');
    if (injecting && random() < 0.05) return serve(request, random.pick);
    if (injecting && random() < 0.2) {
      const [, refusals = []] = REFUSALS.find(([end]) => end.test(new URL(request.url).pathname)) ?? [];
      const kind = random();
      if (kind < 0.15) vi.advanceTimersByTime(random.pick([SLOW_MS, TOO_LATE_MS]));
      else if (kind < 0.5) phone.server.misbehave(random.pick(BROKEN));
      else phone.server.misbehave(random.pick([...SERVER_TROUBLE, ...(refuses ? refusals : [])]));
    }
    const subject = injecting && rig.meanwhile ? request.url + (await request.clone().text()) : undefined;
    try {
      const response = await serve(request);
      // When the server keeps its own copy instead, the phone can't know that without the reply.
      if (rig.losesReplies && request.url.endsWith('/drafts/sync') && (await jsonOf(response)).kept === 'incoming')
        throw new TypeError('Network request failed');
      return response;
    } finally {
      if (subject) await rig.meanwhile?.(subject).catch(() => {});
    }
  }

  answerRequestsWith((request) =>
    step(() => {
      // What the phone no longer waits for is stored all the same, before its next attempt.
      const answered = answer(request);
      late.add(answered);
      const done = () => late.delete(answered);
      answered.then(done, done);
      return answered;
    }),
  );

  async function open(name: string) {
    const connection = await openDatabase(name);
    await connection.execAsync('PRAGMA synchronous = OFF; PRAGMA journal_mode = MEMORY');
    await migrate(connection);
    const mortal: StoreHandle = {
      execAsync: (sql) => step(() => connection.execAsync(sql)),
      runAsync: (sql, params) => step(() => connection.runAsync(sql, params)),
      getAllAsync: <T>(sql: string, params?: Parameters<StoreHandle['getAllAsync']>[1]) =>
        step(() => connection.getAllAsync<T>(sql, params)),
      getFirstAsync: <T>(sql: string, params?: Parameters<StoreHandle['getFirstAsync']>[1]) =>
        step(() => connection.getFirstAsync<T>(sql, params)),
      closeAsync: () => connection.closeAsync(),
    };
    return { connection, db: guardHandle(mortal) };
  }
  const openAll = () => Promise.all(names.map(open));
  const closeAll = () => Promise.all(stores.map(({ connection }) => connection.closeAsync()));
  let stores = await openAll();
  /** A session is lost when the reply that renewed it is; the phone learns that with its next request. */
  const signInAgain = () => signIn(person.email, PRACTICE.password);

  const rig = {
    random,
    server: phone.server,
    userId: phone.userId,
    offline: false,
    /** Unfinished interviews arrive, but the phone doesn't hear of it. */
    losesReplies: false,
    /** What the interviewer does under faults while a reply is on its way; it is given the request's URL and body. */
    meanwhile: undefined as ((request: string) => Promise<unknown>) | undefined,
    /** The store of the first phone, or of another. */
    db(index = 0): StoreHandle {
      const store = stores[index];
      if (!store) throw new Error('no such phone');
      return store.db;
    },
    /** Does the apps' work under faults; now and then they are killed meanwhile and opened again, which gives true. */
    async underFaults(work: () => Promise<unknown>): Promise<boolean> {
      injecting = true;
      left = random() < 0.4 ? random.below(MOST_STEPS) : Number.POSITIVE_INFINITY;
      await work().catch(() => {});
      await Promise.allSettled(late);
      const killed = left <= 0;
      injecting = false;
      left = Number.POSITIVE_INFINITY;
      await closeAll();
      stores = await openAll();
      if (!(await hasStoredTokens(phone.userId))) await signInAgain();
      return killed;
    },
    signInAgain,
    async end() {
      await closeAll();
      await Promise.all(names.map(deleteDatabase));
      await phone.end();
    },
  };
  return rig;
}
