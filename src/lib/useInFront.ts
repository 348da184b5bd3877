import { useSyncExternalStore } from 'react';
import { lifecycle, onLifecycle } from '../platform/lifecycle';

const isInFront = () => lifecycle() === 'active';

/** Whether the app (in a browser: the tab) is in the foreground. For a screen's focus use the router's `useIsFocused`. */
export const useInFront = (): boolean => useSyncExternalStore(onLifecycle, isInFront, isInFront);
