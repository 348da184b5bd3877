// What the chapters of the tour have in common.
import type { Locator, Page } from '@playwright/test';
import { resolveUiMessages, WHO_VA_BUILT_IN_UI_TRANSLATIONS } from '../../packages/quellform/src/engine/messages';
import { PRACTICE } from '../../practice-server/accounts';
import { translate } from '../../src/language/i18n';
import type { PhoneSettings } from '../../src/platform/preview/phone';
import { PIN, type Practice } from './phone';

export interface Visit {
  page: Page;
  practice: Practice;
  locale: 'en' | 'hi';
  /** Called with the name of each stop, once its screen stands there. */
  see(name: string): Promise<void>;
}

/** What a user does, said with the keys of the texts on the screen. */
export function userOf({ page, locale }: Visit) {
  const text = (key: string, params = {}) => translate(locale, key, params);
  /** Signs stand for any character: quotation marks would end the runner's own patterns. */
  const starting = (key: string) => new RegExp(`^${text(key).replace(/[^\p{L}\p{M}\p{N} ]/gu, '.')}`, 'u');
  const button = (key: string, within: Page | Locator = page) =>
    within.getByRole('button', { name: starting(key) }).first();
  const field = (key: string) => page.getByRole('textbox', { name: text(key), exact: true });
  const heading = (key: string) =>
    page
      .getByRole('heading', { name: starting(key) })
      .first()
      .waitFor();
  const press = (key: string, within?: Page | Locator) => button(key, within).click();
  const set = (change: Partial<PhoneSettings>) => page.evaluate((wanted) => window.phone.set(wanted), change);

  const back = () => page.evaluate(() => window.phone.back());

  /** Takes the layer over the screen away and waits until it has gone. */
  async function closeLayer(): Promise<void> {
    await back();
    await page.locator('[aria-modal="true"]').waitFor({ state: 'detached' });
  }

  async function typePin(key = 'pin', pin = PIN): Promise<void> {
    await page.getByRole('textbox', { name: `${text(key)} 1 / 6`, exact: true }).focus();
    await page.keyboard.type(pin);
  }
  return {
    text,
    button,
    field,
    heading,
    press,
    typePin,
    set,
    back,
    closeLayer,
    restart: () => page.evaluate(() => window.phone.restart()),
    /** The last layer over the screen: a sheet or a question. */
    layer: page.getByRole('dialog').or(page.getByRole('alertdialog')).last(),
    tab: (key: string) =>
      page
        .getByRole('tablist')
        .last()
        .getByRole('tab', { name: starting(key) })
        .click(),
    /** In the questionnaire's own words. */
    form: resolveUiMessages(locale, WHO_VA_BUILT_IN_UI_TRANSLATIONS),

    async start(): Promise<void> {
      await page.goto('/phone/app/');
      await page.getByRole('radio', { name: locale === 'hi' ? 'हिन्दी' : 'English' }).click();
      await button('welcomeScanTitle').waitFor();
    },
    /** From the English in which the other tests' steps are written. */
    async changeLanguage(): Promise<void> {
      if (locale === 'en') return;
      await page.getByTestId('header-account').click();
      await page.getByRole('dialog').getByRole('radio', { name: 'हिन्दी' }).click();
      await button('settings', page.getByRole('dialog')).waitFor();
      await closeLayer();
    },
    async signIn({ email }: { email: string }): Promise<void> {
      await press('welcomeManualTitle');
      await field('email').fill(email);
      await field('password').fill(PRACTICE.password);
      await press('enrolManualSubmit');
    },
    async choosePin(): Promise<void> {
      await typePin();
      await typePin('pinConfirm');
      await press('pinSave');
      await press('biometricSkip');
    },
  };
}
