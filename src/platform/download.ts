import { File } from 'expo-file-system';
import { phoneRequest } from './practiceHosts';
import type { Download } from './types';

/** Streams a reply into a new file, past the HTTP cache; fails on an error status. A failure may leave part of the file. */
export async function downloadFile({ uri, headers }: Download, to: string, signal?: AbortSignal): Promise<void> {
  const { url, init } = phoneRequest(uri, { headers });
  const sent = Object.fromEntries(new Headers(init.headers).entries());
  await File.downloadFileAsync(url, new File(to), { headers: sent, ...(signal && { signal }) });
}
