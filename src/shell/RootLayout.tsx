import { Stack } from 'expo-router';

/** Holds every screen. */
export function RootLayout() {
  return <Stack screenOptions={{ headerShown: false }} />;
}
