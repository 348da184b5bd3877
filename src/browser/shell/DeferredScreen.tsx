/** Pages that stay out of the first load and are fetched when they are first shown. */
import { Component, type ComponentType, lazy, type ReactNode, Suspense, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Button } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useAppState } from '../session/appState';
import { reloadForNewVersion } from './newVersion';
import { Note, Paragraph } from './pageParts';
import { WebShell } from './WebShell';

export type ScreenLoader<Props> = () => Promise<ComponentType<Props>>;

/** By loader. Kept across visits, so that a page that has arrived once renders without the loading page. */
const screens = new WeakMap<object, unknown>();

async function fetchScreen<Props>(load: ScreenLoader<Props>): Promise<ComponentType<Props>> {
  try {
    return await load();
  } catch (failure) {
    void reloadForNewVersion(failure);
    throw failure;
  }
}

function screenOf<Props>(load: ScreenLoader<Props>): ComponentType<Props> {
  const screen = screens.get(load) ?? lazy(async () => ({ default: await fetchScreen(load) }));
  screens.set(load, screen);
  return screen as ComponentType<Props>;
}

export function DeferredScreen<Props extends object>({ load, props }: { load: ScreenLoader<Props>; props: Props }) {
  // Texts are looked up while rendering, so a change of language has to render the whole page again.
  const { sessionGeneration } = useAppState();
  const [attempt, setAttempt] = useState(0);
  const Page = screenOf(load);
  const retry = () => {
    screens.delete(load);
    setAttempt(attempt + 1);
  };
  // "Back" can bring a page out of the browser's cache for another user: nothing of the last one may stay on it.
  return (
    <DownloadBoundary key={`${sessionGeneration}:${attempt}`} onRetry={retry}>
      <Suspense fallback={<LoadingScreen />}>
        <Page {...props} />
      </Suspense>
    </DownloadBoundary>
  );
}

export const deferred =
  <Props extends object = object>(load: ScreenLoader<Props>) =>
  (props: Props) => <DeferredScreen load={load} props={props} />;

export class DownloadBoundary extends Component<{ onRetry: () => void; children?: ReactNode }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    return this.state.failed ? <DownloadRetry onRetry={this.props.onRetry} /> : this.props.children;
  }
}

export function DownloadRetry({ onRetry }: { onRetry: () => void }) {
  const styles = useUiStyles();
  return (
    <WebShell title={t('appName')}>
      <View role="alert" style={styles.card}>
        <Paragraph>{t('errNetwork')}</Paragraph>
        <Button label={t('retry')} onPress={onRetry} />
      </View>
    </WebShell>
  );
}

export function LoadingScreen() {
  const { colors } = useTheme();
  return (
    <WebShell title={t('appName')}>
      <View
        id="web-route-loading"
        role="progressbar"
        aria-label={t('loading')}
        style={[sheet.loading, { backgroundColor: colors.background }]}
      >
        <ActivityIndicator aria-hidden color={colors.accent} />
        <Note>{t('loading')}</Note>
      </View>
    </WebShell>
  );
}

const sheet = StyleSheet.create({
  loading: { minHeight: 160, flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.sm },
});
