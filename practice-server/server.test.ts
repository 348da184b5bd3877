/*
 * Checks the practice server from outside: answers spoiled by misbehaviour rules, a real port, and
 * a restart from a state file. Each test makes servers of its own, so rules and tables cannot leak
 * between tests. `enrol` is the probe: a POST that adds a device, so the device count tells
 * whether a request reached the routes.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PRACTICE } from './accounts';
import { createPracticeServer } from './server';
import { PHONE, send } from './testPhone';

const enrol = (server: ReturnType<typeof createPracticeServer>) =>
  send(server, 'POST', '/api/v1/auth/enroll', { code: PRACTICE.enrolmentCode, ...PHONE });

test('the server misbehaves as often as it is told to, for the paths named', async () => {
  const server = createPracticeServer();
  const path = '/api/v1/auth/*';
  const devices = () => server.state.devices.size;
  const before = devices();

  server.misbehave({ method: 'GET', path, status: 500 });
  // Enrolling is a POST, so the GET rule above stays unused. Two enrolments use up `times: 2`, one
  // read for its code and one for its status.
  server.misbehave({ path, times: 2, status: 429, code: 'busy' });
  expect([(await enrol(server)).body.code, (await enrol(server)).status]).toEqual(['busy', 429]);
  server.misbehave({ path, drop: 'before' });
  await expect(enrol(server)).rejects.toThrow(TypeError);
  expect(devices()).toBe(before);
  // To the caller both drops look the same, but here the device is stored first, so the count goes
  // up by one.
  server.misbehave({ path, drop: 'after' });
  await expect(enrol(server)).rejects.toThrow(TypeError);
  expect(devices()).toBe(before + 1);
  server.misbehave({ path, proxyPage: true });
  expect((await enrol(server)).headers.get('content-type')).toContain('text/html');
  server.misbehave({ path, clockOffsetSeconds: -7200 });
  const late = Date.parse((await enrol(server)).headers.get('date') ?? '');
  // 7200 s are 7,200,000 ms; one second is left as slack, since the header knows whole seconds.
  expect(Date.now() - late).toBeGreaterThan(7_199_000);
  expect((await enrol(server)).status).toBe(200);
});

test('over a port a dropped connection is one, and everything else works as in the same process', async () => {
  const server = createPracticeServer();
  const { origin, close } = await server.listen();
  const version = () => fetch(`${origin}/api/v1/nowhere`);
  expect((await version()).status).toBe(404);
  server.misbehave({ path: '/api/v1/nowhere', drop: 'after' });
  await expect(version()).rejects.toThrow(TypeError);
  expect((await version()).headers.get('cross-origin-embedder-policy')).toBe('require-corp');
  await close();
});

test('with a file the server goes on where it stopped', async () => {
  const stateFile = join(mkdtempSync(join(tmpdir(), 'practice-')), 'state.json');
  const { body } = await enrol(createPracticeServer({ stateFile, deaths: 3 }));
  // No `deaths` here: had the file been ignored, the default number would be seeded instead of 3.
  const { state } = createPracticeServer({ stateFile });
  const seeded = createPracticeServer({ deaths: 3 }).state.deaths.size;
  expect([state.devices.has(body.device_id), state.deaths.size]).toEqual([true, seeded]);
});
