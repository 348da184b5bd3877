/*
 * Checks the ground that the other phone tests stand on: a clock that can be shifted, an encrypted
 * database and a cache that is emptied at the start. A test first lets the app load, then prepares
 * a state through window.phone or the browser's storage, reloads the page and looks at what
 * remains. It uses Playwright's plain test, without the practice server of phone.ts.
 */
import { expect, test } from '@playwright/test';

test.beforeEach(async ({ page }) => {
  await page.goto('/phone/app/');
  await expect(page.locator('#root')).not.toBeEmpty();
});

test("the phone's clock is shifted before the app starts", async ({ page }) => {
  await page.evaluate(() => window.phone.set({ clockOffset: 18_000_000 }));
  await page.reload();
  const ahead = await page.evaluate(() => Date.now());
  // The shift is 18,000,000 ms, five hours. The limit lies 100 seconds lower, because this clock
  // is read a little later than the phone's.
  expect(ahead - Date.now()).toBeGreaterThan(17_900_000);
});

test('an encrypted database survives a reload and refuses a wrong key', async ({ page }) => {
  await page.evaluate(async () => {
    const connection = await window.phone.database.openDatabase('example.db');
    await connection.execAsync("PRAGMA key = 'right'; CREATE TABLE note (body TEXT)");
    await connection.runAsync('INSERT INTO note VALUES (?)', ['kept']);
  });
  await page.reload();
  const read = (key: string) =>
    page.evaluate(async (key) => {
      const connection = await window.phone.database.openDatabase('example.db');
      try {
        await connection.execAsync(`PRAGMA key = '${key}'`);
        return (await connection.getFirstAsync<{ body: string }>('SELECT body FROM note'))?.body;
      } catch (error) {
        return String(error);
      } finally {
        await connection.closeAsync();
      }
    }, key);
  // The wrong key goes first, so the second read also shows that the failed attempt did no harm to
  // the data.
  expect(await read('wrong')).toContain('file is not a database');
  expect(await read('right')).toBe('kept');
});

test('a photo that a killed app left in the cache is gone at the next start, before anybody unlocks', async ({
  page,
}) => {
  const hasPhoto = (create: boolean) =>
    page.evaluate(async (create) => {
      try {
        let folder = await navigator.storage.getDirectory();
        for (const name of ['files', 'cache', 'ImagePicker'])
          folder = await folder.getDirectoryHandle(name, { create });
        return Boolean(await folder.getFileHandle('left.jpg', { create }));
      } catch {
        return false;
      }
    }, create);
  await expect.poll(() => hasPhoto(true)).toBe(true);
  await page.reload();
  // Without create, a missing folder or file throws and counts as false, so either may have been
  // removed.
  await expect.poll(() => hasPhoto(false)).toBe(false);
});
