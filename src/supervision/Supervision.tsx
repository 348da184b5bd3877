/** The phone's supervision screen. */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useMemo, useRef } from 'react';
import type { ScrollViewInstance } from 'react-native';
import { useAppState } from '../app-state/appState';
import { createNativeWorkspaceTransport } from '../coding/nativeTransport';
import { errorText } from '../kit/errorText';
import { Notice } from '../kit/phone/phoneLists';
import { Screen } from '../kit/phone/ui';
import { useLeaveGuard } from '../kit/useLeaveGuard';
import { t } from '../language/i18n';
import { useStableCallback } from '../lib/useStableCallback';
import { routeParam, SUPERVISOR_EDIT, SUPERVISOR_REVISION_ROUTE } from '../shell/navigation';
import { useReturns } from '../shell/useReturns';
import { SupervisionList } from './SupervisionList';
import type { SupervisionHost } from './supervisionHost';

/**
 * Without a user there is no host, and the screen then shows no list. The memo matters because the
 * detail view and the duplicate form use `request` as a load dependency, so a new host on each
 * render would make them load again.
 */
function usePhoneHost(userId: string | undefined): SupervisionHost | undefined {
  const push = useStableCallback(useRouter().push);
  return useMemo<SupervisionHost | undefined>(() => {
    if (!userId) return undefined;
    return {
      request: createNativeWorkspaceTransport(userId),
      errorText,
      // `by` tells the registration screen that a supervisor is editing.
      openDeathEdit: (deathId) => push({ pathname: '/register', params: { userId, deathId, by: SUPERVISOR_EDIT } }),
      openInterviewEdit: ({ draft_id: draftId, va_sid: vaSid, project_id: projectId, site_id: siteId }) =>
        push({ pathname: SUPERVISOR_REVISION_ROUTE, params: { userId, draftId, vaSid, projectId, siteId } }),
      consentWithdrawal: false,
    };
  }, [userId, push]);
}

export function Supervision() {
  const { offline } = useAppState();
  const host = usePhoneHost(routeParam(useLocalSearchParams(), 'userId'));
  // This serves as the list's key, so a new value mounts the list afresh and discards its old
  // state, including data that an edit on another screen may have changed.
  const returns = useReturns();
  const scroll = useRef<ScrollViewInstance>(null);
  // Shared with the list. While it is undefined there is no detail to close and leaving is not
  // held up.
  const closeDetail = useRef<() => void>(undefined);
  const { handler, holds } = useLeaveGuard();
  // Both functions read `closeDetail` when they are called, not when the effect runs, so they need
  // no update when a detail opens or closes.
  useEffect(() => {
    holds.current = () => closeDetail.current !== undefined;
    handler.current = () => closeDetail.current?.();
  }, [handler, holds]);

  return (
    <Screen title={t('homeBlockSupervisor')} scrollRef={scroll}>
      {offline && <Notice tone="warning">{t('supervisionNeedsConnection')}</Notice>}
      {host && (
        <SupervisionList
          key={returns}
          host={host}
          closeDetail={closeDetail}
          scrollToTop={() => scroll.current?.scrollTo({ y: 0, animated: false })}
        />
      )}
    </Screen>
  );
}
