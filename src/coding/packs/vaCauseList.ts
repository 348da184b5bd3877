import pack from './vaCauseList.generated.json';

/** The code columns are display text, never parsed. */
type VaCauseRow = Record<'group' | 'va_code' | 'title' | 'icd10' | 'icd11' | 'footnote' | 'note', string>;

export type VaCauseListPack = { schema: number; source: string; content_sha256: string; rows: VaCauseRow[] };

/** The causes of the WHO 2022 verbal autopsy list, in its order. */
export const vaCauseList: VaCauseListPack = pack;
