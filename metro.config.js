const { getDefaultConfig } = require('expo/metro-config');
const { resolve } = require('metro-resolver');
const path = require('node:path');

require('./scripts/notices.js').updateNoticeInventory();

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm');
// Hindi takes half the room when its letters are not written as escapes.
config.transformer.minifierConfig.output.ascii_only = false;
// A file runs when something of it is first used: a start needs half of them. See src/boot/atStart.ts.
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: true, inlineRequires: true },
});

if (process.env.EXPO_PUBLIC_PHONE_PREVIEW) {
  // The phone app in a browser: our own files as on the phone, libraries as on the web.
  const ours = (file) => file.startsWith(__dirname) && !file.includes(`${path.sep}node_modules${path.sep}`);
  const usual = config.resolver.resolveRequest;
  config.resolver.resolveRequest = (context, name, platform) => {
    if (platform === 'web' && name.startsWith('.') && ours(context.originModulePath)) {
      const sourceExts = ['preview.tsx', 'preview.ts', ...context.sourceExts];
      return resolve({ ...context, resolveRequest: undefined, sourceExts }, name, null);
    }
    return (usual ?? context.resolveRequest)(context, name, platform);
  };
}

module.exports = config;
