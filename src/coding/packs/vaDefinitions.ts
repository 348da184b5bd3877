/** Which cause of the WHO 2022 verbal autopsy list an ICD-11 code falls in. */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { createChecks } from '../../lib/check';
import { isFilledText, isText } from '../../lib/guards';
import { extractIcd11CodeExpression, firstStem, STEM_CODE } from '../icd11/codeSyntax';

export const VA_SCHEME = 'WHO_2022_VA_2026';

type VaBucket = { label: string; section: string | null; section_code: string | null; va_code: string | null };

export type VaDefinitionIndex = {
  buckets: Record<string, VaBucket>;
  /** By VA code. */
  definitions: Record<string, { title: string; definition_html: string }>;
  /** The bucket key of each stem code. */
  codes: Record<string, string>;
};

export type VaDefinitionsPack = VaDefinitionIndex & {
  schema: number;
  scheme: string;
  release: string;
  count: number;
  content_sha256: string;
  db_revision: string | null;
};

/** A `VaDefinition` as a server would answer it, with every bucket field present. */
export type PackVaDefinition = {
  icd_code: string;
  classification: 'icd11';
  va_code: string;
  title: string;
  definition_html: string;
  bucket_code: string;
  bucket_label: string;
  bucket_section: string | null;
  has_definition: boolean;
};

const { fail, guard, mapOf, nonNegativeInteger, nullableString, oneOf, openShape, record, shape, string, where } =
  createChecks(() => new Error('va_definitions_pack_invalid'));

// The codes are checked apart: copying 17,000 entries would take longer than the digest.
const packShape = openShape({
  schema: oneOf(2),
  scheme: oneOf(VA_SCHEME),
  release: guard(isFilledText),
  db_revision: nullableString,
  content_sha256: where(string, (digest) => /^[0-9a-f]{64}$/.test(digest)),
  count: nonNegativeInteger,
  buckets: mapOf(
    shape({ label: string, section: nullableString, section_code: nullableString, va_code: nullableString }),
  ),
  definitions: mapOf(shape({ title: string, definition_html: string })),
  codes: record,
});

/** The text that `content_sha256` is the digest of. */
export function canonicalContent(pack: Omit<VaDefinitionsPack, 'content_sha256' | 'db_revision'>): string {
  const { schema, scheme, release, count, buckets, definitions, codes } = pack;
  return JSON.stringify({ schema, scheme, release, count, buckets, definitions, codes });
}

const scriptDigest = (text: string) => bytesToHex(sha256(utf8ToBytes(text)));

export async function createVaDefinitionIndex(
  source: unknown,
  digest: (text: string) => string | Promise<string> = scriptDigest,
): Promise<VaDefinitionIndex> {
  const pack = packShape(source, '') as VaDefinitionsPack;
  const { buckets, definitions, codes } = pack;
  const stems = Object.keys(codes);
  const named = [...new Set(stems.map((stem) => codes[stem]))];
  if (stems.length !== pack.count || !stems.every((stem) => STEM_CODE.test(stem))) fail('');
  if (!named.every((key) => isText(key) && Object.hasOwn(buckets, key))) fail('');
  if ((await digest(canonicalContent(pack))) !== pack.content_sha256) fail('');
  return { buckets, definitions, codes };
}

/** Null for a stem that is not mapped; undefined when there is no stem to look up. A cluster counts by its first member. */
export function findBundledVaDefinition(
  index: VaDefinitionIndex,
  expression: string | null | undefined,
  stem?: string | null,
): PackVaDefinition | null | undefined {
  const code = firstStem(stem || (extractIcd11CodeExpression(expression) ?? ''));
  if (!code) return undefined;
  const key = index.codes[code];
  const bucket = key === undefined ? undefined : index.buckets[key];
  if (key === undefined || !bucket) return null;
  const definition = bucket.va_code === null ? undefined : index.definitions[bucket.va_code];
  return {
    icd_code: code,
    classification: 'icd11',
    va_code: bucket.va_code ?? key,
    title: definition?.title ?? bucket.label,
    definition_html: definition?.definition_html ?? '',
    bucket_code: key,
    bucket_label: bucket.label,
    bucket_section: bucket.section,
    has_definition: definition !== undefined,
  };
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'", nbsp: ' ' };

/** Tags go before entities are decoded, so an encoded tag stays visible text. */
export const definitionPlainText = (html: string): string =>
  html
    .replace(/<[^>]*>/g, ' ')
    .replace(/&(amp|lt|gt|quot|#39|nbsp);/g, (entity, name: string) => ENTITIES[name] ?? entity)
    .replace(/\s+/g, ' ')
    .trim();
