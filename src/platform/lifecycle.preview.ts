import { onPhoneLifecycle, phoneLifecycle } from './preview/phone';
import type { Lifecycle } from './types';

export type { Lifecycle } from './types';

export const lifecycle = (): Lifecycle => phoneLifecycle();
export const onLifecycle = (listener: (state: Lifecycle) => void): (() => void) => onPhoneLifecycle(listener);
