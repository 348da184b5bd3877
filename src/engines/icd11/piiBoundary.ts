// Nothing that identifies a person may reach the ICD-11/DORIS engine. This only refuses; it never cleans.
import { isRecord, isText } from '../../lib/guards';

export class PiiBoundaryError extends Error {
  readonly path: string;
  readonly reason: string;
  constructor(path: string, reason: string) {
    super(`PII boundary violation at ${path}: ${reason}`);
    this.name = 'PiiBoundaryError';
    this.path = path;
    this.reason = reason;
  }
}

const FORBIDDEN_NAMES = new Set([
  ...['name', 'deceased_name', 'informant_name', 'respondent_name', 'father_name', 'mother_name', 'spouse_name'],
  ...['phone', 'informant_phone', 'respondent_phone', 'mobile', 'contact_number'],
  ...['address', 'house_address', 'permanent_address'],
  ...['aadhaar', 'aadhaar_number', 'aadhaar_last3', 'abha', 'abha_id', 'abha_number', 'national_id', 'identifiers'],
  ...['registration_number', 'crs_number', 'mccd_number', 'certificate_number'],
]);

/** The digit zero of the two Arabic-Indic sets and of the Indian scripts from Devanagari to Malayalam. */
const DIGIT_ZEROS = [0x660, 0x6f0, 0x966, 0x9e6, 0xa66, 0xae6, 0xb66, 0xbe6, 0xc66, 0xce6, 0xd66];
/** Entity numbers can have ten digits. */
const WHO_URI = /https?:\/\/id\.who\.int\/icd\/[^\s&]+/g;
const IDENTIFIER = /\b\d{4}[\s-]?\d{4}[\s-]?\d{4}\b/;
const PHONE = /(?:^|\D)(?:\+91[\s-]?)?[6-9]\d{9}(?!\d)/;

const withAsciiDigits = (text: string): string =>
  text.replace(/[\u0660-\u0d6f]/g, (char) => {
    const point = char.charCodeAt(0);
    const zero = DIGIT_ZEROS.find((first) => point >= first && point <= first + 9);
    return zero === undefined ? char : String(point - zero);
  });

export function assertNoPiiInText(text: string, path: string, withIdentifierTest = true): void {
  const tested = withAsciiDigits(text).replace(WHO_URI, '');
  if (withIdentifierTest && IDENTIFIER.test(tested)) {
    throw new PiiBoundaryError(path, 'Input contains a 12-digit Aadhaar-like identifier pattern.');
  }
  if (PHONE.test(tested)) throw new PiiBoundaryError(path, 'Input contains a 10-digit phone number pattern.');
}

/** Walks a JSON value. Its texts are tested for phone numbers only. */
export function assertNoPii(value: unknown, path: string): void {
  if (isText(value)) assertNoPiiInText(value, path, false);
  if (Array.isArray(value)) for (const [index, item] of value.entries()) assertNoPii(item, `${path}[${index}]`);
  if (!isRecord(value)) return;
  for (const [name, item] of Object.entries(value)) {
    const itemPath = path ? `${path}.${name}` : name;
    if (FORBIDDEN_NAMES.has(name.trim().toLowerCase())) {
      throw new PiiBoundaryError(
        itemPath,
        `Field '${name}' is personal or registration identifier data and must never cross the ICD-11/DORIS boundary.`,
      );
    }
    assertNoPii(item, itemPath);
  }
}
