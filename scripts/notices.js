// Lists the packages that the app is built from, with their licence texts, for the licences screen. Metro's
// configuration calls this before every build; the result is not committed.
const { createHash } = require('node:crypto');
const { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } = require('node:fs');
const { join } = require('node:path');

const ROOT = join(__dirname, '..');
const INVENTORY = join(ROOT, 'src/settings/licences/noticeInventory.generated.json');
const NOTICE_FILE = /^(licen[cs]e|copying|notice|copyright|unlicense)([-._][\w.-]+)?$/i;

const sha256 = (content) => createHash('sha256').update(content).digest('hex');
const sortedByKey = (record) => Object.fromEntries(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1)));

const runsOnAndroid = ({ os }) =>
  !os || os.includes('android') || ([os].flat().every((name) => name.startsWith('!')) && !os.includes('!android'));

function noticesIn(folder) {
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && NOTICE_FILE.test(entry.name) && !/\.([cm]?js|ts|json)$/.test(entry.name))
    .map(({ name }) => readFileSync(join(folder, name)));
}

function buildInventory(lock) {
  const texts = {};
  const packages = new Map();
  for (const [path, entry] of Object.entries(JSON.parse(lock).packages)) {
    if (!path.includes('node_modules/') || entry.dev || entry.link || !runsOnAndroid(entry)) continue;
    const name = entry.name ?? path.split('node_modules/').at(-1);
    const ids = noticesIn(join(ROOT, path)).map((content) => {
      texts[sha256(content)] = content.toString().replace(/\r?\n$/, '');
      return sha256(content);
    });
    const missing = existsSync(join(ROOT, path)) ? 'the package holds no notice file' : 'not installed for this build';
    packages.set(`${name}@${entry.version}`, {
      ecosystem: 'npm',
      license: entry.license ?? 'no licence',
      name,
      notice_ids: [...new Set(ids)],
      notice_status: ids.length > 0 ? 'found' : missing,
      source: `https://www.npmjs.com/package/${name}/v/${entry.version}`,
      version: entry.version,
    });
  }
  const notices = [...packages.values()];
  return {
    format_version: 1,
    generation: {
      generator: 'scripts/notices.js',
      // The app has no native packages of its own.
      native_lock_sha256: sha256(''),
      native_packages: 0,
      native_target: 'aarch64-linux-android',
      packages_without_local_notice_text: notices.filter(({ notice_ids }) => notice_ids.length === 0).length,
      script_lock_sha256: sha256(lock),
      script_packages: notices.length,
      toolchain_entries: 0,
      unique_notice_texts: Object.keys(texts).length,
    },
    notice_texts: sortedByKey(texts),
    package_notices: notices,
  };
}

/** Does nothing while the inventory is that of the lock file. */
exports.updateNoticeInventory = () => {
  const lock = readFileSync(join(ROOT, 'package-lock.json'), 'utf8');
  if (existsSync(INVENTORY) && readFileSync(INVENTORY, 'utf8').includes(sha256(lock))) return;
  // Builds may run side by side: none must read half a file.
  writeFileSync(`${INVENTORY}.${process.pid}`, JSON.stringify(buildInventory(lock)));
  renameSync(`${INVENTORY}.${process.pid}`, INVENTORY);
};
