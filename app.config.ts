import type { ExpoConfig } from 'expo/config';
import { version } from './package.json';

// The same sources build the phone app, the browser front end (/app) and the phone preview (/phone/app).
const preview = Boolean(process.env.EXPO_PUBLIC_PHONE_PREVIEW);
// "orvo" builds the variant with standalone mode and coding on the phone, "play" the one that a store updates.
const { TAMSEL_VARIANT, TAMSEL_DISTRIBUTION } = process.env;

const CAMERA_REASON =
  'Scan your enrolment QR code and photograph the written narrative and documents for an interview.';
const MICROPHONE_REASON = "Record the respondent's account of the death for the interview.";
const APPLICATION_ID = 'com.halvorne.vuzarivuvided';

const config: ExpoConfig = {
  name: 'Tamsel',
  slug: 'tamsel-collect',
  version,
  orientation: 'default',
  platforms: ['android', 'ios', 'web'],
  scheme: 'vuzarivuvided',
  icon: './assets/icon.png',
  userInterfaceStyle: 'automatic',
  android: {
    package: APPLICATION_ID,
    versionCode: 1,
    permissions: ['CAMERA', 'RECORD_AUDIO', 'ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION'],
    // Libraries ask for these, and nothing here uses them. DETECT_SCREEN_CAPTURE has to stay: the module that blocks
    // screenshots registers for it when it is created. So do the storage permissions, for the gallery up to Android 12.
    blockedPermissions: ['SYSTEM_ALERT_WINDOW', 'VIBRATE', 'ACCESS_WIFI_STATE', 'READ_MEDIA_IMAGES'].map(
      (name) => `android.permission.${name}`,
    ),
    allowBackup: false,
    adaptiveIcon: { foregroundImage: './assets/adaptive-icon.png', backgroundColor: '#FFFFFF' },
  },
  ios: {
    bundleIdentifier: APPLICATION_ID,
    infoPlist: { NSFaceIDUsageDescription: 'Tamsel uses Face ID to unlock your encrypted interview data.' },
    config: { usesNonExemptEncryption: false },
  },
  web: { bundler: 'metro', output: 'single', favicon: './assets/icon.png' },
  plugins: [
    [
      'expo-splash-screen',
      {
        image: './assets/icon.png',
        imageWidth: 200,
        resizeMode: 'contain',
        backgroundColor: '#e8edf0',
        dark: { backgroundColor: '#0f1418' },
      },
    ],
    ['expo-router', { sitemap: false }],
    'expo-localization',
    'expo-secure-store',
    'expo-local-authentication',
    'expo-background-task',
    ['expo-sqlite', { useSQLCipher: true }],
    ['expo-camera', { cameraPermission: CAMERA_REASON, recordAudioAndroid: false }],
    [
      'expo-audio',
      {
        microphonePermission: MICROPHONE_REASON,
        recordAudioAndroid: true,
        enableBackgroundPlayback: false,
        enableBackgroundRecording: false,
      },
    ],
    [
      'expo-image-picker',
      {
        photosPermission: 'Tamsel attaches photos you choose to a verbal autopsy interview.',
        cameraPermission: CAMERA_REASON,
        microphonePermission: MICROPHONE_REASON,
      },
    ],
    ['expo-location', { locationWhenInUsePermission: 'Record where the household is, so that it can be found again.' }],
    './plugins/with-android-dev-support',
    './plugins/with-android-release-signing',
    './plugins/with-android-abi-splits',
    './plugins/with-android-theme',
  ],
  extra: {
    ...(TAMSEL_VARIANT && { appVariant: TAMSEL_VARIANT }),
    ...(TAMSEL_DISTRIBUTION && { tamselDistribution: TAMSEL_DISTRIBUTION }),
  },
  experiments: {
    baseUrl: preview ? '/phone/app' : '/app',
    // By default whatever two lazy pages share, such as the form engine, goes into a file of the first load.
    chunking: { mode: preview ? 'legacy' : 'granular' },
  },
};

export default config;
