// Looks into the built bundles for code that must not be there. Each part is known by texts that survive minifying and
// bytecode, and has to be found wherever it belongs: a text that was reworded fails the check instead of passing it.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const { ANDROID_DIR = 'dist-phone', APP_DIR = 'dist-web', PHONE_DIR = 'dist-preview' } = process.env;
const BUILDS = { phone: ANDROID_DIR, browser: APP_DIR, preview: PHONE_DIR };

const { scripts: COMMANDS } = JSON.parse(readFileSync('package.json', 'utf8'));

const PARTS = [
  { name: 'package.json', texts: [COMMANDS.check], belongsIn: [] },
  {
    // A made-up rule must never name a real person's cause of death.
    name: 'the practice engines',
    texts: ['The engine process has stopped', 'Selected by practice rules', 'risesWithHiv'],
    belongsIn: ['preview'],
  },
  {
    name: 'the code around the engines',
    texts: ['ERR_ICD11_PROCESS', 'ERR_SMARTVA_PROCESS', 'PII boundary violation', 'SmartVA result must be an object'],
    belongsIn: ['phone', 'preview'],
  },
  {
    name: 'offline coding and its packs',
    texts: ['offline_timeline_save_failed', 'va_display_pack_invalid', 'physical_abnormalality'],
    belongsIn: ['phone', 'preview'],
  },
];

const scriptsIn = (folder) =>
  (existsSync(folder) ? readdirSync(folder, { recursive: true }) : [])
    .filter((file) => /\.(js|hbc)$/.test(file))
    .map((file) => readFileSync(join(folder, file)));

const problems = Object.entries(BUILDS).flatMap(([build, folder]) => {
  const scripts = scriptsIn(folder);
  if (scripts.length === 0) return `${folder} has no script: npm run bundle ${build}`;
  return PARTS.flatMap(({ name, texts, belongsIn }) => {
    const belongs = belongsIn.includes(build);
    return texts
      .filter((text) => scripts.some((script) => script.includes(text)) !== belongs)
      .map((text) => `The ${build} bundle ${belongs ? 'lacks' : 'holds'} "${text}" of ${name}`);
  });
});

for (const problem of problems) console.error(problem);
process.exitCode = problems.length > 0 ? 1 : 0;
