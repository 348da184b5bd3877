/**
 * The calculation that the public demo asks of whoever signs up: the smallest number that, written behind the server's
 * text, gives a SHA-256 digest beginning with enough zero bits. It runs in batches, so that the screen stays alive.
 */

export class PowCancelled extends Error {
  constructor() {
    super('pow_cancelled');
    this.name = 'PowCancelled';
  }
}

interface SolveOptions {
  /** How many numbers were tried, and how many it takes on average. */
  onProgress?: ((tried: number, expected: number) => void) | undefined;
  signal?: { readonly aborted: boolean } | undefined;
  yieldToUi?: (() => Promise<unknown>) | undefined;
}

const BATCH = 1500;
const CANDIDATE_LIMIT = 50_000_000;
const MAX_DIFFICULTY = 32;
const SALT = /^[!-~]{1,64}$/;
const ROOM_FOR_DIGITS = 20;

const nextTask = () => new Promise((resolve) => setTimeout(resolve, 0));

export async function solveChallenge(
  salt: string,
  difficulty: number,
  { onProgress, signal, yieldToUi = nextTask }: SolveOptions = {},
): Promise<string> {
  const usable =
    typeof salt === 'string' &&
    SALT.test(salt) &&
    Number.isInteger(difficulty) &&
    difficulty >= 0 &&
    difficulty <= MAX_DIFFICULTY;
  if (!usable) throw new Error('pow_bad_challenge');
  const expected = 2 ** difficulty;
  const text = new Uint8Array(salt.length + ROOM_FOR_DIGITS);
  for (let at = 0; at < salt.length; at++) text[at] = salt.charCodeAt(at);

  let candidate = 0;
  while (candidate < CANDIDATE_LIMIT) {
    const end = Math.min(candidate + BATCH, CANDIDATE_LIMIT);
    for (; candidate < end; candidate++) {
      const length = writeDigits(text, salt.length, candidate);
      if (!meetsDifficulty(sha256Words(text, length), difficulty)) continue;
      onProgress?.(candidate + 1, expected);
      return String(candidate);
    }
    onProgress?.(candidate, expected);
    if (signal?.aborted) throw new PowCancelled();
    await yieldToUi();
    if (signal?.aborted) throw new PowCancelled();
  }
  throw new Error('pow_unsolvable');
}

/** Gives the length of the text with the digits. */
function writeDigits(text: Uint8Array, start: number, value: number): number {
  let end = start + 1;
  for (let rest = value; rest >= 10; rest = Math.floor(rest / 10)) end++;
  let rest = value;
  for (let at = end - 1; at >= start; at--) {
    text[at] = 48 + (rest % 10);
    rest = Math.floor(rest / 10);
  }
  return end;
}

/** Whether the digest begins with that many zero bits. */
export function meetsDifficulty(words: Int32Array, bits: number): boolean {
  let left = bits;
  for (let at = 0; left > 0; at++, left -= 32) {
    const word = words[at] ?? 0;
    if ((left >= 32 ? word : word >>> (32 - left)) !== 0) return false;
  }
  return true;
}

const START = [0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a, 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19];

const ROUND = Int32Array.from([
  0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5, 0xd807aa98,
  0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174, 0xe49b69c1, 0xefbe4786,
  0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da, 0x983e5152, 0xa831c66d, 0xb00327c8,
  0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967, 0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13,
  0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85, 0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819,
  0xd6990624, 0xf40e3585, 0x106aa070, 0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a,
  0x5b9cca4f, 0x682e6ff3, 0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7,
  0xc67178f2,
]);

/** Made once: a digest is finished before the next one begins. */
const schedule = new Int32Array(64);

const turn = (word: number, by: number) => (word >>> by) | (word << (32 - by));

/**
 * SHA-256 of the first `length` bytes, as eight signed words. The phone's own digest service answers later, which would
 * cost more than the digest itself.
 */
export function sha256Words(bytes: Uint8Array, length = bytes.length): Int32Array {
  const state = Int32Array.from(START);
  const blocks = Math.ceil((length + 9) / 64);
  for (let block = 0; block < blocks; block++) {
    for (let word = 0; word < 16; word++) {
      let value = 0;
      for (let at = block * 64 + word * 4, end = at + 4; at < end; at++) {
        value = (value << 8) | (at < length ? (bytes[at] ?? 0) : at === length ? 0x80 : 0);
      }
      schedule[word] = value;
    }
    if (block === blocks - 1) schedule[15] = length * 8;
    compress(state);
  }
  return state;
}

function compress(state: Int32Array): void {
  const w = schedule;
  for (let i = 16; i < 64; i++) {
    const early = w[i - 15] as number;
    const late = w[i - 2] as number;
    const mixedEarly = turn(early, 7) ^ turn(early, 18) ^ (early >>> 3);
    const mixedLate = turn(late, 17) ^ turn(late, 19) ^ (late >>> 10);
    w[i] = (w[i - 16] as number) + mixedEarly + (w[i - 7] as number) + mixedLate;
  }
  const word = (at: number) => state[at] as number;
  let a = word(0);
  let b = word(1);
  let c = word(2);
  let d = word(3);
  let e = word(4);
  let f = word(5);
  let g = word(6);
  let h = word(7);
  for (let i = 0; i < 64; i++) {
    const choice = (e & f) ^ (~e & g);
    const majority = (a & b) ^ (a & c) ^ (b & c);
    const first = h + (turn(e, 6) ^ turn(e, 11) ^ turn(e, 25)) + choice + (ROUND[i] as number) + (w[i] as number);
    const second = (turn(a, 2) ^ turn(a, 13) ^ turn(a, 22)) + majority;
    h = g;
    g = f;
    f = e;
    e = (d + first) | 0;
    d = c;
    c = b;
    b = a;
    a = (first + second) | 0;
  }
  state.set([word(0) + a, word(1) + b, word(2) + c, word(3) + d, word(4) + e, word(5) + f, word(6) + g, word(7) + h]);
}
