/*
 * Builds one practice server: a Hono app whose routes share a `practice` object with the tables,
 * the clock and the log. A request meets the misbehaviour rules first, then the app, whose first
 * middleware adds headers and saves the state on the way out. `fetch` and `listen` are two ways
 * into that same path and differ in how they show a dropped connection. The state comes from the
 * file if there is one, else from `reset`. Because `reset` swaps the tables for new ones, code has
 * to read `practice.state` afresh and not keep it.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { fileURLToPath } from 'node:url';
import { getRequestListener } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { Hono } from 'hono';
import { addAuth } from './auth';
import { addBrowserSessions } from './browserSessions';
import { WrongRequest } from './checks';
import { addAssessments } from './coding/assessments';
import { addQualityPanels } from './coding/quality';
import { addQueues } from './coding/queues';
import { addCodingReference } from './coding/reference';
import { addWorkspace } from './coding/workspace';
import { addDemo } from './demo';
import { addHelp } from './help';
import { addHome } from './home';
import { addAttachments } from './intake/attachments';
import { addBrowserDrafts } from './intake/browserDrafts';
import { addBrowserIntake } from './intake/browserIntake';
import { addDeaths } from './intake/deaths';
import { addDefinitions } from './intake/definitions';
import { addDrafts } from './intake/drafts';
import { addReferenceData } from './intake/referenceData';
import { addRevisions } from './intake/revisions';
import { addSubmissions } from './intake/submissions';
import { addMe } from './me';
import { createMisbehaviour, Dropped, type Misbehaviour } from './misbehave';
import { addAccountImport } from './office/accountImport';
import { addAreas } from './office/areas';
import { addCaseLists } from './office/caseLists';
import { addCauseTables } from './office/causeTables';
import { addCredentials } from './office/credentials';
import { addDataExports } from './office/dataExports';
import { addDataManagement } from './office/dataManagement';
import { addMentoring } from './office/mentoring';
import { addOrganization } from './office/organization';
import { addUpstreamChanges } from './office/upstreamChanges';
import { addUsers } from './office/users';
import { addPages } from './pages';
import { type Practice, Refused } from './practice';
import { addReleases } from './releases';
import { seed } from './seed';
import { emptyState, type PracticeState, readState, writeState } from './state';
import { serveFolder } from './staticFiles';
import { addDecisions } from './supervision/decisions';
import { addSupervisedCases } from './supervision/supervisedCases';

// The practice server: it speaks the project server's protocol to the phone and the browser, with made-up people only.

export interface PracticeOptions {
  now?: () => number;
  /** How many deaths there are from the start. */
  deaths?: number;
  /** Keeps everything in this file from one start to the next. */
  stateFile?: string;
  log?: (line: string) => void;
  staticDirs?: { phone?: string; app?: string };
}

export interface PracticeServer {
  /** Answers in the same process. A dropped connection is the TypeError that a phone without network gets. */
  fetch(request: Request): Promise<Response>;
  listen(port?: number): Promise<{ origin: string; port: number; close(): Promise<void> }>;
  /**
   * Read it again after `reset`: a reference taken before still shows the old tables.
   */
  readonly state: PracticeState;
  misbehave(rule: Misbehaviour): void;
  reset(deaths?: number): void;
}

const DEATHS = 40;
const ROUTES = [
  addAuth,
  addDemo,
  addMe,
  addHome,
  addReferenceData,
  addDefinitions,
  addDeaths,
  addDrafts,
  addAttachments,
  addSubmissions,
  addRevisions,
  addSupervisedCases,
  addDecisions,
  addQueues,
  addWorkspace,
  addQualityPanels,
  addAssessments,
  addCodingReference,
  addHelp,
  addReleases,
  addBrowserSessions,
  addBrowserDrafts,
  addBrowserIntake,
  addMentoring,
  addAreas,
  addCaseLists,
  addDataManagement,
  addDataExports,
  addCauseTables,
  addUpstreamChanges,
  addUsers,
  addCredentials,
  addAccountImport,
  addOrganization,
];

