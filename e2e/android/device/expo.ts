// The native half of the Expo modules.
import { EventEmitter, SharedObject } from './expoCore';
import { askPermission, granted, mediaModules } from './media';
import { networkModules } from './network';
import { globals, host, inAnotherApp, nativeError, phone } from './phone';
import { cacheFile, storageModules } from './storage';

const done = async () => {};
const position = async () => ({ coords: { latitude: 28.6, longitude: 77.2, accuracy: 8 }, timestamp: Date.now() });
const tasks = new Set<string>();

async function hideSplash() {
  phone.splashHidden = true;
}

/** The other app reads the file only once it is in front. */
const handOver = (uri: string) =>
  inAnotherApp(() => void phone.handedOver.push({ name: uri.split('/').at(-1) ?? '', bytes: host.files.read(uri) }));

async function share(uri: string) {
  if (!uri.startsWith('file://')) throw nativeError('ERR_SHARING_INVALID_ARGS', 'Only local file URLs are supported');
  await handOver(uri);
}

const GRANT_READ = 1;

async function startActivity(_action: string, { data, flags = 0 }: { data: string; flags?: number }) {
  if (!data.startsWith('content://') || !(flags & GRANT_READ)) host.fault(`another app may not read ${data}`);
  if (!phone.hasPdfViewer) throw nativeError('ERR_UNEXPECTED', 'android.content.ActivityNotFoundException');
  await handOver(data.replace('content://app', 'file://'));
}

function pickDocument({ copyToCacheDirectory }: { copyToCacheDirectory: boolean }) {
  if (copyToCacheDirectory) host.fault('the document picker copies on the main thread');
  const file = phone.handedOver.at(-1);
  if (!file) return { canceled: true, assets: null };
  const uri = cacheFile(`other app/${host.uuid()}`, file.bytes).replace('file://', 'content://app');
  return { canceled: false, assets: [{ name: file.name, uri }] };
}

const systemModules = () => ({
  ExponentConstants: {
    manifest: JSON.stringify({ name: 'Tamsel', version: host.version, scheme: 'tamsel-test', extra: phone.extra }),
    executionEnvironment: 'bare',
    deviceName: 'Test phone',
    statusBarHeight: 24,
    systemFonts: [],
  },
  ExpoLocalization: { getLocales: () => [{ languageTag: 'en-IN', languageCode: 'en' }], getCalendars: () => [{}] },
  ExpoLinking: { getLinkingURL: () => null },
  ExpoSplashScreen: {
    preventAutoHideAsync: async () => true,
    internalPreventAutoHideAsync: async () => true,
    internalMaybeHideAsync: done,
    hide: hideSplash,
    hideAsync: hideSplash,
  },
  ExpoKeepAwake: { activate: done, deactivate: done },
  ExpoScreenCapture: { preventScreenCapture: done, allowScreenCapture: done },
  ExpoScreenOrientation: { lockAsync: done },
  ExpoTaskManager: {
    EVENT_NAME: 'TaskManager.executeTask',
    isTaskRegisteredAsync: async (name: string) => tasks.has(name),
    notifyTaskFinishedAsync: done,
  },
  ExpoBackgroundTask: {
    getStatusAsync: async () => 2,
    registerTaskAsync: async (name: string) => void tasks.add(name),
    unregisterTaskAsync: async (name: string) => void tasks.delete(name),
  },
  ExpoLocalAuthentication: {
    getEnrolledLevelAsync: async () => 3,
    supportedAuthenticationTypesAsync: async () => [1],
    authenticateAsync: async () => ({ success: true }),
  },
  ExpoCrypto: {
    randomUUID: host.uuid,
    getRandomValues: (bytes: Uint8Array) => bytes.set(host.random(bytes.length)),
    digest: (_algorithm: string, output: Uint8Array, data: Uint8Array) => output.set(host.sha256(data)),
  },
  ExpoCryptoAES: { EncryptionKey: SharedObject, SealedData: SharedObject },
  ExpoLocation: {
    getForegroundPermissionsAsync: granted,
    requestForegroundPermissionsAsync: askPermission,
    getCurrentPositionAsync: position,
    getLastKnownPositionAsync: position,
    watchPositionImplAsync: done,
    removeWatchAsync: done,
  },
  ExpoAsset: {},
  ExpoRouter: {},
  ExpoSharing: { shareAsync: share },
  ExpoIntentLauncher: { startActivity },
  ExpoDocumentPicker: {
    getDocumentAsync: (options: { copyToCacheDirectory: boolean }) => inAnotherApp(() => pickDocument(options)),
  },
  ExpoPrint: {
    printToFileAsync: async () => ({ uri: cacheFile(`Print/${host.uuid()}.pdf`, '%PDF'), numberOfPages: 1 }),
  },
  ...(phone.extra.appVariant === 'orvo' && host.engines),
});

export function installExpo(): void {
  const modules = Object.entries({ ...systemModules(), ...storageModules, ...networkModules, ...mediaModules });
  globals.expo = {
    EventEmitter,
    SharedObject,
    NativeModule: EventEmitter,
    SharedRef: SharedObject,
    uuidv4: host.uuid,
    getViewConfig: () => ({ validAttributes: {}, directEventTypes: {} }),
    modules: Object.fromEntries(
      modules.map(([name, module]) => [
        name,
        Object.assign(new EventEmitter(), module, { __expo_module_name__: name }),
      ]),
    ),
  };
}
