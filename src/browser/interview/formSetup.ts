// The texts and style rules with which the page hosts the questionnaire form.
import { spacing } from '../../kit/theme/theme';
import { formUiTranslations } from '../../server/uiPacks';
import type { WhoRuntime } from '../whoRuntimeLoader';

export const FORM_ELEMENT_ID = 'tamsel-who-form-theme';
const FORM = `#${FORM_ELEMENT_ID}`;

const FORM_PADDING = 16;

/** On a narrow window the strip and the footer reach the edges of the page; `100vw` would go under the menu's rail. */
export const INTERVIEW_FORM_CSS = `
${FORM} [stroke="#004687"] { stroke: var(--rud-2022-web-color-brand-deep); }
${FORM} :is([stroke="#ffffff"], [stroke="#fff"]) { stroke: var(--rud-2022-web-color-on-accent); }
@media (max-width: 767px) {
  ${FORM} :has([data-testid="form-footer"]) { overflow: visible; }
  ${FORM} [data-testid="form-footer"] {
    position: sticky;
    bottom: 0;
    z-index: 10;
    margin-inline: -${FORM_PADDING}px;
    padding: ${spacing.xxs}px ${spacing.xs}px;
    background: var(--rud-2022-web-color-surface);
    border-top: 1px solid var(--rud-2022-web-color-border);
  }
  ${FORM}, #tamsel-interview-case-strip { margin-inline: -${spacing.sm}px; }
  #tamsel-interview-case-strip { border-radius: 0; border-inline: none; }
}`;

/** Keeps the list of sections, and whatever is scrolled to, clear of the sticky band above and the footer below. */
export const bandClearanceCss = (top: number): string => `
${FORM} { --rud-2022-web-sticky-top: ${top}px; }
${FORM} * { scroll-margin-block: ${top}px 80px; }`;

/** `own` replaces some of the form's texts in every language. */
export function interviewUiTranslations(core: WhoRuntime, own: Record<string, string> = {}) {
  const tables = {
    en: {},
    ...formUiTranslations(core.WHO_VA_BUILT_IN_UI_TRANSLATIONS, core.ENGLISH_UI_MESSAGE_TEMPLATES),
  };
  return Object.fromEntries(
    Object.entries(tables).map(([locale, table]) => [locale, { ...table, moreSectionsNote: '', ...own }]),
  );
}
