import { File } from 'expo-file-system';
import { phoneDownload } from './practiceHosts';
import type { Download } from './types';

/** Streams a reply into a new file, past the HTTP cache; fails on an error status. A failure may leave part of the file. */
export async function downloadFile(source: Download, to: string, signal?: AbortSignal): Promise<void> {
  const { uri, headers } = phoneDownload(source);
  // Without a signal the file is written on the thread that every other call of the device's libraries waits for.
  await File.downloadFileAsync(uri, new File(to), { headers, signal: signal ?? new AbortController().signal });
}
