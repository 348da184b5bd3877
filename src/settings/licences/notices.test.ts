import { readFileSync } from 'node:fs';
import { dependencies } from '../../../package.json';
import { TAMSEL_MIT_NOTICE } from './notices';
import { loadThirdPartyNotices } from './thirdPartyNotices';

test("the app shows the project's own licence", () => {
  expect(TAMSEL_MIT_NOTICE).toBe(readFileSync('LICENSE', 'utf8').trim());
});

test('the inventory names every library of the app, no tool of its developers, and each text it refers to', async () => {
  const text = await loadThirdPartyNotices();
  const libraries = Object.entries(dependencies).filter(([name]) => !name.startsWith('@corvelle/'));
  expect(libraries.filter(([name, version]) => !text.includes(`npm: ${name}@${version} — `))).toEqual([]);
  expect(text).not.toContain('npm: vitest@');
  expect(text).toMatch(/^native: SQLCipher@[\d.]+ — .*\n.*\nBundled notice text: /m);
  expect(text).toMatch(/Copyright \(c\) [\d-]+, ZETETIC LLC\n[\s\S]*?ADVISED OF THE POSSIBILITY OF SUCH DAMAGE\.$/m);
  const ids = [...text.matchAll(/^Bundled notice text: (.*)$/gm)].flatMap(([, list = '']) => list.split(', '));
  expect(ids.length).toBeGreaterThan(100);
  expect([...new Set(ids)].filter((id) => !text.includes(`\nNotice ${id}`))).toEqual([]);
});
