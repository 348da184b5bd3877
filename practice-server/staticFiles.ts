/*
 * Serves built files from a folder: `serveFolder` maps the request path into it, `load` reads the
 * file or takes it from memory, and `send` answers with 304, plain bytes or gzip. `files` is
 * shared by the folders and keyed by file path. An entry stays in memory until the file's
 * modification time changes and a request replaces it.
 */
import { createHash } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import { extname, join, normalize, sep } from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { Context } from 'hono';
import { page } from './html';
import type { App } from './practice';

// The built front ends, as a web server offers them: paths without a file belong to the app's own router.

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.map': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};
/**
 * Tested against the MIME type: `image/svg+xml` matches, while `image/png` and `font/woff2` do
 * not, being compressed already.
 */
const COMPRESSIBLE = /^text\/|json|svg|ttf|wasm/;
/** The bundler puts a hash of the content into the name, so such a file never changes. */
const HASHED_NAME = /[.-][0-9a-f]{32}(@\dx)?\.\w+$/;

interface StaticFile {
  modified: number;
  bytes: Buffer;
  etag: string;
  compressed?: Promise<Buffer>;
}

const files = new Map<string, StaticFile>();

async function load(path: string): Promise<StaticFile | undefined> {
  const info = await stat(path).catch(() => undefined);
  if (!info?.isFile()) return undefined;
  if (files.get(path)?.modified !== info.mtimeMs) {
    const bytes = await readFile(path);
    // The tag is weak (`W/`) because the plain and the gzip answer share it.
    files.set(path, { modified: info.mtimeMs, bytes, etag: `W/"${createHash('sha1').update(bytes).digest('hex')}"` });
  }
  return files.get(path);
}

async function send(c: Context, path: string): Promise<Response | undefined> {
  const type = TYPES[extname(path)];
  const file = type && (await load(path));
  if (!type || !file) return undefined;
  const headers = {
    'Content-Type': type,
    'Cache-Control': HASHED_NAME.test(path) ? 'public, max-age=31536000, immutable' : 'no-cache',
    ETag: file.etag,
    Vary: 'Accept-Encoding',
  };
  if (c.req.header('If-None-Match') === file.etag) return c.body(null, 304, headers);
  const compress = COMPRESSIBLE.test(type) && /\bgzip\b/.test(c.req.header('Accept-Encoding') ?? '');
  if (!compress) return c.body(new Uint8Array(file.bytes), 200, headers);
  // The promise is kept and not its result, so requests that come together share one compression.
  file.compressed ??= promisify(gzip)(file.bytes);
  return c.body(new Uint8Array(await file.compressed), 200, { ...headers, 'Content-Encoding': 'gzip' });
}

export function serveFolder(app: App, under: string, folder: string, index: string, routed: boolean): void {
  app.on('GET', [under, `${under}/*`], async (c) => {
    const wanted = normalize(decodeURIComponent(c.req.path.slice(under.length)) || '/');
    const path = join(folder, wanted);
    // The separator at the end counts: for `/srv/app` the prefix is `/srv/app/`, which
    // `/srv/app2/x.js` does not have.
    if (!path.startsWith(normalize(folder + sep)) && path !== normalize(folder)) return c.notFound();
    // A missing script stays a 404; the start page would hand the browser HTML in place of code.
    if (extname(path) in TYPES) return (await send(c, path)) ?? c.notFound();
    // With `routed`, `/app/cases/7` gets the start page; without it just the bare folder path
    // does.
    if (!routed && wanted !== '/') return c.notFound();
    const start = await send(c, join(folder, index));
    return start ?? c.html(page('Not built yet', '<p><code>npm start</code> builds what is missing.</p>'), 404);
  });
}
