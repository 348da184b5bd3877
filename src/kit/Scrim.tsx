import { useTheme } from './theme/theme';

/** In a browser: dims the page behind a panel and closes it on a click. It takes no focus, so Tab stays in the panel. */
export function Scrim({ label, onPress }: { label: string; onPress: () => void }) {
  const style = { position: 'absolute', inset: 0, background: useTheme().ui.scrim } as const;
  // biome-ignore lint/a11y: the keyboard has Escape and the panel's own close button
  return <div role="button" aria-label={label} onClick={onPress} style={style} />;
}
