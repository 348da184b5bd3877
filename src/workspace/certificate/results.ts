/** Reads a processing, fresh or saved, and the suggestions that follow from it. */
import { parseUcodParts } from '../../coding/contracts/doris';
import type { CodAssessment } from '../../coding/contracts/workspace';
import { recordOf } from '../../coding/icd11/certificate';
import { certificateTitle, icd11Alternatives } from '../../coding/icd11/checkTexts';
import { isFilledText, isText } from '../../lib/guards';
import { servedText } from '../reference/smartVaSummary';

/** A suggestion either names codes to try in turn, or a query for the picker. */
export type QuickChoice = { key: string; label: string } & ({ codes: string[] } | { search: string });

export const dorisResult = (processing: unknown) => recordOf(recordOf(recordOf(processing).doris).result);

/** DORIS's underlying cause, then its stem. */
export function suggestedDorisCodes(processing: unknown): string[] {
  const { code, stemCode, reject } = dorisResult(processing);
  if (recordOf(recordOf(processing).doris).status !== 'completed' || reject === true) return [];
  return [...new Set([code, stemCode].filter(isFilledText))];
}

export function stemAndKnownTitle(processing: unknown, certificate: unknown): { stem: string; title: string } {
  const codes = suggestedDorisCodes(processing);
  const { stemCode } = dorisResult(processing);
  const part = parseUcodParts(recordOf(processing).ucod_parts).find(({ role }) => role === 'stem');
  return {
    stem: isFilledText(stemCode) ? stemCode : (codes[0] ?? ''),
    title: part?.title || certificateTitle(certificate, codes),
  };
}

/** That year-only dates were left out of the check is routine, and nothing that the coder could act on. */
const isAboutYearOnlyDates = (note: string) =>
  note.startsWith('Year-only dates left out of the WHO check:') ||
  (note.startsWith('The date of ') && note.includes(' is year-only. It was left out of the WHO check;'));

export function whoNotes(processing: unknown): string[] {
  const notes = recordOf(processing).who_notes;
  return (Array.isArray(notes) ? notes : []).filter(isText).filter((note) => !isAboutYearOnlyDates(note));
}

export const withTitle = (code: string, title: string | undefined): string => (title ? `${code} — ${title}` : code);

function step1Choice(initial: CodAssessment | null | undefined): QuickChoice[] {
  const [code] = initial?.antecedent_cod?.trim().split(/\s+/) ?? [];
  const label = `Use Step 1 underlying cause: ${initial?.antecedent_cod_label || initial?.antecedent_cod}`;
  return code ? [{ key: 'step1', label, codes: [code] }] : [];
}

function smartVaChoice(smartva: unknown): QuickChoice[] {
  const { causes } = recordOf(smartva);
  const first = recordOf(Array.isArray(causes) ? causes[0] : undefined);
  const codes = icd11Alternatives(servedText(first.icd11));
  const about = [first.cause, first.likelihood].map(servedText).filter(Boolean).join(', ');
  const name = `${servedText(first.icd11_label) || codes.join(' / ')}${about && ` (${about})`}`;
  const [code] = codes;
  if (!code) return [];
  return codes.length === 1
    ? [{ key: 'smartva', label: `Use SmartVA result: ${name}`, codes }]
    : [{ key: 'smartva', label: `Search SmartVA result: ${name}`, search: code }];
}

export const maskedFinalChoices = (initial: CodAssessment | null | undefined, smartva: unknown): QuickChoice[] => [
  ...step1Choice(initial),
  ...smartVaChoice(smartva),
];
