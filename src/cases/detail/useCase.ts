/*
 * Keeps the state behind the screen of one death and offers what can be done there. Gaining focus
 * opens the interviewer's database and `load` puts the records into `shown`; a lock, a sync or a
 * returning network goes through `refresh`, which clears them or reads them again. A death is
 * addressed by `deathId` or `clientDeathId`, and once a registration has become a case the route
 * is replaced by that of the case. Reads take time, so they carry a check against `visits` and
 * drop their result when the screen has turned elsewhere meanwhile.
 */
import { useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import type { ScrollViewInstance } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { errorText } from '../../kit/errorText';
import { useShell } from '../../kit/shellContext';
import { usePush } from '../../kit/usePush';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import type { AccountRecord } from '../../model/account';
import type { CaseAction } from '../../model/cases';
import type { StoreHandle } from '../../model/storeHandle';
import { randomUUID } from '../../platform/crypto';
import { goBack } from '../../shell/goBack';
import { openInterviewerDb, unlockedDb } from '../../store/db/interviewerDb';
import { draftForCase } from '../../store/drafts/draftLists';
import { type ActionForm, type CaseRecords, canFollowUp, canStart, formFor, isBegunElsewhere } from './caseActionRules';
import { type CaseRoute, useCaseActions } from './caseActions';
import { type LoadedCase, loadCase } from './caseLoading';

interface Shown extends CaseRecords {
  /** Of which account and death this is. */
  identity: string;
  /**
   * Set before the records are read, and gone again when the database is locked.
   */
  db?: StoreHandle | undefined;
  actions: CaseAction[];
  /** Why the server did not take the registration. */
  refusal?: LoadedCase['refusal'];
  /**
   * Also true after a failed read, so that the screen stops waiting and `refresh` may try again.
   */
  loaded: boolean;
  /** The registration has become this case meanwhile. */
  sentAs?: LoadedCase['sentAs'];
}

const nothing = (identity = ''): Shown => ({ identity, actions: [], loaded: false });

export function useCase(account: AccountRecord, route: CaseRoute) {
  const { user_id: userId } = account;
  const { deathId, clientDeathId, projectId } = route;
  const { lockVersion, offline } = useAppState();
  const { recount } = useShell();
  const router = useRouter();
  const push = usePush();
  // The position tells the two ids apart: user `u1` with client id `c1` gives `u1||c1`, with death
  // id `c1` it gives `u1|c1|`.
  const identity = [userId, deathId, clientDeathId].join('|');
  const [shown, setShown] = useState(nothing);
  const [form, setForm] = useState<ActionForm>();
  const [message, setMessage] = useState('');
  const [busy, setBusy] = useState(false);
  /** Steps whenever the screen turns to something else; late results of before are dropped. */
  const visits = useRef(0);
  const scroll = useRef<ScrollViewInstance>(null);
  // Keeps `refresh` from reading while another screen is in front; gaining focus reads anyway.
  const isFocused = useRef(false);

  // It stands under everything that can be pressed.
  useEffect(() => {
    if (message) scroll.current?.scrollToEnd({ animated: true });
  }, [message]);

  // Remembers the current visit and returns a check for later. Taken at visit 3, it turns false
  // when losing focus makes it 4, and stays false when coming back makes it 5.
  const watch = () => {
    const visit = visits.current;
    return () => visit === visits.current;
  };

  const { sentAs } = shown;
  const isWriting = form !== undefined;
  useEffect(() => {
    // What is being written down stays; it finds its case by itself.
    if (!sentAs || isWriting) return;
    const { project_id, death_id } = sentAs;
    // Replaced and not pushed, so that going back does not land on the old address, which would
    // only lead here again.
    router.replace({ pathname: '/case', params: { userId, projectId: project_id, deathId: death_id } });
  }, [sentAs, isWriting, router, userId]);

  const load = useCallback(
    async (db: StoreHandle, isCurrent: () => boolean) => {
      const { isConflict, ...records } = await loadCase(userId, db, { deathId, clientDeathId, projectId });
      if (!isCurrent()) return;
      // Only `sentAs` is taken over. The other records stay as they are, so an open form keeps
      // what it was opened with until the route changes.
      if (records.sentAs) return setShown((before) => ({ ...before, sentAs: records.sentAs }));
      setShown({ identity, db, ...records, loaded: true });
      void recount();
      if (isConflict) setMessage(t('draftConflictNotice'));
    },
    [userId, deathId, clientDeathId, projectId, identity, recount],
  );

  // Without an unlocked database everything shown is taken away. `shown.loaded` keeps the run at
  // mounting from reading a second time beside the focus effect.
  const refresh = useStableCallback(() => {
    const db = unlockedDb(userId);
    if (!db) setShown(nothing());
    else if (isFocused.current && shown.loaded) {
      // It may have been sent by now, or refused.
      setMessage((before) => (before === t('queued') ? '' : before));
      // A failed re-read is ignored, and the records already shown stay.
      load(db, watch()).catch(() => {});
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a lock takes what is shown away, a sync may have changed it
  useEffect(refresh, [refresh, lockVersion]);
  const waitsForNetwork = isBegunElsewhere(shown);
  // Runs when the need arises while online and when the network returns. It depends on the two
  // flags alone, so a read that leaves `waitsForNetwork` true does not start the next one.
  useEffect(() => {
    if (waitsForNetwork && !offline) refresh();
  }, [refresh, waitsForNetwork, offline]);

  useFocusEffect(
    useCallback(() => {
      visits.current += 1;
      isFocused.current = true;
      const visit = visits.current;
      const isCurrent = () => visit === visits.current;
      // Coming back to the same death keeps its records in view while they are read again; another
      // death starts empty.
      setShown((before) => (before.identity === identity ? before : nothing(identity)));
      setForm(undefined);
      setMessage('');
      setBusy(false);
      async function show(): Promise<void> {
        try {
          const db = await openInterviewerDb(userId);
          if (!isCurrent()) return;
          setShown((before) => ({ ...before, db }));
          await load(db, isCurrent);
        } catch (error) {
          if (!isCurrent()) return;
          setMessage(errorText(error));
          setShown((before) => ({ ...before, loaded: true }));
        }
      }
      void show();
      return () => {
        isFocused.current = false;
        // This also runs when the route or the user changes under a focused screen, so reads for
        // the previous death are dropped as well.
        visits.current += 1;
      };
    }, [userId, identity, load]),
  );

  const leave = () => goBack(router, account);
  const closeForm = () => setForm(undefined);
  const host = { route, db: shown.db, records: shown, form, busy, setBusy, setMessage, closeForm, watch, load, leave };
  const actions = useCaseActions(host);

  /** With an action, that one is corrected. */
  function openForm(kind: CaseAction['kind'], action?: CaseAction): void {
    if (!canFollowUp(shown)) {
      setMessage(t('caseActionsUnavailable'));
      return;
    }
    setForm(formFor(kind, action));
    setMessage('');
  }

  async function openInterview(): Promise<void> {
    // Taken before the lookup, so that no form is pushed if the user has left the screen by the
    // time the draft is found.
    const isCurrent = watch();
    // What the screen shows may be older than an interview that was left just now. A second one would replace it.
    const draft = shown.db ? await draftForCase(shown.db, { deathId, clientDeathId }) : shown.draft;
    if (!isCurrent()) return;
    const records = { ...shown, draft };
    // The lookup may show that the interview was finished meanwhile. The screen then takes over
    // the fresh draft and says why it does not open it.
    if (!canStart(records) || draft?.completed === 1) {
      setShown(records);
      setMessage(t('caseActionsUnavailable'));
      return;
    }
    // The case goes before the registration, and the route's `projectId` is the last resort. An
    // existing draft keeps its id and is continued; otherwise a new id begins a new one.
    const place = shown.found ?? shown.registration;
    push({
      pathname: '/form',
      params: {
        userId,
        draftId: draft?.id ?? randomUUID(),
        projectId: place?.project_id ?? projectId ?? '',
        ...(place?.site_id && { siteId: place.site_id }),
        ...(place?.org_unit_id && { orgUnitId: place.org_unit_id }),
        ...(deathId ? { deathId } : { clientDeathId: clientDeathId ?? '' }),
      },
    });
  }

  function startInterview(): void {
    setBusy(true);
    openInterview()
      .catch((error: unknown) => setMessage(errorText(error)))
      .finally(() => setBusy(false));
  }

  const editRegistration = () =>
    push({ pathname: '/register', params: { userId, clientDeathId: clientDeathId ?? '' } });

  return { scroll, shown, form, setForm, message, busy, actions, openForm, startInterview, editRegistration };
}

export type CaseView = ReturnType<typeof useCase>;
