// The native modules of React Native and of its community libraries.
import { type Alert, deviceEvent, globals, host, lenient, nothing, phone } from './phone';
import { measuring, SCREEN, WINDOW_METRICS } from './views';
import { workletModules } from './worklets';

const WARNING_LEVEL = 2;
const SILENT_MODULES =
  `NativeReactNativeFeatureFlagsCxx DeviceEventManager HeadlessJsTaskSupport SoundManager Networking
  FileReaderModule WebSocketModule ShareModule Clipboard Vibration ToastAndroid RNSModule RNCTimePicker
  RNCMaterialDatePicker RNCMaterialTimePicker RNSVGSvgViewModule RNSVGRenderableModule`.split(/\s+/);

const startedAt = Date.now();
const size = { ...SCREEN, scale: 2, fontScale: 1, densityDpi: 320 };
const pixels = { ...size, width: size.width * size.scale, height: size.height * size.scale };

const constants = (values: object) => ({ getConstants: () => values });
const answers = (value: unknown) => (done: (value: unknown) => void) => done(value);

const modules = {
  ...Object.fromEntries(SILENT_MODULES.map((name) => [name, {}])),
  ...workletModules,
  PlatformConstants: constants({
    isTesting: false,
    reactNativeVersion: { major: 0, minor: 88, patch: 2 },
    Version: 31,
    Release: '12',
    Model: 'Phone',
    Brand: 'Test',
    uiMode: 'normal',
  }),
  DeviceInfo: constants({
    Dimensions: { window: size, screen: size, windowPhysicalPixels: pixels, screenPhysicalPixels: pixels },
    isEdgeToEdge: true,
  }),
  SourceCode: constants({ scriptURL: 'assets://index.android.bundle' }),
  AppState: { ...constants({ initialAppState: 'active' }), getCurrentAppState: answers({ app_state: 'active' }) },
  I18nManager: constants({ isRTL: false, doLeftAndRightSwapInRTL: true }),
  StatusBarManager: constants({ HEIGHT: WINDOW_METRICS.insets.top }),
  BlobModule: constants({ BLOB_URI_SCHEME: 'content', BLOB_URI_HOST: null }),
  Appearance: { getColorScheme: () => 'light' },
  IntentAndroid: { getInitialURL: async () => null, openURL: async () => {} },
  ImageLoader: { getSize: async () => ({ width: 800, height: 600 }) },
  AccessibilityInfo: {
    isTouchExplorationEnabled: answers(false),
    isReduceMotionEnabled: answers(false),
    isHighTextContrastEnabled: answers(false),
  },
  DialogManagerAndroid: {
    ...constants({
      buttonClicked: 'buttonClicked',
      dismissed: 'dismissed',
      buttonPositive: -1,
      buttonNegative: -2,
      buttonNeutral: -3,
    }),
    showAlert: (alert: Alert, _failed: unknown, answer: Alert['answer']) => phone.alerts.push({ ...alert, answer }),
  },
  RNCSafeAreaContext: constants({ initialWindowMetrics: WINDOW_METRICS }),
  RNCDatePicker: {
    open: async ({ value }: { value: number }) => ({
      action: 'dateSetAction',
      timestamp: phone.pickedDate ?? value,
      utcOffset: 0,
    }),
    dismiss: async () => true,
  },
  NativePerformanceCxx: {
    now: () => Date.now() - startedAt,
    timeOrigin: () => startedAt,
    getSupportedPerformanceEntryTypes: () => [],
    getEventCounts: () => [],
    getSimpleMemoryInfo: () => ({}),
    getReactNativeStartupTiming: () => ({}),
  },
  NativeMicrotasksCxx: { queueMicrotask: (work: () => void) => host.queueMicrotask(work) },
  NativeIdleCallbacksCxx: {
    requestIdleCallback: (work: (deadline: IdleDeadline) => void) =>
      setTimeout(() => work({ didTimeout: false, timeRemaining: () => 50 })),
    cancelIdleCallback: (id: number) => clearTimeout(id),
  },
  NativeDOMCxx: measuring,
  NativeAnimatedModule: {
    startAnimatingNode: (_id: number, _node: number, _config: object, ended: (result: object) => void) =>
      setTimeout(() => ended({ finished: true })),
    getValue: (_node: number, done: (value: number) => void) => done(0),
  },
  ExceptionsManager: { reportException: ({ message }: Error) => host.fault(`exception: ${message}`) },
};

export function installReactNative(): void {
  Object.assign(globals, {
    RN$Bridgeless: true,
    RN$registerCallableModule: nothing,
    RN$handleException(error: Error & { componentStack?: string }) {
      host.fault(`uncaught: ${error?.stack ?? error}${error?.componentStack ?? ''}`);
      return true;
    },
    nativeLoggingHook: (text: string, level: number) => level >= WARNING_LEVEL && host.fault(`console: ${text}`),
    nativePerformanceNow: Date.now,
    nativeModuleProxy: Object.fromEntries(Object.entries(modules).map(([name, module]) => [name, lenient(module)])),
  });
}

export function becomeTablet(): void {
  const wide = { ...pixels, width: 1280 * size.scale };
  deviceEvent('didUpdateDimensions', { windowPhysicalPixels: wide, screenPhysicalPixels: wide });
}

export const startApp = (): void =>
  globals.RN$AppRegistry.runApplication('main', { rootTag: 11, initialProps: {}, fabric: true });
