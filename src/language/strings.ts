/** Joins the English UI texts of all areas into one table. */
import { caseTexts } from './strings/cases';
import { codingTexts } from './strings/coding';
import { entryTexts } from './strings/entry';
import { errorTexts } from './strings/errors';
import { helpTexts } from './strings/help';
import { interviewTexts } from './strings/interviews';
import { officeTexts } from './strings/office';
import { ownTexts } from './strings/own';
import { settingsTexts } from './strings/settings';
import { shellTexts } from './strings/shell';
import { standaloneTexts } from './strings/standalone';
import { supervisionTexts } from './strings/supervision';
import type { Texts } from './strings/types';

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
