import { Stack } from 'expo-router';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { useDemoDocumentTitle } from './shell/documentTitle';
import { useWhoWebTheme } from './shell/formTheme';

/** Holds every page of the browser front end. */
export function AppLayout() {
  useWhoWebTheme();
  useDemoDocumentTitle();
  return (
    <SafeAreaProvider>
      <Stack screenOptions={{ headerShown: false }} />
    </SafeAreaProvider>
  );
}
