import { readFile } from 'node:fs/promises';
import { extname, join, normalize, sep } from 'node:path';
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

const read = (path: string) => readFile(path).catch(() => null);

export function serveFolder(app: App, under: string, folder: string, index: string, routed: boolean): void {
  app.on('GET', [under, `${under}/*`], async (c) => {
    const wanted = normalize(decodeURIComponent(c.req.path.slice(under.length)) || '/');
    const path = join(folder, wanted);
    if (!path.startsWith(normalize(folder + sep)) && path !== normalize(folder)) return c.notFound();
    const type = TYPES[extname(path)];
    const file = type ? await read(path) : null;
    if (file && type) return c.body(new Uint8Array(file), 200, { 'Content-Type': type, 'Cache-Control': 'no-cache' });
    if (type || (!routed && wanted !== '/')) return c.notFound();
    const start = await read(join(folder, index));
    if (start) return c.html(start.toString(), 200, { 'Cache-Control': 'no-cache' });
    return c.html(page('Not built yet', '<p><code>npm start</code> builds what is missing.</p>'), 404);
  });
}
