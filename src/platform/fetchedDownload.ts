// Downloading where there is no native downloader: in the preview and in tests.
import { writeFile } from './files';
import { httpFetch } from './http';
import type { Download } from './types';

export async function fetchDownload({ uri, headers }: Download, signal?: AbortSignal): Promise<Response> {
  const reply = await httpFetch(uri, { headers, cache: 'no-store', signal: signal ?? null });
  if (!reply.ok) throw new Error(`download_failed:${reply.status}`);
  return reply;
}

export async function downloadFile(source: Download, to: string, signal?: AbortSignal): Promise<void> {
  await writeFile(to, new Uint8Array(await (await fetchDownload(source, signal)).arrayBuffer()));
}
