// What the monkey sees on the phone, what it does next, and what it remembers of the answers.
import type { Page } from '@playwright/test';
import { resolveUiMessages, WHO_VA_BUILT_IN_UI_TRANSLATIONS } from '../../packages/quellform/src/engine/messages';
import { hindi } from '../../src/language/hindi';
import { english } from '../../src/language/strings';

const ofForm = (locale: string) => Object.entries(resolveUiMessages(locale, WHO_VA_BUILT_IN_UI_TRANSLATIONS));
const inForm = new Map(ofForm('en'));
const ENGLISH = new Map<unknown, unknown>([
  ...Object.entries(hindi).map(([key, text]) => [text, english[key]] as const),
  ...ofForm('hi').map(([key, text]) => [text, inForm.get(key)] as const),
]);
/** The monkey knows the app's Hindi too. */
const inEnglish = (name: string) =>
  (ENGLISH.has(name) ? [name] : name.split(', ')).map((part) => ENGLISH.get(part) || part).join(', ');

/** One control that a finger could press or a keyboard could fill. */
export interface Control {
  name: string;
  /** The same for every visit: where it stands and what it says, without numbers. */
  key: string;
  /** The question that it answers. */
  question: string;
  kind: 'field' | 'choice' | 'action';
  type: string;
  isFilled: boolean;
  /** Help, language and account, which stand above every screen and lead no further in it. */
  isFrame: boolean;
}

export type Answers = Record<string, unknown>;

export interface StoredInterview {
  completed: boolean;
  answers: Answers;
}

export interface Sight {
  screen: string;
  /** The panels and windows of the screen that show now, by their test ids. */
  parts: string[];
  /** No store is open, or the screen asks for a PIN. */
  isLocked: boolean;
  /** What shows of a case, also below a layer. */
  ofCase: string[];
  /** The cause that the workspace calls saved, with its case on the server. */
  savedCause: { vaSid: string; code: string } | null;
  /** The underlying cause of every interview that was coded on the phone, by store and interview. */
  codings: Record<string, Record<string, string>>;
  controls: Control[];
  /** Nothing to read but the frame around the screen. */
  isBlank: boolean;
  /** It says that it is at work. */
  isBusy: boolean;
  /** What the questionnaire shows: its section, and each question of it with the answer that it says to have. */
  section: string | null;
  questions: Record<string, string | null>;
  /** The interview whose questionnaire is shown. */
  draftId: string | null;
  /** The interviews in every store that is open now, by id. */
  stored: Record<string, Record<string, StoredInterview>>;
  /** The deaths in them that are being registered or wait to be sent, each by its own id with what was entered. */
  deaths: Record<string, Record<string, Answers>>;
  /** What the app noted in its diagnostic log. */
  errors: string[];
}

const MARKS = {
  parts:
    /^(case-summary|doris-panel|processing-summary|simple-cod-panel|picker-(body|build|details|hierarchy|related)|icd-details-sheet|image-viewer-image|local-smartva|supervision-(send|detail|notice)|data-action|smartva-engine-check)$/,
  caseParts: /^(case-summary|image-viewer-image|queue-case-|supervision-(case-|detail)|question-card-)/,
  /** Names of the deceased, and numbers of cases. */
  caseWords: /Drishtant|Ramesh|\b[A-Z]{5,6}-\d{4}/,
};

/** Looks at the uppermost layer; what the last step has changed is drawn by then. */
export async function lookAround(page: Page): Promise<Sight> {
  const sight = await seeAll(page);
  return { ...sight, controls: sight.controls.map((control) => ({ ...control, name: inEnglish(control.name) })) };
}

