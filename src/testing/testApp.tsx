// Opens pages in a running app, without the frame around its screens, for tests that go from screen to screen.
import { waitFor } from '@testing-library/react';
import { Stack } from 'expo-router';
import { AppStateProvider } from '../app-state/AppStateProvider';
import { type AppState, useAppState } from '../app-state/appState';
import type { SyncServices } from '../app-state/services';
import { ToastProvider } from '../kit/toasts';
import { openPages, type TestPages } from './testPages';

/** As it was rendered last. */
let app: AppState | undefined;

function Screens() {
  app = useAppState();
  return app.ready ? <Stack screenOptions={{ headerShown: false, animation: 'none' }} /> : null;
}

/** Nothing syncs by itself; a request may still tell of another access. */
const services: Partial<SyncServices> = {
  reconcileReferenceAccess: async () => undefined,
  rememberCollectionGate: async () => undefined,
};

const Layout = () => (
  <AppStateProvider services={services as SyncServices}>
    <ToastProvider>
      <Screens />
    </ToastProvider>
  </AppStateProvider>
);

function runningApp(): AppState {
  if (!app?.ready) throw new Error('The app has not started');
  return app;
}

/** Resolves once the accounts are read; the result gives the app's latest state. */
export async function openApp(pages: TestPages, location: string): Promise<() => AppState> {
  app = undefined;
  openPages({ _layout: Layout, ...pages }, location);
  await waitFor(runningApp);
  return runningApp;
}
