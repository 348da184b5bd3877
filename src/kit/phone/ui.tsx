/** The common ground of phone screens: the scaffold that every screen stands in, and what its controls share. */
import { createContext, type ReactNode, type Ref, useEffect, useRef, useState } from 'react';
import {
  AccessibilityInfo,
  type HostInstance,
  ScrollView,
  type ScrollViewInstance,
  type ScrollViewProps,
  Text,
  View,
} from 'react-native';
import { type Edge, SafeAreaView } from 'react-native-safe-area-context';
import { t } from '../../language/i18n';
import { keyboardDismissMode } from '../../platform/input';
import { heading } from '../accessibility';
import { useShell } from '../shellContext';
import { controls, useTheme } from '../theme/theme';
import { styles, useUiStyles } from '../theme/uiStyles';

export { styles, useUiStyles };

export const monoFont = 'monospace';
export const useControlHeight = (): number => controls.minHeight;

/** Links inside are small by default. */
export const CompactLinkContext = createContext(false);
/** Every list row keeps the room of a chevron. */
export const ChevronSlotContext = createContext(false);
export const OnCardContext = createContext(false);

export const Row = ({ children }: { children?: ReactNode }) => <View style={styles.row}>{children}</View>;

/** Moves the screen reader, if one is running, to a view. */
export async function focusForAccessibility(view: HostInstance | null | undefined): Promise<void> {
  if (!view || typeof AccessibilityInfo.sendAccessibilityEvent !== 'function') return;
  try {
    if (!(await AccessibilityInfo.isScreenReaderEnabled())) return;
    await new Promise((resolve) => setTimeout(resolve, 0));
    if ((view as { isConnected?: boolean }).isConnected === false) return;
    AccessibilityInfo.sendAccessibilityEvent(view, 'focus');
  } catch {
    // The screen is as usable as before.
  }
}

/** Nothing to do on the phone, where the live regions of notices are what is spoken. */
export function announce(_message: string): void {}

/** What users call a case's state. */
export function stateLabel(state: string): string {
  const key = `state_${state}`;
  const label = t(key);
  return label === key ? state : label;
}

export interface ScreenProps {
  title?: string | undefined;
  children?: ReactNode;
  scroll?: boolean | undefined;
  /** Placed to the left of the main column. */
  sidebar?: ReactNode;
  /** A control at the far end of the title row. */
  headerAction?: ReactNode;
  /** A bar that stays under the content. */
  footer?: ReactNode;
  /** Stands above the title and scrolls with it; left out on a screen that does not scroll. */
  lead?: ReactNode;
  /** It has no control by which a keyboard could scroll it, so it takes the focus itself. */
  textOnly?: boolean | undefined;
  /** "immersive": nothing but the children and the footer. */
  variant?: 'standard' | 'immersive' | undefined;
  wide?: boolean | undefined;
  /** For content that needs more than the usual column, but not the whole window. */
  maxWidth?: number | undefined;
  scrollRef?: Ref<ScrollViewInstance> | undefined;
  scrollEvents?:
    | Pick<ScrollViewProps, 'onScroll' | 'scrollEventThrottle' | 'onLayout' | 'onContentSizeChange'>
    | undefined;
}

const FULL_WIDTH = { maxWidth: '100%' } as const;

export function Screen({
  title,
  children,
  scroll = true,
  sidebar,
  headerAction,
  footer,
  lead,
  textOnly = false,
  variant = 'standard',
  wide = false,
  maxWidth,
  scrollRef,
  scrollEvents,
}: ScreenProps) {
  const shell = useShell();
  const { colors } = useTheme();
  const ui = useUiStyles();
  const immersive = variant === 'immersive';
  const titleRef = useTitle(title, !immersive && !shell.titleInBar);

  const edges: Edge[] = ['left', 'right'];
  if (!shell.header && !shell.modeBar) edges.push('top');
  if (!shell.tabs) edges.push('bottom');

  const page = { backgroundColor: colors.background };
  const width = wide ? FULL_WIDTH : maxWidth !== undefined && { maxWidth };

  const titleBlock =
    (shell.titleInBar || !title) && !headerAction ? null : (
      <View style={[ui.titleWrap, width]}>
        <View style={ui.titleBar}>
          {!shell.titleInBar && title ? (
            <Text ref={titleRef} {...heading(1)} style={[ui.title, { color: colors.text }]}>
              {title}
            </Text>
          ) : (
            <View />
          )}
          {headerAction}
        </View>
      </View>
    );

  const scrolling = (content: ReactNode) => (
    <ScrollView
      ref={scrollRef}
      {...scrollEvents}
      {...(textOnly && { role: 'group', tabIndex: 0 })}
      style={[ui.mainScroll, page]}
      automaticallyAdjustKeyboardInsets
      keyboardDismissMode={keyboardDismissMode}
      keyboardShouldPersistTaps="handled"
    >
      {content}
    </ScrollView>
  );
  const body = <View style={[ui.body, width]}>{children}</View>;

  const main = !scroll ? (
    <>
      {titleBlock}
      <View style={[ui.body, ui.fill, width]}>{children}</View>
    </>
  ) : sidebar && !lead ? (
    // Beside a sidebar the title stays while the content scrolls.
    <>
      {titleBlock}
      {scrolling(body)}
    </>
  ) : (
    scrolling(
      <>
        {lead}
        {titleBlock}
        {body}
      </>,
    )
  );

  return (
    <SafeAreaView role="main" edges={edges} style={[ui.safe, page]}>
      {immersive ? (
        <View style={ui.fill}>{children}</View>
      ) : sidebar ? (
        <View style={ui.frame}>
          {sidebar}
          <View style={ui.mainColumn}>{main}</View>
        </View>
      ) : (
        main
      )}
      {footer ? (
        <View style={ui.footer}>
          <View style={[ui.footerColumn, (wide || Boolean(sidebar)) && FULL_WIDTH]}>{footer}</View>
        </View>
      ) : null}
    </SafeAreaView>
  );
}

/** Tells the shell the title and moves the screen reader to it where the screen renders it. */
function useTitle(title: string | undefined, drawn: boolean) {
  const { publishTitle } = useShell();
  const [key] = useState(() => ({}));
  const titleRef = useRef<HostInstance>(null);

  useEffect(() => publishTitle(key, title), [publishTitle, key, title]);
  useEffect(() => () => publishTitle(key, null), [publishTitle, key]);
  useEffect(() => {
    if (drawn) void focusForAccessibility(titleRef.current);
  }, [drawn]);

  return titleRef;
}
