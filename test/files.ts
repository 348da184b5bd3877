import { afterAll } from 'vitest';
import { cacheFolder, deleteFile, documentFolder } from '../src/platform/files.node';
import { resetSecureStore } from '../src/platform/secureStore.node';

// The test files of one process share its folders and its secure store: each leaves them empty.
afterAll(async () => {
  await deleteFile(cacheFolder());
  await deleteFile(documentFolder());
  resetSecureStore();
});
