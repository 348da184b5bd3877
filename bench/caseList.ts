/** Opening a case while a sync brings the list of a district up to date, with a server that answers at once. */
import { performance } from 'node:perf_hooks';
import { setTimeout as passing } from 'node:timers/promises';
import { PRACTICE, PROJECT_SERVER } from '../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../src/accounts/enrolment';
import type { StoreHandle } from '../src/model/storeHandle';
import { openDatabase } from '../src/platform/database.node';
import { getCase, listCases } from '../src/store/cases/cases';
import { guardHandle } from '../src/store/db/dbTransaction';
import { migrate } from '../src/store/db/schema';
import { refreshCases } from '../src/sync/reference/caseList';
import { refreshReferenceData } from '../src/sync/reference/referenceData';
import { uploadQueuedWork } from '../src/sync/upload/uploadQueue';
import { connectTestPhone } from '../src/testing/testPhone';
import { queueDeath } from '../src/testing/testWork';
import { type Figure, middle } from './figure';

const CASES = 720;
/**
 * Of ten waits, `middle` takes the sixth shortest as the median and the longest as p95: floor(10 ×
 * 0.5) = 5 and floor(10 × 0.95) = 9.
 */
const ROUNDS = 10;
/** What a statement takes on a cheap phone besides SQLite's own work. */
const CALL_MS = 2;
const { interviewer, password } = PRACTICE;

async function openPhoneStore(): Promise<StoreHandle> {
  const connection = await openDatabase('case-list-bench.db');
  await migrate(connection);
  // The later properties replace those of the spread, so `execAsync` and `runAsync` pause for
  // CALL_MS before they reach the connection. The other methods stay as they are.
  return guardHandle({
    ...connection,
    execAsync: (sql) => passing(CALL_MS).then(() => connection.execAsync(sql)),
    runAsync: (sql, params) => passing(CALL_MS).then(() => connection.runAsync(sql, params)),
  });
}

export async function run(): Promise<Figure[]> {
  const phone = connectTestPhone();
  const { userId, email } = interviewer;
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, password, 'Bench phone', '0.3.31');
  const db = await openPhoneStore();
  // One death goes through the real queue and upload, which leaves the server a complete record to
  // copy for the rest of the district.
  await queueDeath(db);
  await uploadQueuedWork(userId, db);
  const { deaths } = phone.server.state;
  const [first] = deaths.values();
  if (!first) throw new Error('No death was registered');
  // Starts at 1 because the uploaded death is already there: 719 copies and that one make 720.
  for (let number = 1; number < CASES; number++) {
    const death_id = crypto.randomUUID();
    // The map key and `death_id` have to agree, and every copy needs ids of its own to count as a
    // separate case.
    deaths.set(death_id, { ...first, death_id, client_death_id: death_id, unique_id: `RIVER-${number}` });
  }
  await refreshReferenceData(userId, db);

  const waits: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Each line changes, as after a week without a network.
    for (const death of deaths.values()) death.updated_at = new Date(Date.now() + round * 1000).toISOString();
    let isOver = false;
    // `finally` raises the flag after a failure too, so the loop below ends either way.
    const refresh = refreshCases(userId, db).finally(() => {
      isOver = true;
    });
    let longest = 0;
    while (!isOver) {
      const begun = performance.now();
      // Opens the case through the handle that the sync is writing with, so time spent waiting
      // behind its statements counts.
      await getCase(db, first.death_id);
      longest = Math.max(longest, performance.now() - begun);
      // The short pause gives the sync its turn between two openings.
      await passing(1);
    }
    // A sync that failed throws here, before its wait enters the figures.
    await refresh;
    waits.push(longest);
  }
  const { length } = await listCases(db);
  // A sync that left cases out would have had less to do, and its waits would look too short.
  if (length !== CASES) throw new Error(`only ${length} cases came`);
  await db.closeAsync();
  phone.disconnect();
  const size = `${CASES} changed cases, the longest wait of each sync`;
  return [{ name: 'Open a case during a sync', size, ...middle(waits), unit: 'ms', limit: 200 }];
}
