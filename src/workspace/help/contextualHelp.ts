// The server's texts for a screen's guide, and the way to the full guide. No failure here reaches the user.
import { isRecord, isText, listOrEmpty } from '../../lib/guards';
import { quietly } from '../../lib/quietly';
import { httpFetch } from '../../platform/http';
import { browserLocalStore } from '../../platform/pageStorage';
import { getLocalStationLaunchToken } from '../../server/api';
import { builtInHelp, type HelpEntry } from './helpTexts';

const EXPANDED_KEY = 'tamsel.helpExpanded.';

const fetched = new Map<string, HelpEntry>();

export const cachedHelp = (screen: string): HelpEntry | undefined => fetched.get(screen);
export const clearContextualHelpCache = (): void => fetched.clear();

const textOr = (value: unknown, otherwise: string) => (isText(value) ? value : otherwise);

/** The built-in entry with every usable field of the reply laid over it. */
export function normalizeHelpPayload(fallback: HelpEntry, reply: unknown): HelpEntry | undefined {
  if (!isRecord(reply)) return Array.isArray(reply) ? fallback : undefined;
  const bullets = listOrEmpty(reply.bullets).filter(isText);
  const sections = listOrEmpty(reply.sections)
    .filter(isRecord)
    .flatMap(({ heading, items }) =>
      isText(heading) && Array.isArray(items) ? [{ heading, items: items.filter(isText) }] : [],
    );
  return {
    title: textOr(reply.title, '').trim() || fallback.title,
    summary: textOr(reply.summary, '').trim() || fallback.summary,
    stageBadge: textOr(reply.stage_badge ?? reply.stageBadge, fallback.stageBadge),
    helpSlug: textOr(reply.help_slug ?? reply.helpSlug, fallback.helpSlug),
    helpLabel: textOr(reply.help_label ?? reply.helpLabel, fallback.helpLabel),
    bullets: bullets.length > 0 ? bullets : fallback.bullets,
    sections: sections.length > 0 ? sections : fallback.sections,
  };
}

/** Asks once per screen and page load; after a failure the next call asks again. A station keeps the built-in help. */
export async function fetchContextualHelp(screen: string): Promise<HelpEntry | undefined> {
  if (fetched.has(screen) || getLocalStationLaunchToken()) return fetched.get(screen);
  try {
    // Past the request layer, whose reaction to a refusal would disturb the session.
    const reply = await httpFetch(`/api/v1/help/contextual/${encodeURIComponent(screen)}`, {
      headers: { Accept: 'application/json' },
      credentials: 'same-origin',
    });
    const entry = reply.ok ? normalizeHelpPayload(builtInHelp(screen), await reply.json()) : undefined;
    if (entry) fetched.set(screen, entry);
    return entry;
  } catch {
    return undefined;
  }
}

// Browsers read a backslash as a slash and drop tabs and line breaks, so either could turn a path into another host.
const GUIDE_ADDRESS = /^(?:\/(?!\/)|https?:\/\/)[^\\\t\n\r]*$/i;

/** The address may come from a reply: only a path of this server or a web address is opened. */
export function openHelpGuide(url: string): void {
  if (GUIDE_ADDRESS.test(url)) quietly(() => window.open(url, '_blank', 'noopener,noreferrer'));
}

export const readExpandedPreference = (screen: string): boolean =>
  quietly(() => browserLocalStore()?.getItem(EXPANDED_KEY + screen)) === 'true';

export const writeExpandedPreference = (screen: string, expanded: boolean): void =>
  quietly(() => browserLocalStore()?.setItem(EXPANDED_KEY + screen, String(expanded)));
