// Lets a test that is written in English find its way on a page in Hindi.
import { hindi } from '../../src/language/hindi';
import { english } from '../../src/language/strings';

/** Signs stand for any character: quotation marks would end the runner's own patterns. */
const patternOf = (text: string) => text.replace(/[^\p{L}\p{M}\p{N} …]/gu, '.').replaceAll('…', '.*');
const open = (text: string) => text.replace(/\{\w+\}/g, '…');

/** The app's text, in English or Hindi. "…" stands for what is filled into it, or at its end for whatever follows. */
export function inAnyLanguage(text: string): RegExp {
  const translations = Object.entries(english).flatMap(([key, original]) => {
    const translated = open(hindi[key] ?? original);
    if (open(original) === text) return [translated];
    return `${open(original)}…` === text ? [`${translated}…`] : [];
  });
  return new RegExp(`^(${[...new Set([text, ...translations])].map(patternOf).join('|')})$`, 'u');
}
