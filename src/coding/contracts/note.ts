import type { Checked } from '../../lib/check';
import { checks } from './checks';

const { nullableString, shape, string } = checks;

const note = shape({ va_sid: string, content: nullableString, updated_at: nullableString });

/** One user's note on one case in one mode. */
export type PrivateNote = Checked<typeof note>;

export const parseNote = (reply: unknown): PrivateNote => note(reply, 'note');
