import { useEffect, useState } from 'react';
import type { ChipOption } from '../../cases/filters/filterFields';
import { browserErrorText } from '../../kit/browserErrorText';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import type { Transport } from '../adminRequest';
import { GRID_ROLES, type GridRole, type GridRowChange, type GridUser, primaryUnit, rolesAt } from './userRecords';
import { getGridUser, saveGridRow } from './userRequests';

export const WHOLE_PROJECT = 'project';

/** "Edit" turns into "Save" under the pointer. */
const DOUBLE_CLICK_MS = 500;

export const isOrgUnit = (place: string): boolean => place.startsWith('unit:');

export interface GridEdit {
  roles: readonly GridRole[];
  /** Ticked or unticked here, if only back again: the server may know the role from a save whose reply was lost. */
  decided: readonly GridRole[];
  name: string;
  phone: string;
  active: boolean;
  /** Empty keeps the current cadre. */
  cadre: string;
  /** None once something was changed. */
  openedAt?: number | undefined;
}

/** A save names every role at the place, so those that weren't decided on here are sent as they are `now`. */
function gridRowChange(user: GridUser, now: GridUser, projectId: string, place: string, edit: GridEdit): GridRowChange {
  const current = rolesAt(now, place);
  const name = edit.name.trim();
  const phone = edit.phone.trim();
  return {
    project_id: projectId,
    unit: place,
    roles: GRID_ROLES.filter((role) => (edit.decided.includes(role) ? edit.roles : current).includes(role)),
    ...(name !== user.name && { name }),
    ...(phone !== (user.phone ?? '') && { phone }),
    ...(edit.active !== user.active && { active: edit.active }),
    // A cadre chosen at a unit stays in the editor, unseen, when another place is chosen.
    ...(edit.cadre !== '' && isOrgUnit(place) && { cadre_id: edit.cadre }),
  };
}

export interface GridRowInput {
  user: GridUser;
  project: string;
  places: readonly ChipOption[];
  request: Transport;
  onSaved: (user: GridUser) => void;
}

/** What each record's row holds: it is mounted anew when the window grows or shrinks between table and cards. */
const heldByRow = new WeakMap<GridUser, { place: string; edit: GridEdit | undefined; notes: string[] }>();

/** What was changed in the rows and not saved, by account; the latest change is the last. */
const unsaved = new Map<string, GridEdit>();
export const unsavedEdits = (): GridEdit[] => [...unsaved.values()];

export function useGridRow({ user, project, places, request, onSaved }: GridRowInput) {
  const home = primaryUnit(user, WHOLE_PROJECT);
  const held = heldByRow.get(user);
  const [place, setPlace] = useState(held?.place ?? home);
  const placeName = places.find(({ key }) => key === place)?.label ?? place;
  const [edit, setEdit] = useState(held?.edit);
  const [notes, setNotes] = useState(held?.notes ?? []);
  useEffect(() => void heldByRow.set(user, { place, edit, notes }), [user, place, edit, notes]);
  const saving = useAction();
  useEffect(() => {
    if (!edit || edit.openedAt !== undefined) return;
    unsaved.set(user.user_id, edit);
    return () => void unsaved.delete(user.user_id);
  }, [user.user_id, edit]);

  const change = (patch: Partial<GridEdit>) =>
    setEdit((before) => before && { ...before, ...patch, openedAt: undefined });
  function restart(next?: GridEdit) {
    setPlace(home);
    setEdit(next);
    saving.setMessage('');
  }

  return {
    place,
    placeName,
    edit,
    roles: edit?.roles ?? rolesAt(user, place),
    notes,
    saving: saving.busy,
    error: saving.message,
    change,
    start() {
      const { name, phone, active } = user;
      const roles = rolesAt(user, home);
      restart({ roles, decided: [], name, phone: phone ?? '', active, cadre: '', openedAt: performance.now() });
    },
    cancel: () => restart(),
    choosePlace(key: string) {
      const saved = rolesAt(user, place);
      const isSame = edit?.roles.length === saved.length && saved.every((role) => edit.roles.includes(role));
      if (!isSame) setNotes([t('usersGridPlaceLeft', { place: placeName })]);
      setPlace(key);
      change({ roles: rolesAt(user, key), decided: [] });
    },
    toggleRole(role: GridRole) {
      const { roles = [], decided = [] } = edit ?? {};
      change({
        roles: roles.includes(role) ? roles.filter((other) => other !== role) : [...roles, role],
        decided: [...decided, role],
      });
    },
    save: () =>
      saving.attempt(async () => {
        if (!edit) return;
        // The second click of a double click would close the editor again.
        if (edit.openedAt !== undefined && performance.now() - edit.openedAt < DOUBLE_CLICK_MS) return;
        setNotes([]);
        const now = (await getGridUser(request, project, user)) ?? user;
        const result = await saveGridRow(request, user.user_id, gridRowChange(user, now, project, place, edit));
        setNotes([
          ...(result.invited ? [t('usersGridInvited')] : []),
          ...(result.enrolment_email === 'sent' ? [t('usersGridEnrolmentSent')] : []),
          ...(result.warnings ?? []),
        ]);
        // What was changed while this was on its way is not saved yet.
        setEdit((now) => (now === edit ? undefined : now));
        onSaved(result.user);
      }, browserErrorText),
  };
}

export type GridRowState = ReturnType<typeof useGridRow>;
