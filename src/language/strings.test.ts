/*
 * Checks the UI texts of both languages as whole tables, then the source code against them. Most
 * checks go through `where`, which returns the offending keys, so a failed comparison names them.
 * The last test finds keys by pattern in the source text, so it sees only those written as
 * literals or templates. It reads `src` and `app` relative to the working directory.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { hindi } from './hindi';
import { areas, english } from './strings';

/** Keys that server packs may translate as well; texts of our own are not among them. */
const SHARED_KEYS = 2361;
/**
 * Compared for equality: a key must leave this list once its two texts differ.
 */
const SAME_IN_BOTH_LANGUAGES = (
  'appName emptyDash orgUnitLine orgPersonLine orgProjectHeader orgRoleCadre homeRoleWithScope codingModeIcd11Doris ' +
  'codingModeIcd10 icd11Citation tamselAddition usersRoleAt filterCount orgUserRoles dataFilterSmartva ' +
  'dataColSmartva standaloneTabCount statsChipCount emailPlaceholder appVersionValueVariant'
).split(' ');
const BEFORE_A_LIST = ['signOutKeptUnsent', 'reEnrolKeptSignedOut'];

const keys = Object.keys(english);
/**
 * Order and repeats do not count: "{b} {a} {b}" gives "{a},{b}", and a text without placeholders
 * gives "".
 */
const placeholders = (text = '') => [...new Set(text.match(/\{\w+\}/g))].sort().join();
const where = (holds: (key: string, en: string, hi: string) => boolean) =>
  keys.filter((key) => holds(key, english[key] ?? '', hindi[key] ?? ''));

test('every key stands in one area and has a text in both languages', () => {
  const all = Object.values(areas).flatMap((texts) => Object.keys(texts));
  // Checked on the areas, because joining them silently keeps only the last text of a repeated
  // key.
  expect(all.filter((key, index) => all.indexOf(key) !== index)).toEqual([]);
  expect(keys.filter((key) => !Object.hasOwn(areas.own ?? {}, key))).toHaveLength(SHARED_KEYS);
  expect(where((key) => !/^[a-z]\w{0,43}$/.test(key))).toEqual([]);
  expect(where((_, en, hi) => !en.trim() || !hi.trim())).toEqual([]);
});

test('both languages fill the same placeholders and differ wherever there is something to translate', () => {
  expect(where((_, en, hi) => placeholders(en) !== placeholders(hi))).toEqual([]);
  expect(where((_, en, hi) => en === hi).sort()).toEqual(SAME_IN_BOTH_LANGUAGES.sort());
});

test('texts are plain: no markup, and a line break only before a list', () => {
  // The second class is a double negative: any control character except the line break. "<" counts
  // only before a letter, "/" or "!", so "< 5" passes.
  expect(where((_, en, hi) => /<[a-z/!]|[^\P{Cc}\n]/iu.test(en + hi))).toEqual([]);
  expect(where((_, en, hi) => `${en}${hi}`.includes('\n')).sort()).toEqual(BEFORE_A_LIST.sort());
});

/** The text of a call's argument, from just behind its opening bracket or comma. */
function argumentAt(source: string, start: number): string {
  let depth = 0;
  for (let end = start; end < source.length; end += 1) {
    const sign = source[end] ?? '';
    // Tested before the depth changes, so the call's own closing bracket ends the argument, while
    // commas inside nested brackets do not: "a(b, c), d" gives "a(b, c)".
    if (depth === 0 && (sign === ',' || sign === ')')) return source.slice(start, end);
    if ('([{'.includes(sign)) depth += 1;
    if (')]}'.includes(sign)) depth -= 1;
  }
  return '';
}

/** Keys that an argument of `t` can become; those put together from a code as a pattern, "state_\\w+". */
const keysOf = (argument: string): string[] => [
  ...Array.from(argument.matchAll(/(?:^|[?:|])\s*'(\w+)'/g), ([, key = '']) => key),
  ...Array.from(argument.matchAll(/`((?:\w|\$\{[^`{}]*\})+)`/g), ([, key = '']) =>
    key.replace(/\$\{[^{}]*\}/g, '\\w+'),
  ),
];
/**
 * A pattern passes as soon as one key fits it, so `state_${code}` does not prove a text for every
 * code.
 */
const exists = (asked: string) =>
  asked.includes('\\') ? keys.some((key) => new RegExp(`^${asked}$`).test(key)) : Object.hasOwn(english, asked);

/** Keys in data that a screen translates later: `labelKey: 'retry'`, `titleKey="retry"`. */
const KEY_PROPERTY = /\b(?:label|title|text|hint|message|note)Key(?:: |=)['"](\w+)['"]/g;
/**
 * The lookbehind keeps out names that merely end in "t", such as "format(", and methods such as
 * ".t(".
 */
const CALL = /(?<![\w.$])(?:t\(|translate\([^,()]+,)\s*/g;

test('every key that the code asks for exists', () => {
  const missing = ['src', 'app'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file))
      .flatMap((file) => {
        const source = readFileSync(`${folder}/${file}`, 'utf8');
        const asked = [
          ...Array.from(source.matchAll(CALL), (call) => keysOf(argumentAt(source, call.index + call[0].length))),
          ...Array.from(source.matchAll(KEY_PROPERTY), ([, key = '']) => key),
        ];
        // Calls gave lists of keys and properties gave single ones; this levels them.
        return asked
          .flat()
          .filter((key) => !exists(key))
          .map((key) => `${folder}/${file}: ${key}`);
      }),
  );
  expect(missing).toEqual([]);
});