const seeAll = (page: Page): Promise<Sight> =>
  page.evaluate(async ({ parts, caseParts, caseWords }) => {
    await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 30)));
    const layers = [...document.querySelectorAll('.phone-sheet, [role="dialog"][aria-modal="true"]')];
    const layer = layers.at(-1) ?? document.body;
    const roles = ['button', 'radio', 'checkbox', 'tab', 'switch', 'option', 'menuitem', 'link'];
    const controls = [
      ...layer.querySelectorAll(`button, a, input, textarea, ${roles.map((role) => `[role=${role}]`)}`),
    ].filter(
      (control) =>
        control.checkVisibility({ visibilityProperty: true }) &&
        !control.closest('[aria-hidden="true"], [inert], [aria-disabled="true"], :disabled, [readonly]') &&
        (control as HTMLInputElement).type !== 'file' &&
        // A PIN is typed from its first box on.
        !control.matches('[data-testid^="pin-box-"]:not([data-testid$="-0"])'),
    );
    window.seenControls = controls;

    const { pathname } = location;
    const title = [...layer.querySelectorAll('[role="heading"], h1, h2')].find(
      (heading) => heading.checkVisibility() && !/^(Tamsel$|Standalone Mode|Demo Mode)/.test(heading.textContent),
    );
    const describe = (control: Element): Control => {
      const isPin = control.matches('[data-testid^="pin-box-"]');
      const name = isPin ? 'PIN' : (control.getAttribute('aria-label') ?? control.textContent ?? '').slice(0, 80);
      const question = control.closest('[data-testid^="question-card-"]')?.getAttribute('data-testid') ?? '';
      const isField = control.matches('input:not([type="checkbox"]), textarea');
      const isChoice = control.matches('[role="radio"], [role="checkbox"], [role="option"], [role="switch"]');
      return {
        name,
        question: question.slice('question-card-'.length),
        key: `${pathname} ${question} ${name.replace(/\d+/g, '#')}`,
        kind: isField ? 'field' : isChoice ? 'choice' : 'action',
        type: control.getAttribute('type') ?? '',
        isFilled:
          (isField && (control as HTMLInputElement).value !== '') ||
          control.getAttribute('aria-checked') === 'true' ||
          control.getAttribute('aria-selected') === 'true',
        isFrame: control.matches('[data-testid="shell-header"] :not([data-testid="header-back"])'),
      };
    };

    const questions: Sight['questions'] = {};
    for (const card of document.querySelectorAll('[data-testid^="question-card-"]')) {
      const name = card.getAttribute('data-testid')?.slice('question-card-'.length) ?? '';
      const typed = [...card.querySelectorAll<HTMLInputElement>('input:not([role="combobox"]), textarea')];
      const chosen = [...card.querySelectorAll('[aria-checked="true"]')].map(({ textContent }) => textContent);
      const isAnswered = card.querySelector(`[data-testid="question-status-${name}"]`) !== null;
      questions[name] = isAnswered ? [...typed.map(({ value }) => value), ...chosen].join(' | ') : null;
    }

    const stored: Sight['stored'] = {};
    const deaths: Sight['deaths'] = {};
    const codings: Sight['codings'] = {};
    const errors: string[] = [];
    for (const [name, database] of window.phone.database.openDatabases) {
      const rows = await database
        .getAllAsync<{ id: string; completed: number; envelope: string }>('SELECT id, completed, envelope FROM drafts')
        // It closes, or has only just been made.
        .catch(() => null);
      if (!rows) continue;
      stored[name] = Object.fromEntries(
        rows.map(({ id, completed, envelope }) => [
          id,
          { completed: completed === 1, answers: JSON.parse(envelope).data },
        ]),
      );
      const registered = await database
        .getAllAsync<{ id: string; fields: string }>(
          `SELECT client_death_id AS id, fields FROM registrations UNION ALL
           SELECT json_extract(value, '$.clientDeathId'), json_extract(value, '$.fields') FROM meta
           WHERE key LIKE '%registration-in-progress'`,
        )
        .catch(() => null);
      if (registered) deaths[name] = Object.fromEntries(registered.map(({ id, fields }) => [id, JSON.parse(fields)]));
      const coded = await database
        .getAllAsync<{ id: string; code: string }>(
          'SELECT client_draft_id AS id, ucod_code AS code FROM offline_coding WHERE ucod_code IS NOT NULL',
        )
        .catch(() => null);
      if (coded) codings[name] = Object.fromEntries(coded.map(({ id, code }) => [id, code]));
      const log = await database
        .getAllAsync<{ route: string; what: string }>('SELECT route, what FROM error_log')
        .catch(() => []);
      errors.push(...log.map(({ route, what }) => `${route}: ${what}`));
    }

    const texts = document.createTreeWalker(layer, NodeFilter.SHOW_TEXT, (text) => {
      const { data, parentElement } = text as Text;
      const isFrame = parentElement?.closest('[data-testid="shell-header"], [role="tablist"], style, script, noscript');
      const isSeen = data.trim() !== '' && !isFrame && parentElement?.checkVisibility({ visibilityProperty: true });
      return isSeen ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP;
    });
    const shown = [...document.querySelectorAll('[data-testid]')]
      .filter((part) => part.checkVisibility())
      .map((part) => part.getAttribute('data-testid') ?? '');
    // biome-ignore lint/performance/useDomNodeTextContent: only what is drawn counts
    const { innerText } = document.body;
    const query = new URLSearchParams(location.search);
    const vaSid = query.get('vaSid');
    const code = /Saved Step 1 choice: (\S+)/.exec(innerText)?.[1];
    // A case's title is its number; its category says more.
    const category = document.querySelector('[data-testid="case-summary"] ~ [role="group"]')?.ariaLabel;
    const place = (layer === document.body && category) || title?.textContent;
    return {
      screen: `${pathname.replace(/^.*\/app/, '')} ${place ?? ''}`.trim(),
      parts: [...new Set(shown.filter((id) => parts.test(id)))],
      isLocked: window.phone.database.openDatabases.size === 0 || pathname.endsWith('/unlock'),
      ofCase: [...shown.filter((id) => caseParts.test(id)), ...(caseWords.exec(innerText) ?? [])],
      savedCause: vaSid && code ? { vaSid, code } : null,
      codings,
      controls: controls.map(describe),
      // A picture over the screen has no words.
      isBlank: layer === document.body && texts.nextNode() === null,
      isBusy: layer.querySelector('[role="progressbar"]') !== null,
      section: document.querySelector('[data-testid="section-drawer-toggle"]')?.getAttribute('aria-label') ?? null,
      questions,
      draftId: query.get('draftId'),
      stored,
      deaths,
      errors,
    };
  }, MARKS);
