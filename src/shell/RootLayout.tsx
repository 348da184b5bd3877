/** Holds every phone screen: what all of them share, and the frame around them in its fixed order. */
import { Stack } from 'expo-router';
import { StatusBar } from 'expo-status-bar';
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { canGoOnline } from '../accounts/accounts';
import { AppStateProvider } from '../app-state/AppStateProvider';
import { useAppState } from '../app-state/appState';
import type { SyncServices } from '../app-state/services';
import { useKeyboardInset } from '../kit/phone/keyboard';
import { useWhoWebTheme } from '../kit/theme/formTheme';
import { useTheme } from '../kit/theme/theme';
import { ToastProvider } from '../kit/toasts';
import { physicalScreen } from '../platform/build';
import { lockPortrait } from '../platform/screen';
import { installPerformanceTelemetryLifecycle } from '../server/telemetry';
import { syncNotificationTaskRegistration } from './background/notificationTask';
import { applyScreenCaptureBlock } from './background/screenCapture';
import { useDemoDocumentTitle } from './documentTitle';
import { ClockWarning } from './gates/ClockWarning';
import { NativeIcd11DorisFirstLaunchGate } from './gates/FirstLaunchGate';
import { LockWarning } from './gates/LockWarning';
import { NativeCollectionGate } from './gates/NativeCollectionGate';
import NativeTermsGate from './gates/NativeTermsGate';
import { SplashHold } from './gates/SplashHold';
import { TelemetryPrompt } from './gates/TelemetryPrompt';
import { ModeBanner } from './ModeBanner';
import type { RouteParams } from './navigation';
import { ScreenFailure } from './ScreenFailure';
import { ShellHeader } from './ShellHeader';
import { ShellRoot } from './ShellRoot';
import { ShellTabs } from './ShellTabs';

/** A screen whose shorter side is at least this long may be turned. */
const TABLET_SIDE = 600;

/**
 * Takes the shorter side, so the way the device is held does not matter: 800 by 360 gives 360 and
 * is locked, 1280 by 800 gives 800 and may turn, as does exactly 600. A failed lock is ignored,
 * since the app also works turned.
 */
function keepSmallScreensUpright(): void {
  const { width, height } = physicalScreen();
  if (Math.min(width, height) < TABLET_SIDE) lockPortrait().catch(() => {});
}

/**
 * The order of nesting matters: `ActivityRoot` is a component of its own because it reads app
 * state, which is available only below `AppStateProvider`. The hooks called here run above that
 * provider and must do without it.
 */
export function RootLayout({ services }: { services: SyncServices }) {
  const { mode } = useTheme();
  useWhoWebTheme();
  useDemoDocumentTitle();
  // These three effects run once on mount. They are passed as they are, so a function returned by
  // one of them serves as its cleanup.
  useEffect(applyScreenCaptureBlock, []);
  useEffect(installPerformanceTelemetryLifecycle, []);
  useEffect(keepSmallScreensUpright, []);
  return (
    <View style={sheet.fill}>
      <SafeAreaProvider>
        <AppStateProvider services={services}>
          <SplashHold />
          <StatusBar style={mode === 'dark' ? 'light' : 'dark'} />
          <ToastProvider>
            <ShellRoot>
              <NativeIcd11DorisFirstLaunchGate>
                <ActivityRoot />
              </NativeIcd11DorisFirstLaunchGate>
            </ShellRoot>
          </ToastProvider>
        </AppStateProvider>
      </SafeAreaProvider>
    </View>
  );
}

/**
 * Kept outside the component, so that the warning comes once per run of the app and not again with
 * each change of accounts or remount.
 */
let taskFailureReported = false;

/** The background task runs as long as some account could have news. */
function useNotificationTask(): void {
  const { ready, accounts } = useAppState();
  useEffect(() => {
    // Until the state is ready the list may still be empty, and `some` on an empty list is false:
    // the task would be registered as not needed.
    if (!ready) return;
    // Runs again when the accounts change, and passes false too, so that losing the last account
    // that can go online is also made known.
    syncNotificationTaskRegistration(accounts.some(canGoOnline)).catch(() => {
      if (taskFailureReported) return;
      taskFailureReported = true;
      // biome-ignore lint/suspicious/noConsole: nothing that the user could do anything about
      console.warn('Background notification polling could not be configured.');
    });
  }, [ready, accounts]);
}

/**
 * Lays out the frame from top to bottom. The terms gate encloses the screens only, so header,
 * warnings and tabs stay outside it. Around each screen the failure boundary is the outer layer,
 * so that it also catches an error thrown by the collection gate.
 */
function ActivityRoot() {
  const { activity, ready } = useAppState();
  const { ui } = useTheme();
  // The inset becomes bottom padding of the whole frame, which lifts the tabs along with the
  // screen.
  const [keyboardInset, recheckKeyboard] = useKeyboardInset();
  useNotificationTask();
  return (
    <View
      style={[sheet.fill, { paddingBottom: keyboardInset, backgroundColor: ui.page }]}
      // Sees every touch and takes none.
      onStartShouldSetResponderCapture={() => {
        // The capture phase goes from the outermost view inwards, so this one place learns of a
        // touch before the button under it does.
        activity();
        recheckKeyboard();
        // True would make this view the responder, and the controls below would no longer get
        // their presses.
        return false;
      }}
    >
      <ShellHeader />
      <ClockWarning />
      <LockWarning />
      <ModeBanner />
      <NativeTermsGate>
        <Stack
          screenOptions={{ headerShown: false, animation: 'none', contentStyle: { backgroundColor: ui.page } }}
          screenLayout={({ children, route }) => (
            <ScreenFailure>
              <NativeCollectionGate routeName={route.name} params={route.params as RouteParams | undefined}>
                {children}
              </NativeCollectionGate>
            </ScreenFailure>
          )}
        />
      </NativeTermsGate>
      <ShellTabs />
      {ready && <TelemetryPrompt />}
    </View>
  );
}

const sheet = StyleSheet.create({ fill: { flex: 1 } });
