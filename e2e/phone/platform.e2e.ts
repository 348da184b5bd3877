import { expect, test } from '@playwright/test';

test.beforeEach(async ({ page }) => {
  await page.goto('/phone/app/');
  await expect(page.locator('#root')).not.toBeEmpty();
});

test("the phone's clock is shifted before the app starts", async ({ page }) => {
  await page.evaluate(() => window.phone.set({ clockOffset: 18_000_000 }));
  await page.reload();
  const ahead = await page.evaluate(() => Date.now());
  expect(ahead - Date.now()).toBeGreaterThan(17_900_000);
});

test('an encrypted database survives a reload and refuses a wrong key', async ({ page }) => {
  await page.evaluate(async () => {
    const connection = await window.phone.database.openDatabase('journey.db');
    await connection.execAsync("PRAGMA key = 'right'; CREATE TABLE note (body TEXT)");
    await connection.runAsync('INSERT INTO note VALUES (?)', ['kept']);
  });
  await page.reload();
  const read = (key: string) =>
    page.evaluate(async (key) => {
      const connection = await window.phone.database.openDatabase('journey.db');
      try {
        await connection.execAsync(`PRAGMA key = '${key}'`);
        return (await connection.getFirstAsync<{ body: string }>('SELECT body FROM note'))?.body;
      } catch (error) {
        return String(error);
      } finally {
        await connection.closeAsync();
      }
    }, key);
  expect(await read('wrong')).toContain('file is not a database');
  expect(await read('right')).toBe('kept');
});
