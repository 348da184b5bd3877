import { useEffect, useState } from 'react';
import { useAppState } from '../app-state/appState';
import { type ClosedGate, checkCollectionGate } from '../sync/collectionGate';
import { targetsOf } from './registrationPlaces';
import { type RegistrationForm, usePiece } from './useRegistration';

/** Why nothing can be registered at any place of the project; nothing while one is open. */
export function useClosedGate(form: RegistrationForm): ClosedGate | undefined {
  const { mode } = form.session;
  const db = usePiece(form, (state) => state.db);
  const places = usePiece(form, (state) => state.places);
  const projectId = usePiece(form, (state) => state.projectId);
  const { lockVersion } = useAppState();
  const [gate, setGate] = useState<ClosedGate>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the rules may have changed with the data
  useEffect(() => {
    let current = true;
    async function check(): Promise<ClosedGate | undefined> {
      let first: ClosedGate | undefined;
      if (!db || mode === 'server') return undefined;
      for (const { siteId, orgUnitId } of targetsOf(places, projectId)) {
        const verdict = await checkCollectionGate(db, projectId ?? '', siteId, orgUnitId);
        if (verdict.open || !current) return undefined;
        first ??= verdict;
      }
      return first;
    }
    const show = (found?: ClosedGate) => current && setGate(found);
    check().then(show, () => show());
    return () => {
      current = false;
    };
  }, [db, places, projectId, mode, lockVersion]);
  return gate;
}
