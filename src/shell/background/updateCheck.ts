/**
 * Looks for a newer release of the app, because it is installed from packages and not only from an app store: the project
 * server is asked first, the public list of releases after it. Also asks whether the server speaks this app's protocol.
 */
import { getUiPreference, setUiPreference } from '../../kit/theme/displayPreferences';
import { isRecord, recordsOf, textOrEmpty } from '../../lib/guards';
import { APP_VERSION } from '../../platform/appVersion';
import { nativeModule } from '../../platform/build';
import { httpFetch } from '../../platform/http';
import { assertOnline } from '../../server/network';
import { isOrvoVariant } from '../../server/variant';

export interface Release {
  version: string;
  url: string;
}
export type UpdateResult = ({ status: 'available' } & Release) | { status: 'current' } | { status: 'unknown' };
export type CompatibilityResult =
  { status: 'compatible' | 'mismatch'; buildRevision: string | null } | { status: 'unknown' };
type ProcessorFamily = 'arm64' | 'armeabi-v7a';

export const CHECK_INTERVAL_MS = 86_400_000;
const LAST_CHECK = 'update_check_at';
const TIMEOUT_MS = 8000;
/** The releases of the repository that publishes the app's packages, ten to a page; without it only the server is asked. */
export const GITHUB_RELEASES_URL = process.env.EXPO_PUBLIC_RELEASES_URL ?? '';
const API_COMPATIBILITY = 1;

const VERSION = /^(\d+)\.(\d+)\.(\d+)(?:-orvo(?:\.(\d+))?)?$/;
const RELEASE_TAG = { orvo: /^collect-orvo-v(\d+\.\d+\.\d+-orvo\.\d+)$/, normal: /^android-v(\d+\.\d+\.\d+)$/ };

/** A number that grows from release to release; builds of one release share it. */
export function versionCode(version: string): number | null {
  const [all, major, minor, patch] = VERSION.exec(version) ?? [];
  return all === undefined ? null : Number(major) * 10_000 + Number(minor) * 100 + Number(patch);
}

const buildNumber = (version: string) => Number(VERSION.exec(version)?.[4] ?? 0);

async function getJson(url: string): Promise<unknown> {
  assertOnline();
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), TIMEOUT_MS);
  try {
    const reply = await httpFetch(url, { headers: { Accept: 'application/json' }, signal: abort.signal });
    if (!reply.ok) throw new Error(String(reply.status));
    return await reply.json();
  } finally {
    clearTimeout(timer);
  }
}

const onServer = (server: string, path: string) => `${server.replace(/\/+$/, '')}${path}`;

function processorFamily(): ProcessorFamily {
  try {
    const device = nativeModule<{ supports64Bit?: () => unknown }>('TamselDeviceInfo');
    return device?.supports64Bit?.() === false ? 'armeabi-v7a' : 'arm64';
  } catch {
    return 'arm64';
  }
}

async function fromServer(server: string): Promise<Release> {
  const orvo = isOrvoVariant();
  const reply = await getJson(onServer(server, `/api/v1/app/android/latest${orvo ? '?variant=orvo' : ''}`));
  const { version, url, version_code, variant } = isRecord(reply) ? reply : {};
  if (typeof version !== 'string' || typeof url !== 'string' || typeof version_code !== 'number') {
    throw new Error('bad_reply');
  }
  if (orvo ? variant !== 'orvo' : variant !== undefined && variant !== 'normal') throw new Error('wrong_variant');
  return { version, url };
}

/** The newest release in the public list that has a package for this phone and build. */
export function newestRelease(list: unknown, family: ProcessorFamily, orvo: boolean): Release | undefined {
  const fits = new RegExp(orvo ? `orvo.*${family}.*\\.apk$` : `^(?!.*orvo).*${family}.*\\.apk$`, 'i');
  let best: (Release & { rank: number }) | undefined;
  for (const release of recordsOf(list)) {
    const version = RELEASE_TAG[orvo ? 'orvo' : 'normal'].exec(textOrEmpty(release.tag_name))?.[1];
    if (!version || release.draft === true || (!orvo && release.prerelease === true)) continue;
    const rank = (versionCode(version) ?? 0) * 100 + buildNumber(version);
    const asset = recordsOf(release.assets).find(({ name }) => fits.test(textOrEmpty(name)));
    const url = textOrEmpty(asset?.browser_download_url);
    if (url && (!best || rank > best.rank)) best = { version, url, rank };
  }
  return best && { version: best.version, url: best.url };
}

async function fromReleaseList(family: ProcessorFamily): Promise<Release | undefined> {
  if (!GITHUB_RELEASES_URL) return undefined;
  return newestRelease(await getJson(GITHUB_RELEASES_URL), family, isOrvoVariant());
}

function isDownloadAddress(address: string): boolean {
  try {
    const { protocol, hostname } = new URL(address);
    return protocol === 'https:' && hostname !== '';
  } catch {
    return false;
  }
}

/** Whatever goes wrong, the answer is "unknown". */
export async function checkForUpdate(server?: string): Promise<UpdateResult> {
  const family = processorFamily();
  // Servers offer the packages of 64-bit phones only.
  const offered = server && family === 'arm64' ? await fromServer(server).catch(() => undefined) : undefined;
  const release = offered ?? (await fromReleaseList(family).catch(() => undefined));
  if (!release || !isDownloadAddress(release.url)) return { status: 'unknown' };
  const [newest, running] = [versionCode(release.version), versionCode(APP_VERSION)];
  if (newest === null || running === null) return { status: 'unknown' };
  return newest > running ? { status: 'available', ...release } : { status: 'current' };
}

/** The automatic check; no value when the last one that got an answer is less than a day old. */
export async function checkForUpdateDaily(server: string, now = Date.now()): Promise<UpdateResult | undefined> {
  const last = Number(await getUiPreference(LAST_CHECK)) || 0;
  // A time in the future comes from before the clock was set back.
  if (now >= last && now - last < CHECK_INTERVAL_MS) return undefined;
  const result = await checkForUpdate(server);
  if (result.status !== 'unknown') await setUiPreference(LAST_CHECK, String(now));
  return result;
}

export async function checkServerCompatibility(server: string): Promise<CompatibilityResult> {
  try {
    const reply = await getJson(onServer(server, '/api/v1/app/version'));
    const { api_compatibility: version, build_revision: buildRevision } = isRecord(reply) ? reply : {};
    const known = buildRevision === null || (typeof buildRevision === 'string' && /^[0-9a-f]{40}$/.test(buildRevision));
    if (!known || !Number.isSafeInteger(version) || Number(version) < 1) return { status: 'unknown' };
    return { status: version === API_COMPATIBILITY ? 'compatible' : 'mismatch', buildRevision };
  } catch {
    return { status: 'unknown' };
  }
}
