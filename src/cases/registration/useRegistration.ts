import { useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { LayoutChangeEvent, ScrollViewInstance } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { useAccount } from '../../app-state/useAccount';
import { useToast } from '../../kit/toasts';
import { useLeaveGuard } from '../../kit/useLeaveGuard';
import type { AccountRecord } from '../../model/account';
import { lifecycle, onLifecycle } from '../../platform/lifecycle';
import { goBack } from '../../shell/goBack';
import { isUnlocked } from '../../store/db/interviewerDb';
import { holdDraftOpen } from '../../store/drafts/openDrafts';
import { createRegistrationActions, type RegistrationActions, type RegistrationHost } from './registrationActions';
import { hasContent } from './registrationFields';
import { createRegistrationSession, type RegistrationRoute, type RegistrationSession } from './registrationSession';
import type { RegistrationState } from './registrationState';

/** What the parts of the form are given. It is stable, so that a part renders only when its own piece changes. */
export interface RegistrationForm {
  session: RegistrationSession;
  actions: RegistrationActions;
}

/** `pick` gives a member of the state or a plain value. */
export function usePiece<Piece>({ session }: RegistrationForm, pick: (state: RegistrationState) => Piece): Piece {
  const read = () => pick(session.view());
  return useSyncExternalStore(session.subscribe, read, read);
}

export const useFormOff = (form: RegistrationForm): boolean =>
  usePiece(form, ({ readOnly, saving }) => readOnly || saving);

/** Ties one visit to the form to the screen: what the user looks at, locks, and the way out. */
export function useRegistration(account: AccountRecord, route: RegistrationRoute) {
  const { user_id: userId } = account;
  const { lockVersion, offline, onBeforeLock, holdRefresh } = useAppState();
  const router = useRouter();
  const { show } = useToast();
  const scroll = useRef<ScrollViewInstance>(null);
  const informantTop = useRef(0);
  const [isFocused, setFocused] = useState(false);
  const [isActive, setActive] = useState(() => lifecycle() === 'active');
  const isInFront = isFocused && isActive;

  const current = useAccount(userId);
  const latest = useRef({ account: current, router, isInFront });
  useEffect(() => {
    latest.current = { account: current, router, isInFront };
  });

  const [form] = useState((): RegistrationForm => {
    const params = (more: Record<string, string | undefined>) => ({ userId, ...more });
    const exits: RegistrationHost['exits'] = {
      back(said) {
        goBack(latest.current.router, latest.current.account ?? account);
        if (said) show({ kind: 'success', text: said, detail: said });
      },
      deaths(said, practiceId) {
        show({ kind: 'success', text: said });
        const hasList = latest.current.account?.registered_deaths_access === true;
        latest.current.router.dismissTo({
          pathname: '/worklist',
          params: params(hasList ? { registeredMine: '1', ...(practiceId && { projectId: practiceId }) } : {}),
        });
      },
      interview({ projectId, siteId, orgUnitId }, draftId, clientDeathId) {
        const place = { projectId, siteId, ...(orgUnitId && { orgUnitId }) };
        const more = { ...place, draftId, ...(clientDeathId && { clientDeathId }) };
        latest.current.router.replace({ pathname: '/form', params: params(more) });
      },
    };
    const made = createRegistrationSession(userId, route, () => latest.current.account?.collection_access === true);
    const host: RegistrationHost = {
      exits,
      isInFront: () => latest.current.isInFront && latest.current.account !== undefined && isUnlocked(userId),
      showMessage: () => setTimeout(() => scroll.current?.scrollToEnd({ animated: true })),
      showInformant: () => setTimeout(() => scroll.current?.scrollTo({ y: informantTop.current, animated: false })),
    };
    return { session: made, actions: createRegistrationActions(made, host) };
  });
  const { session, actions } = form;

  useFocusEffect(
    useCallback(() => {
      setFocused(true);
      return () => {
        setFocused(false);
        void actions.turnAway();
      };
    }, [actions]),
  );
  useEffect(
    () =>
      onLifecycle((next) => {
        setActive(next === 'active');
        if (next !== 'active') void actions.turnAway();
      }),
    [actions],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: read anew after a lock and when the network comes back
  useEffect(() => {
    if (isInFront) void session.load();
  }, [session, isInFront, lockVersion, offline]);
  useEffect(() => onBeforeLock(session.beforeLock), [onBeforeLock, session]);
  // With nothing entered, new terms come first: they would allow one more registration.
  const isBegun = usePiece(
    form,
    ({ fields, consent, saving }) => hasContent(fields) || consent !== undefined || saving,
  );
  // Whoever only registers deaths can send none until then, so the news comes at once. What was typed for a new one is kept,
  // and with it the consent, but not a consent alone.
  const collects = current?.collection_access === true;
  const goesOn = usePiece(
    form,
    ({ fields, saving }) => collects || saving || !hasContent(fields) || session.hasUnsavedWork(),
  );
  useEffect(() => (isBegun && goesOn ? holdRefresh() : undefined), [isBegun, goesOn, holdRefresh]);
  const projectId = usePiece(form, (state) => state.projectId);
  useEffect(
    () => (isBegun && projectId ? holdDraftOpen(session.clientDeathId(), projectId) : undefined),
    [isBegun, projectId, session],
  );

  const guard = useLeaveGuard(true);
  const [leaving, setLeaving] = useState<{ proceed: () => void }>();
  useEffect(() => {
    guard.holds.current = () => session.hasUnsavedWork() && isUnlocked(userId);
    guard.handler.current = (proceed) => setLeaving({ proceed });
  }, [guard, session, userId]);

  return {
    form,
    scroll,
    onInformantLayout: ({ nativeEvent }: LayoutChangeEvent) => {
      informantTop.current = nativeEvent.layout.y;
    },
    isInFront,
    /** The user is on the way out, with changes that nobody has saved. */
    leaving: leaving && { discard: leaving.proceed, stay: () => setLeaving(undefined) },
  };
}
