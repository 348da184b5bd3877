import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { AppStateContext } from '../../app-state/appState';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { t } from '../../language/i18n';
import { useStore } from '../../lib/createStore';
import { showLanguage } from '../../platform/screen';
import { getLocalStationLaunchToken } from '../../server/api';
import { startNetworkWatch, useIsOffline } from '../../server/network';
import { BrowserStateContext } from './appState';
import { browserTraces } from './browserTraces';
import { createSessionStore } from './sessionStore';

const nothing = () => {};

/** For components shared with the phone: a browser has no enrolled accounts and no store to lock or sync. */
const NO_DEVICE = {
  device: undefined,
  accounts: [] as never[],
  standaloneAvailable: false,
  slot: 'active',
  uiLocaleChosen: true,
  lockVersion: 0,
  lockWarning: false,
  errorBlocking: false,
  backgroundError: undefined,
  lockNow: async () => true,
  switchSlot: async () => false,
  syncAccount: () => Promise.reject(new Error('no_local_store')),
  holdRefresh: () => nothing,
  dataChanged: nothing,
  postponeTerms: async () => {},
  clearError: nothing,
  dismissBackgroundError: nothing,
  activity: nothing,
  unlocked: nothing,
} as const;

export function AppStateProvider({ children }: { children?: ReactNode }) {
  const [store] = useState(() => createSessionStore(browserTraces));
  const view = useStore(store);
  const offline = useIsOffline();
  // A local station has its server on the same computer, and needs no network.
  useEffect(() => (getLocalStationLaunchToken() ? undefined : startNetworkWatch()), []);
  useEffect(() => store.start(), [store]);
  useEffect(() => showLanguage(view.uiLocale), [view.uiLocale]);

  const state = useMemo(() => ({ ...NO_DEVICE, ...view, ...store.operations, offline }), [view, store, offline]);
  return (
    <AppStateContext value={state}>
      <BrowserStateContext value={state}>{children}</BrowserStateContext>
      {view.filesAtSignOut !== undefined && (
        <ConfirmDialog
          destructive
          title={t('webAttachmentsSignOutTitle')}
          message={t('webAttachmentsSignOutMessage', { count: view.filesAtSignOut })}
          confirmLabel={t('signOut')}
          onConfirm={() => store.answerSignOut(true)}
          onCancel={() => store.answerSignOut(false)}
        />
      )}
    </AppStateContext>
  );
}
