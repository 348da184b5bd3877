/** What the help sheet says: about the screen behind it, and the questions that users ask most. */
import { t } from '../../language/i18n';

export type HelpScreen = 'home' | 'worklist' | 'form' | 'revision' | 'settings' | 'register' | 'coding' | 'case';
export type HelpTarget = 'account' | 'sent' | 'drafts' | 'sync' | 'settings';

/**
 * Keys are whole pathnames, not prefixes, so a new route needs its own entry to get help of its
 * own. Several routes may share a screen: '/reviewing' and '/coding' both give 'coding'.
 */
const SCREEN_OF_ROUTE: ReadonlyMap<string, HelpScreen> = new Map([
  ['/worklist', 'worklist'],
  // The same lists, for work without a server.
  ['/standalone', 'worklist'],
  ['/case', 'worklist'],
  ['/form', 'form'],
  ['/revision', 'revision'],
  ['/settings', 'settings'],
  ['/register', 'register'],
  ['/coding', 'coding'],
  ['/reviewing', 'coding'],
  ['/training/coding', 'coding'],
  ['/workspace', 'case'],
  ['/training/coding/case', 'case'],
  ['/offline-coding', 'case'],
]);

/**
 * Any pathname that is not in the map, '/' among them, gets the help for 'home'.
 */
export const helpScreenFor = (pathname: string): HelpScreen => SCREEN_OF_ROUTE.get(pathname) ?? 'home';

/** The pages of the server's own guide. */
export const HELP_SLUGS: Readonly<Record<HelpScreen, string>> = {
  home: '/help/getting-started',
  worklist: '/help/data-collection',
  form: '/help/data-collection',
  revision: '/help/data-collection',
  settings: '/help/getting-started',
  register: '/help/data-collection',
  coding: '/help/coding-workflow',
  case: '/help/coding-workflow',
};

/**
 * Each slug starts with a slash, so those at the end of the server address are cut first. An
 * address ending in "//" still gives a single slash before "help".
 */
export const helpGuideUrl = (server: string, slug: string): string => server.replace(/\/+$/, '') + slug;

/** Advice that only makes sense with a server. */
const STANDALONE_HIDDEN_HELP_KEYS: readonly string[] = [
  'help_worklist_do2',
  'help_worklist_do3',
  'help_settings_do3',
  'help_register_do3',
];

interface HelpSituation {
  offline: boolean;
  unsent?: number | undefined;
  standalone: boolean;
}

/**
 * Puts together text in the current language, so it has to be called again after the language
 * changes. An unsent count that is not known counts as 0 and adds no line. Being offline is
 * mentioned only to accounts with a server, but unsent work to both, in different words.
 */
export function helpContent(screen: HelpScreen, { offline, unsent = 0, standalone }: HelpSituation) {
  const state: string[] = [];
  if (offline && !standalone) state.push(t('helpOffline'));
  if (unsent > 0) state.push(t(standalone ? 'helpUnsentStandalone' : 'helpUnsent', { count: unsent }));
  // Assumes three steps for each screen under keys such as help_form_do1. The filter runs on keys
  // before translation: a standalone worklist keeps only step 1, standalone settings keep steps 1
  // and 2, and a standalone form keeps all three.
  const todo = [1, 2, 3]
    .map((step) => `help_${screen}_do${step}`)
    .filter((key) => !standalone || !STANDALONE_HIDDEN_HELP_KEYS.includes(key))
    .map((key) => t(key));
  return { what: t(`help_${screen}_what`), todo, state, slug: HELP_SLUGS[screen] };
}

interface Question {
  id: string;
  /** Where the answer can be acted on. */
  target?: HelpTarget;
  /** Only accounts with a server have this. */
  serverOnly?: boolean;
}

/**
 * The order here is the order on screen. Each id needs two texts, faq_<id>_q and faq_<id>_a.
 * Standalone accounts see 9 of these 11, without the two marked serverOnly.
 */
export const FAQ: readonly Question[] = [
  { id: 'language', target: 'account' },
  { id: 'qlanguage' },
  { id: 'sent', target: 'sent' },
  { id: 'resume', target: 'drafts' },
  { id: 'errors', target: 'sync', serverOnly: true },
  { id: 'exporterrors', target: 'settings' },
  { id: 'otherperson' },
  { id: 'unsent', target: 'sync', serverOnly: true },
  { id: 'revise', target: 'sent' },
  { id: 'media' },
  { id: 'clock' },
];

/**
 * The Record type makes a new HelpTarget fail to compile until it has a label here.
 */
export const FAQ_GO_LABEL_KEYS: Readonly<Record<HelpTarget, string>> = {
  account: 'faqGoAccount',
  sent: 'faqGoSent',
  drafts: 'faqGoDrafts',
  sync: 'faqGoSync',
  settings: 'faqGoSettings',
};

export interface FaqEntry {
  id: string;
  question: string;
  answer: string;
  target?: HelpTarget | undefined;
  goLabel?: string | undefined;
}

/** The questions that contain every word of the query, in question or answer. */
export function faqEntries(query = '', standalone = false): FaqEntry[] {
  // Splitting "  Send  NOW " gives "send" and "now"; the filter removes the empty strings at the
  // ends. An empty query leaves no words, and every() on no words is true, so all entries stay.
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  return FAQ.filter(({ serverOnly }) => !(standalone && serverOnly))
    .map(({ id, target }) => ({
      id,
      question: t(`faq_${id}_q`),
      answer: t(`faq_${id}_a`),
      target,
      goLabel: target && t(FAQ_GO_LABEL_KEYS[target]),
    }))
    .filter(({ question, answer }) => {
      // Searches the translated text, so the query has to be in the app's language. Parts of words
      // match too, and the words may be spread over question and answer in any order.
      const text = `${question} ${answer}`.toLowerCase();
      return words.every((word) => text.includes(word));
    });
}
