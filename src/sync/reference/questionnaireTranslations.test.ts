import { PRACTICE } from '../../../practice-server/accounts';
import { getMeta, setMeta } from '../../store/db/meta';
import { signInTestInterviewer } from '../../testing/testInterviewer';
import { translationsForDraft as forDraft, preloadLastFormLocale } from './questionnaireTranslations';
import { refreshReferenceData } from './referenceData';

const { projectId } = PRACTICE.projects.flat;
const CODE = 'WHO_2022_VA';

let phone: Awaited<ReturnType<typeof signInTestInterviewer>>;
beforeEach(async () => {
  phone = await signInTestInterviewer();
});
afterEach(() => phone.end());

const translation = (locale: string, draftVersion?: number, currentVersion: number | undefined = 1) =>
  forDraft(phone.userId, phone.db, projectId, CODE, locale, draftVersion, currentVersion);
const store = (version: number | '?', pack: object, locale = 'hi') =>
  setMeta(phone.db, `translations:${CODE}:${locale}:${version}`, pack, projectId);

test('a translation is fetched once; one that the server has not is not asked for again', async () => {
  expect(await translation('en')).toBeNull();
  expect(phone.takeSent()).toEqual([]);
  const hindi = await translation('hi');
  expect(hindi).toHaveProperty('questions');
  expect(await translation('hi')).toBe(hindi);
  expect(phone.takeSent()).toHaveLength(1);
  expect(await getMeta(phone.db, 'last-form-locale')).toBe('hi');

  expect([await translation('ta'), await translation('ta')]).toEqual([null, null]);
  expect(phone.takeSent()).toHaveLength(1);
  expect(await translation('hi')).toEqual(hindi);
  expect(phone.takeSent()).toEqual([]);
  await translation('ta');
  expect(phone.takeSent()).toHaveLength(1);
});

test('a lost connection does not make a translation a missing one', async () => {
  for (const fault of [{ drop: 'before' }, { status: 404, proxyPage: true }, { status: 503 }] as const) {
    phone.server.misbehave({ path: '/api/v1/instruments/*', ...fault });
    expect(await translation('hi')).toBeNull();
  }
  expect(await translation('hi')).toHaveProperty('questions');
  phone.server.misbehave({ path: '/api/v1/instruments/*', status: 429 });
  await expect(translation('ta')).rejects.toMatchObject({ status: 429 });
});

test('an interview keeps the version it was begun with, while the phone has it', async () => {
  await store(3, { version: 3 });
  await store(4, { version: 4 });
  expect(await translation('hi', 3, 4)).toEqual({ version: 3 });
  expect(await translation('hi', 2, 4)).toEqual({ version: 4 });
  await store('?', { version: '?' });
  expect(await forDraft(phone.userId, phone.db, projectId, CODE, 'hi', undefined, undefined)).toEqual({ version: '?' });
});

test('without a connection an earlier version stands in for one that has not arrived', async () => {
  for (const version of [9, 10]) await store(version, { version });
  phone.server.misbehave({ path: '/api/v1/instruments/*', drop: 'before' });
  expect(await translation('hi', 11, 11)).toEqual({ version: 10 });
  expect(await translation('hi', 11, 11)).toHaveProperty('questions');
});

test('the language of the last form is read ahead', async () => {
  const pack = await refreshReferenceData(phone.userId, phone.db);
  await setMeta(phone.db, 'last-form-locale', 'hi');
  await preloadLastFormLocale(phone.db, pack);
  await phone.db.runAsync("DELETE FROM meta WHERE key LIKE '%translations:%'");
  phone.takeSent();
  expect(await translation('hi')).toHaveProperty('questions');
  expect(phone.takeSent()).toEqual([]);
});

test('a translation that takes too long to arrive does not keep the projects away', async () => {
  const pack = await phone.stall('/translations/', () => refreshReferenceData(phone.userId, phone.db));
  expect(pack.projects).toHaveLength(1);
});

test('a translation that the server fails to give does not keep the projects away', async () => {
  phone.server.misbehave({ path: '/api/v1/instruments/*', status: 504, proxyPage: true });
  expect((await refreshReferenceData(phone.userId, phone.db)).projects).toHaveLength(1);
});
