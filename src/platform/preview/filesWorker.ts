// Service worker of the preview: answers the addresses of the phone's private files from the page's file system.
import { previewBase } from './base';

interface FetchEvent extends Event {
  request: Request;
  respondWith(response: Promise<Response>): void;
}
const worker = self as unknown as {
  addEventListener(type: 'install' | 'activate' | 'fetch', listener: (event: FetchEvent) => void): void;
  skipWaiting(): Promise<void>;
  clients: { claim(): Promise<void> };
};

async function fileResponse(path: string): Promise<Response> {
  try {
    const names = path.split('/').filter(Boolean).map(decodeURIComponent);
    let folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('files');
    for (const name of names.slice(0, -1)) folder = await folder.getDirectoryHandle(name);
    const file = await (await folder.getFileHandle(names.at(-1) ?? '')).getFile();
    return new Response(file, {
      headers: { 'content-type': file.type, 'cross-origin-resource-policy': 'same-origin' },
    });
  } catch {
    return new Response(null, { status: 404 });
  }
}

worker.addEventListener('install', () => void worker.skipWaiting());
worker.addEventListener('activate', () => void worker.clients.claim());
worker.addEventListener('fetch', (event) => {
  const { pathname } = new URL(event.request.url);
  const root = `${previewBase}/files/`;
  if (pathname.startsWith(root)) event.respondWith(fileResponse(pathname.slice(root.length)));
});
