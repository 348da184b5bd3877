/*
 * Keeps a map from unit id to the state of that unit: waiting, failed or loaded. `toggle` removes
 * an open unit with those below it; otherwise it stores a waiting entry, asks for the unit's
 * people and swaps that entry for the outcome.
 */
import { useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { t } from '../../language/i18n';
import { isMissing } from '../../model/errors';
import type { Transport } from '../adminRequest';
import { getUnitPeople } from './api';
import { dropUnitAndBelow, isOpen, type OpenedUnit, type OpenedUnits } from './orgModel';

const failureText = (error: unknown) => (isMissing(error) ? t('orgUnitNotAllowed') : browserErrorText(error));

export function useOpenedUnits(request: Transport | undefined) {
  const [opened, setOpened] = useState<OpenedUnits>(new Map());

  async function toggle(unitId: string): Promise<void> {
    if (isOpen(opened.get(unitId))) return setOpened((before) => dropUnitAndBelow(before, unitId));
    if (!request) return;
    // The object also identifies its request. If the unit is closed and opened again, the map
    // holds a different object, and the older reply is ignored.
    const waiting: OpenedUnit = { loading: true, error: '' };
    setOpened((before) => new Map(before).set(unitId, waiting));
    // Both handlers return an entry, so a rejected request ends as an error text in the map.
    const settled: OpenedUnit = await getUnitPeople(request, unitId).then(
      (detail) => ({ loading: false, error: '', detail }),
      (error) => ({ loading: false, error: failureText(error) }),
    );
    // The reply is stale if the unit was closed meanwhile.
    setOpened((before) => (before.get(unitId) === waiting ? new Map(before).set(unitId, settled) : before));
  }

  return { opened, toggle };
}
