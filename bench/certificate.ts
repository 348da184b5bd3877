/**
 * A keystroke in a full certificate, and the first VA cause lookup with a deployment's pack. Set PACKS_DIR to the
 * folder of `npm run packs -- FILE.xlsx FOLDER` to measure that pack instead of one that is filled up to its size.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { type Browser, chromium } from '@playwright/test';
import playwrightConfig from '../playwright.config';
import { canonicalContent } from '../src/coding/packs/vaDefinitions';
import builtIn from '../src/coding/packs/vaDefinitions.generated.json';
import { testWorkspace } from '../src/testing/testWorkspace';
import { type Figure, middle } from './figure';
import type { CertificatePage } from './pages/certificate';
import { pageScript } from './pages/pageScript';

declare const page: CertificatePage;

const STEM_CODES = 17_231;
const KEYSTROKES = 60;
const LOOKUPS = 7;
const FIELDS = {
  'an interval': 'Part I line 3 interval',
  'a text': 'If death was perinatal',
  'the age, on which every line depends': 'Estimated age',
};

function fullPack(): string {
  if (process.env.PACKS_DIR) return readFileSync(`${process.env.PACKS_DIR}/vaDefinitions.generated.json`, 'utf8');
  const codes: Record<string, string> = { ...builtIn.codes };
  for (let number = builtIn.count; number < STEM_CODES; number++) {
    const digits = number.toString(36).toUpperCase().padStart(3, '0');
    codes[`ZZ9${digits[0]}.${digits.slice(1)}`] = 'vas_02_99';
  }
  const pack = { ...builtIn, count: Object.keys(codes).length, codes };
  return JSON.stringify({ ...pack, content_sha256: createHash('sha256').update(canonicalContent(pack)).digest('hex') });
}

const line = () => ({
  Conditions: Array.from({ length: 8 }, (_, at) => ({
    Text: 'Intestinal infections due to Escherichia coli',
    Code: `1A0${at}`,
    LinearizationURI: `http://id.who.int/icd/release/11/2026-01/mms/34416278${at}`,
    Interval: 'P1D',
  })),
});

/** A newborn girl's death from an accident, after surgery: every section is open. */
const initial_certificate = {
  AdministrativeData: { Sex: 2, EstimatedAge: 'P2D' },
  Part1: Array.from({ length: 5 }, line),
  Part2: line(),
  MannerOfDeath: { MannerOfDeath: 1 },
  Surgery: { WasPerformed: 1 },
  Autopsy: { WasRequested: 1 },
};

/** At localhost, where a page may use the browser's digest. */
async function openTab(browser: Browser, script: string) {
  const tab = await browser.newPage({ viewport: { width: 411, height: 891 } });
  await tab.route('**', (route) => route.fulfill({ contentType: 'text/html', body: '<body>' }));
  await tab.goto('http://localhost/');
  await tab.addScriptTag({ content: script });
  return tab;
}

export async function run(): Promise<Figure[]> {
  const script = await pageScript('certificate');
  const browser = await chromium.launch(playwrightConfig.use?.launchOptions ?? {});
  try {
    const figures: Figure[] = [];
    const tab = await openTab(browser, script);
    const workspace = JSON.stringify(testWorkspace({ doris: { initial_certificate, prefill_provenance: null } }));
    await tab.evaluate((text) => page.open(JSON.parse(text)), workspace);
    for (const [name, label] of Object.entries(FIELDS)) {
      const taken: number[] = [];
      for (let key = 0; key < KEYSTROKES; key++)
        taken.push(
          await tab.evaluate(({ label, text }) => page.type(label, text), { label, text: `${3 + (key % 4)}` }),
        );
      const size = '5 lines and Part II, of 8 conditions each';
      figures.push({ name: `Certificate: a keystroke in ${name}`, size, ...middle(taken), unit: 'ms', limit: 8 });
    }

    const pack = fullPack();
    const taken: number[] = [];
    // Each in a new page: the first lookup runs on code that is still cold.
    while (taken.length < LOOKUPS) {
      const cold = await openTab(browser, script);
      taken.push(await cold.evaluate((text) => page.lookUp(text), pack));
      await cold.close();
    }
    const size = `${JSON.parse(pack).count} codes`;
    return [...figures, { name: 'VA cause: the first lookup', size, ...middle(taken), unit: 'ms', limit: 50 }];
  } finally {
    await browser.close();
  }
}
