// Lets a test that is written in English find its way on a page in Hindi.
import { resolveUiMessages, WHO_VA_BUILT_IN_UI_TRANSLATIONS } from '../../packages/quellform/src/engine/messages';
import { hindi } from '../../src/language/hindi';
import { english } from '../../src/language/strings';

/** Signs stand for any character: quotation marks would end the runner's own patterns. */
const patternOf = (text: string) => text.replace(/[^\p{L}\p{M}\p{N} …]/gu, '.').replaceAll('…', '.*');
const ofForm = (locale: string) => Object.entries(resolveUiMessages(locale, WHO_VA_BUILT_IN_UI_TRANSLATIONS));
const inHindi = new Map(ofForm('hi'));
/** The app's texts and the questionnaire's own. */
const WORDS = [
  ...Object.entries(english).map(([key, text]) => [text, hindi[key] ?? text] as const),
  ...ofForm('en').map(([key, text]) => [text, inHindi.get(key)] as const),
];
const open = (text: string) => text.replace(/\{\w+\}/g, '…');

/** The text, in English or Hindi. "…" stands for what is filled into it, or at its end for whatever follows. */
export function inAnyLanguage(text: string): RegExp {
  const translations = WORDS.flatMap(([original, hindiText]) => {
    if (typeof original !== 'string' || typeof hindiText !== 'string') return [];
    const translated = open(hindiText);
    if (open(original) === text) return [translated];
    return `${open(original)}…` === text ? [`${translated}…`] : [];
  });
  return new RegExp(`^(${[...new Set([text, ...translations])].map(patternOf).join('|')})$`, 'u');
}
