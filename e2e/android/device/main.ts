// Runs in the app's context before the app's bundle does.
import { installExpo } from './expo';
import { controlsText, screenText } from './finger';
import { actLikeHermes } from './hermes';
import { host, phone } from './phone';
import { installReactNative, startApp } from './reactNative';
import { installViews } from './views';

interface Scenario {
  /** The build extras of the app under test. */
  extra?: Record<string, unknown>;
  play(): Promise<void>;
}

// @ts-expect-error: Vite's glob import; its types would add DOM modules to the whole project
const scenarios: Record<string, Scenario> = import.meta.glob('../scenarios/*.ts', { eager: true });

/** Makes the phone; the app's bundle is run next, and then what this returns. */
export function prepare(name: string): () => Promise<void> {
  const scenario = scenarios[`../scenarios/${name}.ts`];
  if (!scenario) throw new Error(`There is no scenario "${name}"`);
  phone.extra = scenario.extra ?? {};
  actLikeHermes();
  installViews();
  installReactNative();
  installExpo();
  return async () => {
    startApp();
    try {
      await scenario.play();
    } catch (error) {
      host.fault(`${error}\nControls: ${controlsText().slice(0, 1200)}\nScreen: ${screenText()}`);
    }
  };
}
