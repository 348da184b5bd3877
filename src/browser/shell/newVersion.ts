/**
 * An update of the server takes the scripts of the version before it away. A tab that is still open then can't fetch its
 * further pages: only a reload brings the new version.
 */
import { quietly } from '../../lib/quietly';
import { httpFetch } from '../../platform/http';
import { browserSessionStore } from '../../platform/pageStorage';

const RELOADED_KEY = 'tamsel:reloaded-for';

const storedScripts = () => quietly(() => browserSessionStore()?.getItem(RELOADED_KEY)) ?? '';
/** Scripts that this tab has been reloaded for. One that is still missing would reload it for ever. */
const reloadedFor = storedScripts();

/** False where the browser stores nothing. */
function noteReload(script: string): boolean {
  quietly(() => browserSessionStore()?.setItem(RELOADED_KEY, `${reloadedFor} ${script}`));
  return storedScripts().includes(script);
}

const lookFor = (address: string): Promise<Response | undefined> =>
  httpFetch(address, { method: 'HEAD', cache: 'no-store' }).catch(() => undefined);

/** False without a connection, and while the server is out of order. */
async function isGone(script: string): Promise<boolean> {
  const reply = await lookFor(script);
  // Some servers send the start page in its place.
  const isPage = reply?.ok === true && /html/.test(reply.headers.get('Content-Type') ?? '');
  if (reply?.status !== 404 && reply?.status !== 410) return isPage;
  // While the server restarts, some proxies say so of everything.
  return (await lookFor(window.location.href))?.ok === true;
}

/** Call it with the failure of an `import()`. */
export async function reloadForNewVersion(failure: unknown): Promise<void> {
  // The bundler's loader names the script in every message.
  const script = /[^\s(]+\.js\b/.exec(String(failure))?.[0];
  if (!script || reloadedFor.includes(script) || !(await isGone(script)) || !noteReload(script)) return;
  window.location.reload();
}
