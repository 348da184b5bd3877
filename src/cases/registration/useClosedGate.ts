import { useEffect, useState } from 'react';
import { useAppState } from '../../app-state/appState';
import { type ClosedGate, closedFor } from '../../sync/reference/collectionGate';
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
    const show = (found?: ClosedGate) => current && setGate(found);
    const targets = mode === 'server' ? [] : targetsOf(places, projectId);
    if (db) closedFor(db, targets).then(show, () => show());
    else show();
    return () => {
      current = false;
    };
  }, [db, places, projectId, mode, lockVersion]);
  return gate;
}
