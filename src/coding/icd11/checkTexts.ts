/** The results of DORIS and CoDEdit as plain lines that a coder reads before choosing the cause. */
import { isText, type JsonObject } from '../../lib/guards';
import type { UcodPart } from '../contracts/doris';
import { conditionsOf, linesOf, recordOf } from './certificate';
import { codeditMessages, dorisWarningPatterns } from './checkMessages';

export const UCOD_CLUSTER_EXPLANATION =
  'A "/" joins the stem code DORIS chose as the underlying cause to the code(s) it attached to it as manifestations or details; "&" adds an extension code to a stem.';

export interface CheckItem {
  text: string;
  /** The warning as DORIS wrote it, when `text` explains it. */
  original: string | null;
  /**
   * Null when the warning matched no pattern or its pattern captures no code; absent on CoDEdit
   * findings.
   */
  code?: string | null;
}

/**
 * With undefined or an empty title, the explanation shows the bare code.
 */
export type TitleLookup = (code: string) => string | undefined;

/**
 * Anything but text gives an empty list. Trimming also removes the "\r" of Windows line ends, and
 * blank pieces are dropped.
 */
const piecesOf = (value: unknown, separator: string): string[] =>
  (isText(value) ? value.split(separator) : []).map((piece) => piece.trim()).filter(Boolean);

const textLines = (value: unknown) => piecesOf(value, '\n');

export const expandAbbreviations = (text: string): string =>
  text
    .replace(/\bTUC\b/g, 'tentative underlying cause')
    .replace(/\bTSP\b/g, 'tentative starting point')
    .replace(/\bUCOD\b/g, 'underlying cause of death');

function matchWarning(line: string) {
  for (const { pattern, fields, meaning, action } of dorisWarningPatterns) {
    const groups = pattern.exec(line)?.slice(1);
    if (!groups) continue;
    // A name missing from `fields` has index -1, which reads as undefined and so becomes ''.
    const [code = '', manner = ''] = [groups[fields.indexOf('code')], groups[fields.indexOf('manner')]];
    return { code, manner, template: `${meaning} ${action}` };
  }
  return undefined;
}

/** "M4 may have been applied." says little without the report's line about M4. */
function withRuleFromReport(line: string, report: unknown): string {
  // The lookahead rejects "M1:", which already carries its explanation, and stops "M41" from being
  // cut back to "M4".
  const rule = /^(?:SP|M)\d+(?![\w:])/.exec(line)?.[0];
  const told = rule && textLines(report).find((entry) => entry.startsWith(`${rule}:`));
  // "M4 may have been applied." and the entry "M4: the TUC is an injury" become "M4 may have been
  // applied: the TUC is an injury".
  return told ? `${line.replace(/\.$/, '')}: ${told.slice(rule.length + 1).trim()}` : line;
}

export function describeDorisWarning(warning: string, report: unknown, titleOf?: TitleLookup): CheckItem {
  const line = warning.trim();
  const match = matchWarning(line);
  if (!match) return { text: expandAbbreviations(withRuleFromReport(line, report)), original: null, code: null };
  const { code, manner, template } = match;
  const title = code && titleOf?.(code);
  const cause = title ? `${code} (${title})` : code;
  // A replacer function inserts titles literally; in a replacement string, "$&" would be expanded.
  const text = template.replace(/\{(cause|manner)\}/g, (_, name) => (name === 'cause' ? cause : manner));
  return { text, original: line, code: code || null };
}

/** The codes whose titles the explanations of these warnings would show. */
export const dorisWarningCodes = (warningText: unknown): string[] => [
  ...new Set(textLines(warningText).flatMap((line) => matchWarning(line)?.code || [])),
];

/**
 * Fills {0}, {1} by position, then tidies up: with an empty parameter, "condition – {0} – exceeds"
 * becomes "condition exceeds" and "({0})" disappears.
 */