export function createPracticeServer(options: PracticeOptions = {}): PracticeServer {
  const { now = Date.now, stateFile, staticDirs, log = () => {} } = options;
  const misbehaviour = createMisbehaviour(now);
  let last = 0;
  const practice: Practice = {
    state: emptyState(),
    now,
    // Gives times that strictly rise, so records can be ordered by them. With the clock at 1000
    // twice, the first stamp is 1000 and the second max(1000, 1001) = 1001; if the clock then
    // falls back to 900, the third is 1002. `reset` leaves `last` alone, so the order holds across
    // it.
    stamp() {
      last = Math.max(now(), last + 1);
      return new Date(last).toISOString();
    },
    log,
  };
  // `??` keeps a 0 given in the options. The rules go too, so a server that was told to misbehave
  // answers normally again. Nothing is written here: the file follows with the next request that
  // is neither GET nor HEAD.
  const reset = (deaths = options.deaths ?? DEATHS) => {
    practice.state = emptyState();
    misbehaviour.clear();
    seed(practice, deaths);
  };
  // A stored state wins over `deaths`. A file that cannot be read counts as none, but one with
  // broken JSON throws and stops the start.
  const stored = stateFile ? readState(stateFile) : null;
  if (stored) practice.state = stored;
  else reset();

  const app = new Hono();
  app.use(async (c, next) => {
    // What follows runs after the route, on error answers too, so a refused POST also saves
    // whatever was changed before the refusal. The write is synchronous: the file is up to date
    // before the answer leaves.
    await next();
    c.header('Cross-Origin-Opener-Policy', 'same-origin');
    c.header('Cross-Origin-Embedder-Policy', 'require-corp');
    c.header('Cross-Origin-Resource-Policy', 'same-origin');
    if (stateFile && !['GET', 'HEAD'].includes(c.req.method)) writeState(stateFile, practice.state);
  });
  app.onError((error, c) => {
    const request = `${c.req.method} ${c.req.path}`;
    if (error instanceof Refused) return c.json(error.body, error.status);
    if (error instanceof WrongRequest) {
      log(`${request}: ${error.message}`);
      return c.json({ code: 'invalid_request', error: error.message }, 400);
    }
    log(`${request} failed: ${error.stack}`);
    return c.json({ code: 'server_error' }, 500);
  });
  app.notFound((c) => {
    log(`${c.req.method} ${c.req.path}: there is no such path`);
    return c.json({ code: 'not_found' }, 404);
  });
  for (const add of ROUTES) add(app, practice);
  addPages(app, practice, { rules: misbehaviour, reset });
  if (staticDirs) {
    const own = fileURLToPath(new URL('./pages', import.meta.url));
    if (staticDirs.phone) serveFolder(app, '/phone/app', staticDirs.phone, 'index.html', true);
    if (staticDirs.app) serveFolder(app, '/app', staticDirs.app, 'index.html', true);
    serveFolder(app, '/phone', own, 'phone.html', false);
    serveFolder(app, '/static', `${own}/static`, 'index.html', false);
  }

  const answer = (request: Request) => misbehaviour.answer(request, async () => app.fetch(request));

  return {
    async fetch(request) {
      try {
        return await answer(request);
      } catch (error) {
        throw error instanceof Dropped ? new TypeError('fetch failed') : error;
      }
    },

    async listen(port = 0) {
      // Without `overrideGlobalObjects: false` the adapter would replace the global `Request` and
      // `Response` for the whole process, tests included.
      const listener = getRequestListener(
        async (request, { incoming }) => {
          try {
            return await answer(request);
          } catch (error) {
            if (!(error instanceof Dropped)) throw error;
            // Destroying the request alone leaves the socket open once its body was read.
            incoming.socket.destroy();
            return RESPONSE_ALREADY_SENT;
          }
        },
        { overrideGlobalObjects: false },
      );
      const server = createServer(listener);
      // Only this machine may use it: its passwords are known to everybody.
      await new Promise<void>((resolve, reject) => {
        // A port that is in use arrives as an `error` event, which becomes a rejection of
        // `listen`.
        server.once('error', reject).listen(port, '127.0.0.1', resolve);
      });
      // Port 0 lets the system choose, so the real number is known after listening has begun.
      const taken = (server.address() as AddressInfo).port;
      return {
        origin: `http://localhost:${taken}`,
        port: taken,
        close: () =>
          new Promise((resolve, reject) => {
            server.close((error) => (error ? reject(error) : resolve()));
            // `close` waits for open connections, and one with a request under way could hold it
            // up. They are cut after the server has stopped accepting new ones.
            server.closeAllConnections();
          }),
      };
    },

    get state() {
      return practice.state;
    },
    misbehave: misbehaviour.add,
    reset,
  };
}
