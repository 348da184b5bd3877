import { afterAll } from 'vitest';
import { cacheFolder, deleteFile, documentFolder } from '../src/platform/files.node';

// The test files of one process share its folders: each leaves them empty.
afterAll(async () => {
  await deleteFile(cacheFolder());
  await deleteFile(documentFolder());
});
