const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins');

/**
 * Plain HTTP is for debug builds only, whose own manifest overrides this: they reach Metro and the practice server
 * (src/platform/http.ts). Android before 9 would allow it in a release too unless it is refused in so many words.
 */
module.exports = (config) =>
  withAndroidManifest(config, (manifest) => {
    AndroidConfig.Manifest.getMainApplicationOrThrow(manifest.modResults).$['android:usesCleartextTraffic'] = 'false';
    return manifest;
  });
