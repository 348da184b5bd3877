// The one entry of all builds. The platform comes first: the preview plays its phone before anything asks for it.
import '../platform/startup';
import '@expo/metro-runtime';
import { registerRootComponent } from 'expo';
import { ExpoRoot } from 'expo-router';
import { createElement } from 'react';
import './atStart';
import { routes } from './routes';

registerRootComponent(() => createElement(ExpoRoot, { context: routes }));
