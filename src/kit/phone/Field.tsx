import type { ReactNode } from 'react';
import { View } from 'react-native';
import { spacing } from '../theme/theme';

/** Keeps a label close to the entry that it names, with the hint and the complaint that belong to it. */
export function Field({ children }: { children: ReactNode }) {
  return <View style={{ gap: spacing.xxs }}>{children}</View>;
}

/** Keeps the entries of a form apart. */
export function Fields({ children }: { children: ReactNode }) {
  return <View style={{ gap: spacing.sm }}>{children}</View>;
}
