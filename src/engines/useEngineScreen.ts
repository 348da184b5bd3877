import { useIsFocused } from 'expo-router';
import { useEffect } from 'react';
import { engineIdle } from './engineIdle';

/** Keeps the engines loaded while the screen has the focus and `active` holds. */
export function useEngineScreen(active = true): void {
  const counted = useIsFocused() && active;
  useEffect(() => (counted ? engineIdle.focus() : undefined), [counted]);
}
