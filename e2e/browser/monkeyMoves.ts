// What the monkey sees in the browser, and what it hears of the page's errors and requests.
import type { Page, Request } from '@playwright/test';

/** One control that a mouse could press or a keyboard could fill. */
export interface Control {
  name: string;
  /** The same for every visit and every row: where it stands and how its name begins. */
  key: string;
  kind: 'field' | 'list' | 'choice' | 'action';
  type: string;
  isFilled: boolean;
  /** Of the menu, which stands beside every page. */
  isMenu: boolean;
}

export interface Sight {
  /** Otherwise it is a page of the server, or the browser's own. */
  isInApp: boolean;
  /** The path below "/app", with the chosen tab or the open dialog. */
  screen: string;
  controls: Control[];
  /** Nothing to read but the menu and the title. */
  isBlank: boolean;
  /** It says that it is at work. */
  isBusy: boolean;
  isEnglish: boolean;
  isQuestionnaire: boolean;
}

/** Looks at the uppermost layer; what the last step has changed is drawn by then. */
export const lookAround = (page: Page): Promise<Sight> =>
  page.evaluate(async () => {
    await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 30)));
    const dialog = [...document.querySelectorAll('[aria-modal="true"]')].at(-1);
    const layer = dialog ?? document.body;
    const roles = ['button', 'radio', 'checkbox', 'tab', 'switch', 'option', 'menuitem', 'link'];
    const controls = [
      ...layer.querySelectorAll(`button, a, input, textarea, select, ${roles.map((role) => `[role=${role}]`)}`),
    ].filter(
      (control) =>
        control.checkVisibility({ visibilityProperty: true }) &&
        !control.closest('[aria-hidden="true"], [inert], [aria-disabled="true"], :disabled, [readonly], [type=file]'),
    );
    window.seenControls = controls;

    const route = location.pathname.replace(/^\/app/, '') || '/';
    const beginning = (text?: string | null) => text?.replace(/\d+/g, '#').split(/\s+/, 2).join(' ') ?? '';
    const describe = (control: Element): Control => {
      const name = (control.getAttribute('aria-label') ?? control.textContent ?? '').slice(0, 80);
      const isChoice = control.matches('[role=radio], [role=checkbox], [role=option], [role=switch], [type=checkbox]');
      const isField = !isChoice && control.matches('input, textarea');
      const isMenu = control.closest('nav, [role=navigation]')?.querySelector('[id^=tamsel-navigation], img') != null;
      return {
        name,
        key: isMenu ? name : `${route} ${beginning(name)}`,
        kind: control.matches('select') ? 'list' : isField ? 'field' : isChoice ? 'choice' : 'action',
        type: control.getAttribute('type') ?? '',
        isFilled: isField ? (control as HTMLInputElement).value !== '' : control.matches('[aria-checked="true"]'),
        isMenu,
      };
    };

    const texts = document.createTreeWalker(layer, NodeFilter.SHOW_TEXT, (text) => {
      const { data, parentElement } = text as Text;
      const isFrame = parentElement?.closest('nav, h1, style, script, noscript');
      const isSeen =
        /[\p{L}\p{M}]{3}/u.test(data) && !isFrame && parentElement?.checkVisibility({ visibilityProperty: true });
      return isSeen ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP;
    });
    const part = dialog
      ? `dialog ${beginning(dialog.getAttribute('aria-label'))}`
      : beginning(document.querySelector('[role=tab][aria-selected="true"]')?.textContent);
    return {
      isInApp: /^\/app(\/|$)/.test(location.pathname),
      screen: `${route} ${part}`.trim(),
      controls: controls.map(describe),
      // A picture over the page has no words.
      isBlank: !dialog && texts.nextNode() === null,
      isBusy: layer.querySelector('[role=progressbar]:not([aria-valuenow]), [aria-busy="true"]') !== null,
      isEnglish: document.documentElement.lang === 'en',
      isQuestionnaire: layer.querySelector('[data-testid^="question-card-"]') !== null,
    };
  });

/** No step needs more; a page that goes on asking gets there within seconds. */
const MOST_REQUESTS = 60;
/** The browser's own words for a failed request, and the app's for a script that the network kept from it. */
const OF_THE_NETWORK = /^Failed to load resource|Loading module .* failed/;

/** Keeps what goes wrong in the page. An error boundary shows itself here: React writes what it caught to the console. */
export function listenTo(page: Page) {
  const problems: string[] = [];
  const underWay = new Set<Request>();
  let asked: string[] = [];

  page.on('pageerror', (error) => problems.push(`error in the page: ${error.stack ?? error}`));
  page.on('console', (message) => {
    if (message.type() === 'error' && !OF_THE_NETWORK.test(message.text())) problems.push(`console: ${message.text()}`);
  });
  page.on('request', (request) => {
    // A player keeps its request open.
    if (!['fetch', 'script'].includes(request.resourceType())) return;
    underWay.add(request);
    if (asked.push(request.url()) === MOST_REQUESTS) problems.push(`endless requests: ${asked.slice(-5).join(' ')}`);
  });
  page.on('requestfinished', (request) => underWay.delete(request));
  page.on('requestfailed', (request) => underWay.delete(request));
  // The requests of a document that has gone never end.
  page.on('domcontentloaded', () => underWay.clear());
  page.on('response', async (response) => {
    if (![400, 500].includes(response.status())) return;
    const reply = await response.text().catch(() => '');
    const request = response.request();
    if (/"(invalid_request|server_error)"/.test(reply))
      problems.push(`${request.method()} ${request.url()} ${request.postData()?.slice(0, 300) ?? ''}: ${reply}`);
  });

  return {
    problems,
    isQuiet: () => underWay.size === 0,
    countAnew(): void {
      asked = [];
    },
  };
}
