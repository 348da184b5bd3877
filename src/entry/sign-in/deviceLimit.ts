import { isCount, isFilledText, isRecord, isText } from '../../lib/guards';
import { ApiError } from '../../model/errors';
import { ErrorCode } from '../../server/errorCodes';

/** One of the phones on which an account is signed in. */
export interface AccountPhone {
  device_id: string;
  label?: string | null | undefined;
  last_seen_at?: string | null | undefined;
  unsent_count?: number | null | undefined;
}

const isAbsent = (value: unknown) => value === undefined || value === null;
const isTextOrAbsent = (value: unknown) => isAbsent(value) || isText(value);

const isPhone = (value: unknown): value is AccountPhone =>
  isRecord(value) &&
  isFilledText(value.device_id) &&
  isTextOrAbsent(value.label) &&
  isTextOrAbsent(value.last_seen_at) &&
  (isAbsent(value.unsent_count) || isCount(value.unsent_count));

/** The phones that the user may choose to replace, when that is why the server refused. */
export function deviceLimitPhones(error: unknown): AccountPhone[] | undefined {
  if (!(error instanceof ApiError) || error.code !== ErrorCode.DEVICE_LIMIT) return undefined;
  const listed = error.payload?.devices;
  const phones = Array.isArray(listed) ? listed.filter(isPhone) : [];
  return phones.length > 0 ? phones : undefined;
}
