/** Building postcoordinated expressions, and the codes that can't stand as a final code. */
import { t } from '../../language/i18n';
import type { DorisAxis, DorisOption, PickerItem } from './guidanceReplies';

/** The only axis that "Causing condition not known" can satisfy. */
export const CAUSING_AXIS = 'hasCausingCondition';

// The two sentences with which the selection check refuses a code.
export const NOT_FINAL_REFUSAL =
  /^[A-Z0-9][A-Z0-9.]{0,15} is (?:an extension code\. It cannot be used alone: add it to a stem through \+ Build|a category, not a final code\. Choose a more specific code under it)\.$/;
export const NON_LEAF_REFUSAL =
  /^([A-Z0-9][A-Z0-9.]{0,15}) is a category, not a final code\. Choose a more specific code under it\.$/;

const extensionRefusal = (code: string): string =>
  `${code} is an extension code. It cannot be used alone: add it to a stem through + Build.`;

/** By axis id, in the order chosen. */
export type ChosenValues = Readonly<Record<string, readonly DorisOption[]>>;

export type CodeRecord = { code: string; title: string; uri: string };
export type BuiltExpression = CodeRecord & { causingUnknown?: true };

/** Whether the code is already an expression. */
export const isComplete = (code: string): boolean => /[&/]/.test(code);

export const isExtension = (code: string): boolean => /^x/i.test(code);

export const isMandatory = (item: PickerItem): boolean => item.postcoordination_availability === 2;

export const needsBuild = (item: PickerItem): boolean => isMandatory(item) && !isComplete(item.code);

export const looksCode = (text: string): boolean => /\d/.test(text) && !/\s/.test(text);

export function splitExpression(code: string): { stem: string; parts: string[] } {
  const [stem = '', ...parts] = code.split(/[&/]/);
  return { stem, parts };
}

/** Why a code can't be used as it is; null when it can. */
export function notFinal(item: PickerItem): { kind: 'extension' | 'category'; stem: string; message: string } | null {
  const { stem } = splitExpression(item.code);
  if (item.extension === true) return { kind: 'extension', stem, message: extensionRefusal(stem) };
  if (item.leaf === false) return { kind: 'category', stem, message: t('icd11NonLeafCategory', { code: stem }) };
  return null;
}

/** The axis's values after a press on `option`. An axis of one value can't be emptied. */
export function toggleOption(axis: DorisAxis, chosen: readonly DorisOption[], option: DorisOption): DorisOption[] {
  const rule = axis.allow_multiple_values;
  if (rule !== 'AllowAlways' && rule !== 'AllowedExceptFromSameBlock') return [option];
  if (chosen.some(({ code }) => code === option.code)) return chosen.filter(({ code }) => code !== option.code);
  const rival =
    rule === 'AllowedExceptFromSameBlock' && option.block_uri
      ? chosen.find(({ block_uri }) => block_uri === option.block_uri)
      : undefined;
  return rival ? chosen.map((value) => (value === rival ? option : value)) : [...chosen, option];
}

const isMissing = (axis: DorisAxis, chosen: ChosenValues) => axis.required && !chosen[axis.id]?.length;

export const causingUnknownApplies = (axes: readonly DorisAxis[], chosen: ChosenValues, notKnown: boolean): boolean =>
  notKnown && axes.some((axis) => axis.id === CAUSING_AXIS && isMissing(axis, chosen));

export const requiredSatisfied = (axes: readonly DorisAxis[], chosen: ChosenValues, notKnown: boolean): boolean =>
  axes.every((axis) => !isMissing(axis, chosen) || (notKnown && axis.id === CAUSING_AXIS));

/** Extension codes come first, so that they attach to the stem and not to a later member of the cluster. */
export function buildExpression(
  stem: CodeRecord,
  axes: readonly DorisAxis[],
  chosen: ChosenValues,
  other: DorisOption | null,
  notKnown: boolean,
): BuiltExpression {
  const all = [...axes.flatMap((axis) => chosen[axis.id] ?? []), ...(other ? [other] : [])];
  const values = [...all.filter(({ code }) => isExtension(code)), ...all.filter(({ code }) => !isExtension(code))];
  const seen = new Set([stem.code]);
  let { code, uri } = stem;
  for (const value of values) {
    const pieces = value.code.split(/[&/]/);
    const uris = value.uri ? value.uri.split(/\s+[&/]\s+/) : [];
    // A URI that doesn't split like its code goes in whole, once.
    let wholeUri = value.uri;
    for (const [at, piece] of pieces.entries()) {
      if (piece === '' || seen.has(piece)) continue;
      seen.add(piece);
      const separator = isExtension(piece) ? '&' : '/';
      const pieceUri = uris.length === pieces.length ? uris[at] : wholeUri;
      wholeUri = '';
      code += `${separator}${piece}`;
      if (pieceUri) uri += ` ${separator} ${pieceUri}`;
    }
  }
  const titles = [stem, ...values].map(({ title }) => title).filter(Boolean);
  const built = { code, uri, title: titles.join('; ') };
  return causingUnknownApplies(axes, chosen, notKnown) ? { ...built, causingUnknown: true } : built;
}
