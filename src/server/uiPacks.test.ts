import { dayText } from '../language/dateText';
import { setUiLocale, translate, uiLanguages, uiLocale } from '../language/i18n';
import { deleteFile, documentFolder } from '../platform/files';
import { answerRequestsWith } from '../platform/http.node';
import { resetNetwork } from './network';
import { readStoredPack } from './uiPackStore';
import { formUiTranslations, offerBundledUiLanguagesOnly, parseUiLanguageList, syncUiPacks } from './uiPacks';

const SERVER = 'https://practice.tamsel.example';
const STORED_TAMIL = 'https_practice_tamsel_example-ta';
const version = (digit: string) => digit.repeat(64);
const tamil = { locale: 'ta', native_name: 'தமிழ்', bcp47_tag: 'ta-IN', direction: 'ltr', version: version('a') };
const tamilPack = (digit: string, retry: string) => ({
  version: version(digit),
  strings: { retry },
  form: { required: `${retry} {label}`, gone: 'x' },
});

/** A server that holds these documents and answers 304 to whoever has their version. */
let served: Record<string, { version: string }>;
let asked: string[];

beforeEach(() => {
  served = {};
  asked = [];
  answerRequestsWith(async (request) => {
    const path = new URL(request.url).pathname;
    const tag = request.headers.get('If-None-Match');
    asked.push(`${path.replace('/api/v1/ui-strings', 'list')}${tag ? ` ${tag[1]}` : ''}`);
    const body = served[path];
    if (!body) return Response.json({ code: 'not_found' }, { status: 404 });
    return tag === `"${body.version}"` ? new Response(null, { status: 304 }) : Response.json(body);
  });
  setUiLocale('ta');
});

const offer = (languages: unknown[], listVersion: string, pack?: { version: string }) => {
  served['/api/v1/ui-strings'] = { version: version(listVersion), languages } as { version: string };
  if (pack) served['/api/v1/ui-strings/ta'] = pack;
};
const sync = async () => {
  asked = [];
  await syncUiPacks(SERVER, 'ta');
  return asked;
};

afterEach(async () => {
  offer([], 'f');
  await sync();
  offerBundledUiLanguagesOnly();
  setUiLocale('en');
  answerRequestsWith(null);
  resetNetwork();
  await deleteFile(`${documentFolder()}ui-packs/`);
});

test('a language is fetched once, kept on the phone, renewed by its version and dropped with the list', async () => {
  offer([tamil], '1', tamilPack('a', 'முதல்'));
  expect(await sync()).toEqual(['list', 'list/ta']);
  expect([uiLocale(), translate('ta', 'retry')]).toEqual(['ta', 'முதல்']);

  expect(await sync()).toEqual(['list 1']);

  offer([{ ...tamil, version: version('b') }], '2', tamilPack('b', 'புதிய'));
  expect(await sync()).toEqual(['list 1', 'list/ta a']);
  expect(translate('ta', 'retry')).toBe('புதிய');
  expect(await readStoredPack(STORED_TAMIL)).toMatchObject({ version: version('b') });

  offer([], '3');
  await sync();
  expect([uiLocale(), await readStoredPack(STORED_TAMIL)]).toEqual(['en', {}]);
});

test('without a server the stored texts are in force, and the failure is told', async () => {
  offer([tamil], '1', tamilPack('a', 'முதல்'));
  await sync();
  offerBundledUiLanguagesOnly();
  expect(uiLocale()).toBe('en');
  answerRequestsWith(null);
  await expect(syncUiPacks(SERVER, 'ta')).rejects.toThrow('Network request failed');
  expect([uiLocale(), translate('ta', 'retry')]).toEqual(['ta', 'முதல்']);
  answerRequestsWith(async () => Response.json({ version: version('9'), languages: [] }));
});

test('a pack without a proper version is neither applied nor kept', async () => {
  offer([tamil], '1', { ...tamilPack('a', 'முதல்'), version: 'latest' });
  await sync();
  expect([translate('ta', 'retry'), await readStoredPack(STORED_TAMIL)]).toEqual(['Try again', undefined]);
});

test('dates can be written in every language that is offered', async () => {
  offer([{ ...tamil, bcp47_tag: 'ta-IND' }], '1', tamilPack('a', 'முதல்'));
  await sync();
  expect(uiLocale()).toBe('ta');
  expect(dayText(new Date('2026-03-05'), 'UTC')).toContain('2026');
});

test('the questionnaire takes the valid form texts of a pack, as the same object until a pack changes', async () => {
  const base = { hi: { required: 'ज़रूरी {label}' } };
  const reference = { required: 'Required {label}', other: 'Other' };
  const plain = formUiTranslations(base, reference);
  expect(plain).toEqual(base);
  expect(formUiTranslations(base, reference)).toBe(plain);
  offer([tamil], '1', tamilPack('a', 'முதல்'));
  await sync();
  expect(formUiTranslations(base, reference)).toEqual({ ...base, ta: { required: 'முதல் {label}' } });
});

test('entries of a language list that break a rule are left out, the others stay', () => {
  const broken = [
    { locale: 'en' },
    { locale: 'TA' },
    { locale: 'tami' },
    { native_name: 'x'.repeat(65) },
    { native_name: '<b' },
    { native_name: ' ' },
    { bcp47_tag: 'ta_IN' },
    { direction: 'up' },
    { version: 'A'.repeat(64) },
  ].map((fault) => ({ ...tamil, ...fault }));
  const list = [...broken, null, 'ta', { ...tamil, direction: 'rtl', reviewed: 2 }, { ...tamil, reviewed: 1 }];
  expect(parseUiLanguageList({ languages: list })).toEqual([
    expect.objectContaining({ code: 'ta', direction: 'rtl', reviewed: 0 }),
    {
      code: 'ta',
      label: 'தமிழ்',
      language: 'ta-IN',
      direction: 'ltr',
      reviewed: 1,
      bundled: false,
      version: version('a'),
    },
  ]);
  expect([undefined, [], { languages: {} }].map(parseUiLanguageList)).toEqual([[], [], []]);
  expect(uiLanguages()).toHaveLength(2);
});
