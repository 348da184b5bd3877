/** Which columns the user has shown or hidden. All users of a browser share them. */
import { isRecord } from '../../lib/guards';
import { quietly } from '../../lib/quietly';
import { browserLocalStore } from '../../platform/pageStorage';
import type { ColumnChoices } from './dataQuery';

const KEY = 'tamsel.data.columns.v1';

export function readColumnChoices(): ColumnChoices {
  const stored: unknown = quietly(() => JSON.parse(browserLocalStore()?.getItem(KEY) ?? ''));
  return isRecord(stored) ? stored : {};
}

export const writeColumnChoices = (choices: ColumnChoices): void =>
  quietly(() => browserLocalStore()?.setItem(KEY, JSON.stringify(choices)));
