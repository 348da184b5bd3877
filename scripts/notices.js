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

/** Compiled into the app by expo-sqlite, which carries its notice only as a comment in the source. */
function sqlcipher() {
  const source = readFileSync(join(ROOT, 'node_modules/expo-sqlite/vendor/sqlcipher/sqlite3.c'), 'latin1');
  const [, comment] = /\n\/\*\n(\*\* SQLCipher\n[\s\S]*?)\*\*\n\*\//.exec(source);
  const [, version] = /#define CIPHER_VERSION_NUMBER (\S+)/.exec(source);
  return { version, notice: comment.replace(/^\*\* ?/gm, '') };
}

function buildInventory(lock) {
  const texts = {};
  const packages = new Map();
  const keep = (content) => {
    texts[sha256(content)] = content.toString().replace(/\r?\n$/, '');
    return sha256(content);
  };
  for (const [path, entry] of Object.entries(JSON.parse(lock).packages)) {
    if (!path.includes('node_modules/') || entry.dev || entry.link || !runsOnAndroid(entry)) continue;
    const name = entry.name ?? path.split('node_modules/').at(-1);
    const ids = noticesIn(join(ROOT, path)).map(keep);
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
  const { version, notice } = sqlcipher();
  const native = [
    {
      ecosystem: 'native',
      license: 'BSD-3-Clause',
      name: 'SQLCipher',
      notice_ids: [keep(notice)],
      notice_status: 'found',
      source: `https://github.com/sqlcipher/sqlcipher/tree/v${version}`,
      version,
    },
  ];
  const notices = [...packages.values(), ...native];
  return {
    format_version: 1,
    generation: {
      generator: 'scripts/notices.js',
      // The native packages are named in this script.
      native_lock_sha256: sha256(readFileSync(__filename)),
      native_packages: native.length,
      native_target: 'aarch64-linux-android',
      packages_without_local_notice_text: notices.filter(({ notice_ids }) => notice_ids.length === 0).length,
      script_lock_sha256: sha256(lock),
      script_packages: packages.size,
      toolchain_entries: 0,
      unique_notice_texts: Object.keys(texts).length,
    },
    notice_texts: sortedByKey(texts),
    package_notices: notices,
  };
}

/** Does nothing while the inventory is that of the lock file and of this script. */
exports.updateNoticeInventory = () => {
  const lock = readFileSync(join(ROOT, 'package-lock.json'), 'utf8');
  const made = existsSync(INVENTORY) ? readFileSync(INVENTORY, 'utf8') : '';
  if ([lock, readFileSync(__filename)].every((source) => made.includes(sha256(source)))) return;
  // Builds may run side by side: none must read half a file.
  writeFileSync(`${INVENTORY}.${process.pid}`, JSON.stringify(buildInventory(lock)));
  renameSync(`${INVENTORY}.${process.pid}`, INVENTORY);
};
