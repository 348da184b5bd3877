import { Link } from 'expo-router';
import { StyleSheet, Text, View } from 'react-native';
import { t } from './language/i18n';

/** The page of a path whose screen does not exist yet. */
export function ComingLater() {
  return (
    <View style={styles.page}>
      <Text accessibilityRole="header" style={styles.title}>
        {t('screenComingLater')}
      </Text>
      <Link href="/">{t('home')}</Link>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24, gap: 16 },
  title: { fontSize: 18, textAlign: 'center' },
});
