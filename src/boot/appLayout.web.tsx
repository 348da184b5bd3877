import { Stack } from 'expo-router';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { useWhoWebTheme } from '../kit/theme/formTheme';
import { useDemoDocumentTitle } from '../shell/documentTitle';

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
