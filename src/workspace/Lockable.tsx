import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

export interface LockableProps {
  locked: boolean;
  /** Between the children. */
  spacing?: number | undefined;
  children: ReactNode;
}

/** While locked, what is inside takes neither touches nor keys. */
export function Lockable({ locked, spacing, children }: LockableProps) {
  return (
    <View
      importantForAccessibility={locked ? 'no-hide-descendants' : 'auto'}
      {...({ inert: locked } as object)}
      style={[{ gap: spacing }, locked && sheet.locked]}
    >
      {children}
    </View>
  );
}

const sheet = StyleSheet.create({ locked: { opacity: 0.6, pointerEvents: 'none' } });
