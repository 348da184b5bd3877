import { version } from '../package.json';
import type { Routes } from './practice';

// The app's own updates: the newest release is always the one that is running.

export const addReleases: Routes = (app) => {
  app.get('/api/v1/app/android/latest', (c) => {
    const isOrvo = c.req.query('variant') === 'orvo';
    const [major = 0, minor = 0, patch = 0] = version.split('.').map(Number);
    return c.json({
      version: isOrvo ? `${version}-orvo.1` : version,
      version_code: major * 10_000 + minor * 100 + patch,
      url: 'https://practice.tamsel.example/downloads/tamsel.apk',
      variant: isOrvo ? 'orvo' : 'normal',
    });
  });
  app.get('/api/v1/app/version', (c) => c.json({ api_compatibility: 1, build_revision: null }));
};
