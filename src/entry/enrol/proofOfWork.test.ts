import { createHash } from 'node:crypto';
import { meetsDifficulty, PowCancelled, sha256Words, solveChallenge } from './proofOfWork';

const bytes = (text: string) => new TextEncoder().encode(text);
const straightOn = () => Promise.resolve();

test('digests are those of SHA-256, at every length around the block borders', () => {
  for (let length = 0; length < 150; length++) {
    const text = 'a~Z'.repeat(50).slice(0, length);
    const words = sha256Words(bytes(text));
    const hex = [...words].map((word) => (word >>> 0).toString(16).padStart(8, '0')).join('');
    expect(hex).toBe(createHash('sha256').update(text).digest('hex'));
  }
});

test('counts leading zero bits over whole words', () => {
  const words = Int32Array.of(0, 0x00ffffff, -1);
  expect([0, 8, 32, 40, 41].map((bits) => meetsDifficulty(words, bits))).toEqual([true, true, true, true, false]);
  expect(meetsDifficulty(Int32Array.of(-1), 1)).toBe(false);
});

test('finds the smallest number and tells how far it is', async () => {
  const progress: number[][] = [];
  const onProgress = (tried: number, expected: number) => progress.push([tried, expected]);
  expect(await solveChallenge('abc', 0, { onProgress })).toBe('0');
  expect(await solveChallenge('abc', 8, { onProgress })).toBe('252');
  expect(await solveChallenge('abc', 12)).toBe('1322');
  expect(progress).toEqual([
    [1, 1],
    [253, 256],
  ]);
});

test('refuses challenges that no server would send', async () => {
  const bad: [string, number][] = [
    ['', 1],
    ['a b', 1],
    ['é', 1],
    ['x'.repeat(65), 1],
    ['abc', 33],
    ['abc', -1],
    ['abc', 1.5],
  ];
  for (const [salt, difficulty] of bad) {
    await expect(solveChallenge(salt, difficulty)).rejects.toThrow('pow_bad_challenge');
  }
  expect(await solveChallenge('~'.repeat(64), 1)).toMatch(/^\d+$/);
});

test('stops between two batches once the user has left', async () => {
  const signal = { aborted: true };
  expect(await solveChallenge('abc', 12, { signal })).toBe('1322');
  const tried: number[] = [];
  const search = solveChallenge('abc', 32, { signal, onProgress: (count) => tried.push(count) });
  await expect(search).rejects.toThrow(PowCancelled);

  signal.aborted = false;
  const yieldToUi = async () => {
    await straightOn();
    signal.aborted = tried.length === 3;
  };
  const longer = solveChallenge('abc', 32, { signal, yieldToUi, onProgress: (count) => tried.push(count) });
  await expect(longer).rejects.toThrow('pow_cancelled');
  expect(tried).toEqual([1500, 1500, 3000]);
});
