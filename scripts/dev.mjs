// `npm run dev`: the practice server, and the phone preview and the browser front end with hot reload.
//
// Each front end has a Metro of its own behind a small proxy, which gives it the practice server on the same origin and
// the cross-origin headers that SQLite needs. In development the router ignores its base path and lives at "/".
import { spawn } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { createServer, request } from 'node:http';
import { connect } from 'node:net';
import { buildWorkers } from './workers.mjs';

const SERVER_PORT = Number(process.env.PORT ?? 8080);
/** The practice server itself, behind the first page's proxy. */
const BEHIND_PORT = SERVER_PORT + 9;
const WORKERS = 'tmp/dev-workers';
const FRONT_ENDS = [
  { name: 'Phone preview', port: SERVER_PORT + 10, page: '/phone/', env: { EXPO_PUBLIC_PHONE_PREVIEW: '1' } },
  { name: 'Browser front end', port: SERVER_PORT + 11, page: '/', env: {} },
];
const METRO_PORT_OFFSET = 2;
const METRO_PATH = /\.(bundle|map)$|^\/(assets|_expo|symbolicate|open-stack-frame|logs|status|favicon\.ico)(\/|$)/;
const BUILT_PAGE = /^(?:\/phone)?\/app(\/[^.]*)?$/;
const HEADERS = {
  'cross-origin-opener-policy': 'same-origin',
  'cross-origin-embedder-policy': 'require-corp',
  'service-worker-allowed': '/',
};

const routeNames = () => readdirSync('app').map((name) => name.split('.')[0]);
const isForMetro = (path) => path === '/' || METRO_PATH.test(path) || routeNames().includes(path.split('/')[1]);

function forward(incoming, outgoing, port) {
  const { url: path, method, headers } = incoming;
  const upstream = request({ host: 'localhost', port, path, method, headers }, (reply) => {
    outgoing.writeHead(reply.statusCode, { ...reply.headers, ...HEADERS });
    reply.pipe(outgoing);
  });
  upstream.on('error', () => {
    if (outgoing.headersSent) outgoing.destroy();
    else outgoing.writeHead(503, { refresh: '1', ...HEADERS }).end('Starting …');
  });
  incoming.pipe(upstream);
}

/** Metro's web sockets, which carry the edits. */
function forwardSocket({ method, url, rawHeaders }, socket, head, port) {
  const headers = rawHeaders.map((part, at) => (at % 2 ? `${part}\r\n` : `${part}: `)).join('');
  const upstream = connect(port, 'localhost');
  upstream.write(`${method} ${url} HTTP/1.1\r\n${headers}\r\n`);
  upstream.write(head);
  socket.pipe(upstream).pipe(socket);
  upstream.on('error', () => socket.destroy());
  socket.on('error', () => upstream.destroy());
}

function proxy(port, metroPort) {
  createServer((incoming, outgoing) => {
    const { pathname, search } = new URL(incoming.url, 'http://localhost');
    const built = BUILT_PAGE.exec(pathname);
    if (built)
      outgoing.writeHead(307, { location: `/${(built[1] ?? '').replace(/^\/+/, '')}${search}`, ...HEADERS }).end();
    else forward(incoming, outgoing, isForMetro(pathname) ? metroPort : BEHIND_PORT);
  })
    .on('upgrade', (incoming, socket, head) => forwardSocket(incoming, socket, head, metroPort))
    .listen(port, '127.0.0.1');
}

/** The first page's ways in lead to the front ends with hot reload, not to built ones. */
function frontDoor() {
  const [preview, browser] = FRONT_ENDS;
  createServer((incoming, outgoing) => {
    const { pathname, search } = new URL(incoming.url, 'http://localhost');
    const frontEnd = /^\/phone\/?$/.test(pathname) ? preview : /^\/app(\/|$)/.test(pathname) && browser;
    if (frontEnd) outgoing.writeHead(307, { location: `http://localhost:${frontEnd.port}${pathname}${search}` }).end();
    else forward(incoming, outgoing, BEHIND_PORT);
  }).listen(SERVER_PORT, '127.0.0.1');
}

function start(command, args, env, output) {
  const child = spawn(command, args, { env: { ...process.env, ...env }, stdio: ['ignore', output, 'inherit'] });
  child.on('exit', (code) => process.exit(code ?? 0));
  process.on('exit', () => child.kill());
}

for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit());
await buildWorkers(WORKERS);
start('tsx', ['practice-server/main.ts'], { PORT: String(BEHIND_PORT), PHONE_DIR: WORKERS }, 'ignore');
frontDoor();
for (const { name, port, page, env } of FRONT_ENDS) {
  const metroPort = port + METRO_PORT_OFFSET;
  // With CI set, Metro would not watch the files.
  const settings = { EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1', CI: '0', ...env };
  start('expo', ['start', '--port', String(metroPort)], settings, 'ignore');
  proxy(port, metroPort);
  console.log(`${name.padEnd(20)}http://localhost:${port}${page}`);
}
console.log(`${'Practice server'.padEnd(20)}http://localhost:${SERVER_PORT}/   (a way in for each role)`);
