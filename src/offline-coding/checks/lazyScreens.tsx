// Few users ever open these screens, and they bring the editor and the engines' samples along.
import { lazyScreen } from '../../kit/phone/lazyScreen';
import { FullSpinner } from '../../kit/phone/stateViews';

export const DorisDemo = lazyScreen(async () => (await import('./DorisDemo')).DorisDemo, FullSpinner);
export const EngineCheck = lazyScreen(async () => (await import('./EngineCheck')).EngineCheck, FullSpinner);
