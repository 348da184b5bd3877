/*
 * Hands out a signed calculation and turns a solved one into a demo account. The challenge route
 * stores nothing: salt, difficulty and expiry travel to the client and come back, and the
 * signature shows that they are unchanged. The sign-up route checks the solution, then the name
 * and password, then whether the user exists, and only then adds one to the shared state. Both
 * routes answer only on the demo host.
 */
import { createHmac, randomBytes } from 'node:crypto';
import { PRACTICE } from './accounts';
import { findUser } from './auth';
import { count, fields, text } from './checks';
import { bodyOf, hashPassword, hostOf, isPassword, newSecret, Refused, type Routes, sha256 } from './practice';
import { newUser } from './seed';

// Sign-up to the public demo: whoever solves a small calculation gets an account.

const DIFFICULTY = 10;
/**
 * In seconds, whereas practice.now() is in milliseconds: a challenge made at second 1000 carries
 * 1600 and is taken until the clock reaches 1600000.
 */
const VALID_S = 600;
const MOST_USERS = 200;
/**
 * One lower-case letter and 2 to 29 more characters, so 3 to 30 in all. Capitals are refused, not
 * converted.
 */
const USERNAME = /^[a-z][a-z0-9._-]{2,29}$/;
const COMMON_PASSWORDS = ['password1234', '123456789012', 'qwertyuiop12'];

/** Whether the hash of challenge and number begins with that many zero bits. */
export const isSolution = (salt: string, solution: string, bits: number): boolean =>
  BigInt(`0x${sha256(salt + solution)}`) >> BigInt(256 - bits) === 0n;

export const addDemo: Routes = (app, practice) => {
  // A new key for each call of addDemo, so a challenge from before a restart no longer verifies.
  const key = randomBytes(32);
  const sign = (salt: string, difficulty: number, expires: number) =>
    createHmac('sha256', key).update(`${salt} ${difficulty} ${expires}`).digest('hex');

  app.get('/api/v1/auth/demo-signup/challenge', (c) => {
    if (hostOf(c) !== 'demo') throw new Refused(404, 'wrong_database');
    const salt = newSecret();
    const expires = Math.floor(practice.now() / 1000) + VALID_S;
    return c.json({ salt, difficulty: DIFFICULTY, expires, signature: sign(salt, DIFFICULTY, expires) });
  });

  app.post('/api/v1/auth/demo-signup', async (c) => {
    if (hostOf(c) !== 'demo') throw new Refused(404, 'wrong_database');
    const captcha = {
      salt: text(),
      difficulty: count,
      expires: count,
      signature: text(),
      solution: text(/^\d+$/, 'digits'),
    };
    const sent = await bodyOf(c, fields({ username: text(), password: text(), captcha: fields(captcha) }));
    const { salt, difficulty, expires, signature, solution } = sent.captcha;
    // The signature is compared first, so a client cannot lower the difficulty or extend the
    // expiry. With 10 bits the hash is shifted right by 246 and must leave zero, which about one
    // number in 1024 achieves.
    const isSolved =
      signature === sign(salt, difficulty, expires) &&
      expires * 1000 > practice.now() &&
      isSolution(salt, solution, difficulty);
    if (!isSolved) throw new Refused(400, 'captcha_failed');
    if (!USERNAME.test(sent.username)) throw new Refused(422, 'invalid_username');
    if (sent.password.length < 12) throw new Refused(422, 'invalid_password');
    if (COMMON_PASSWORDS.includes(sent.password)) throw new Refused(422, 'breached_password');

    // Looked up before the cap is tested, so that a repeated request still succeeds when the demo
    // is full.
    const known = findUser(practice, 'demo', sent.username);
    if (known) {
      // The answer to the first request may have been lost.
      if (isPassword(sent.password, known.password)) return c.json({ created: true });
      throw new Refused(409, 'username_taken');
    }
    const { users } = practice.state;
    const others = [...users.values()].filter((user) => user.host === 'demo');
    if (others.length >= MOST_USERS) throw new Refused(409, 'cap_reached');
    // Counts on from the highest id and fills no gaps: with a base of 40 and users 41 and 43 the
    // next is 44. The base also keeps Math.max finite while there are no others.
    const userId = String(Math.max(...others.map((user) => Number(user.user_id)), Number(PRACTICE.demo.userId)) + 1);
    const person = { userId, name: sent.username, username: sent.username };
    const grants = (['interviewer', 'death_reporter'] as const).map((role) => ({
      project_id: PRACTICE.projects.demo.projectId,
      role,
    }));
    users.set(userId, newUser(person, hashPassword(sent.password), grants));
    return c.json({ created: true }, 201);
  });
};
