/** Joins the English UI texts of all areas into one table. */
import { caseTexts } from './en/cases';
import { codingTexts } from './en/coding';
import { entryTexts } from './en/entry';
import { errorTexts } from './en/errors';
import { helpTexts } from './en/help';
import { interviewTexts } from './en/interviews';
import { officeTexts } from './en/office';
import { ownTexts } from './en/own';
import { settingsTexts } from './en/settings';
import { shellTexts } from './en/shell';
import { standaloneTexts } from './en/standalone';
import { supervisionTexts } from './en/supervision';
import type { Texts } from './en/types';

export type TextTable = Readonly<Record<string, string>>;

/** Every area's texts; no key stands in two of them. */
export const areas: Readonly<Record<string, Texts>> = {
  entry: entryTexts,
  shell: shellTexts,
  errors: errorTexts,
  settings: settingsTexts,
  help: helpTexts,
  interviews: interviewTexts,
  cases: caseTexts,
  coding: codingTexts,
  standalone: standaloneTexts,
  supervision: supervisionTexts,
  office: officeTexts,
  own: ownTexts,
};

/** The reference: every key has an English text, and packs are checked against it. */
export const english: TextTable = Object.assign({}, ...Object.values(areas));
