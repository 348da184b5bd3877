/** A part of the screen that a page of its own may cover: it keeps what was typed, but nobody reaches or hears it. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

export function Covered({ covered, children }: { covered: boolean; children: ReactNode }) {
  return (
    <View
      style={styles.fill}
      pointerEvents={covered ? 'none' : 'auto'}
      importantForAccessibility={covered ? 'no-hide-descendants' : 'auto'}
      {...({ 'aria-hidden': covered, inert: covered } as object)}
    >
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
