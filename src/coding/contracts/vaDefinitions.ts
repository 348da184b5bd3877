/*
 * Checks the VA cause that belongs to an ICD code, and the list of VA causes with their
 * definitions. The single reply carries its definition as HTML and the list carries text, so the
 * two types are not interchangeable.
 */
import type { Checked } from '../../lib/check';
import { checks, nullAsEmpty, optionalBoolean, optionalNullableString, optionalString } from './checks';

const { listOf, shape, string } = checks;

const definition = shape({
  icd_code: string,
  classification: string,
  va_code: string,
  title: string,
  definition_html: nullAsEmpty,
  bucket_code: optionalString,
  bucket_label: optionalString,
  bucket_section: optionalNullableString,
  has_definition: optionalBoolean,
});
const entry = shape({ va_code: string, title: string, definition_text: nullAsEmpty });
const list = shape({ definitions: listOf(entry) });

/** The VA cause to which an ICD code belongs. */
export type VaDefinition = Checked<typeof definition>;
export type VaDefinitionEntry = Checked<typeof entry>;

export const parseVaDefinition = (reply: unknown): VaDefinition => definition(reply, 'va_definition');
/**
 * Unwraps the list, so callers get the array and not the record around it.
 */
export const parseVaDefinitionList = (reply: unknown): VaDefinitionEntry[] => list(reply, 'va_definitions').definitions;