const filled = (template: string, parameters: string[]) =>
  template
    .replace(/\{(\d+)\}/g, (_, at) => parameters[Number(at)] ?? '')
    // What stood around an empty parameter.
    .replace(/ [-–] +[-–] /g, ' ')
    .replace(/\(\s*\)/g, '')
    .replace(/\s{2,}/g, ' ')
    .trim();

/**
 * `report` lists keys or sentences, and `tabularReport` says what a key means.
 * "1,k,BER-CE-10;1A03" gives key k, id BER-CE-10 and parameter 1A03, so a report line "k" reads
 * "1A03 is not a terminal code in the MMS linearization."
 */
function codeditFindings({ issueIds, report, tabularReport }: JsonObject): string[] {
  const entries = textLines(tabularReport).map((line) => {
    const [head = '', ...params] = line.split(';');
    const [, key, id] = head.split(',');
    return { key, id, params };
  });
  const texts = textLines(report).map((line) => {
    // A key has no spaces, so a line with whitespace is taken as finished wording.
    if (/\s/.test(line)) return line;
    const { id, params = [] } = entries.find(({ key }) => key === line) ?? {};
    // `hasOwn` keeps an id such as "constructor" from finding an inherited property instead of a
    // message.
    const template = id && Object.hasOwn(codeditMessages, id) && codeditMessages[id];
    return template
      ? filled(template, params)
      : `The certificate check (CoDEdit) reported ${line}${id ? ` (${id})` : ''}.`;
  });
  // An empty array is truthy, so arrays are judged by length. The ids are reported only when the
  // report gave no text, so that issues do not vanish silently.
  const hasIssues = Array.isArray(issueIds) ? issueIds.length > 0 : Boolean(issueIds);
  return texts.length === 0 && hasIssues ? [`The certificate check (CoDEdit) reported: ${issueIds}`] : texts;
}

/** `doris` and `codedit` are the two {status, result} records of a processing. */
export function summaryChecks(doris: unknown, codedit: unknown, titleOf?: TitleLookup): CheckItem[] {
  const { warning, report } = recordOf(recordOf(doris).result);
  const { status, result } = recordOf(codedit);
  // Any status but 'completed' gets its own line; an empty list would look like a check that found
  // nothing.
  const findings =
    status === 'completed' ? codeditFindings(recordOf(result)) : ['The certificate check (CoDEdit) did not run.'];
  return [
    ...textLines(warning).map((line) => describeDorisWarning(line, report, titleOf)),
    ...findings.map((text) => ({ text, original: null })),
  ];
}

/** The words of the first condition that has one of these codes. */
export function certificateTitle(certificate: unknown, codes: readonly string[]): string {
  // Part 1 comes before Part 2, so with the same code in both, the wording from Part 1 is used.
  const conditions = [...linesOf(certificate), recordOf(certificate).Part2].flatMap(conditionsOf);
  const text = conditions.find(({ Code }) => isText(Code) && codes.includes(Code))?.Text;
  return isText(text) ? text : '';
}

const ROLE_SUFFIXES = { stem: '', extension: ' (extension)', postcoordinated: ' (manifestation)' };

export const ucodClusterLines = (parts: readonly UcodPart[]): string[] =>
  parts.map(({ code, title, role }, at) => {
    const label = title ? `${code} ${title}` : code;
    // The first part is labelled the underlying cause whatever its role; the suffix applies from
    // the second part on.
    return at === 0 ? `Underlying cause: ${label}` : `+ ${label}${ROLE_SUFFIXES[role]}`;
  });

/** In a SmartVA cause, "/" separates codes to choose from; it is no cluster. */
export const icd11Alternatives = (value: unknown): string[] => piecesOf(value, '/').map((code) => code.toUpperCase());

/**
 * The order matters: line ends are unified and trailing blanks removed first, because a line
 * holding only spaces would otherwise break up a run of newlines and escape the collapse. Non-text
 * gives ''.
 */
export const collapseBlankLines = (value: unknown): string =>
  (isText(value) ? value : '')
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
