/** Short messages near the bottom of the screen that say how an action went, without stopping the user. */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useReducer,
  useState,
} from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { recordToastError } from '../server/errorLog';
import { useKeyboardInset } from './phone/keyboard';
import { Touchable } from './Touchable';
import { controls, radius, spacing, type UiTokens, useTheme } from './theme/theme';

export interface ToastMessage {
  kind: 'error' | 'info' | 'success';
  /**
   * Also the identity of a toast: a message with the text of a shown one renews that toast.
   */
  text: string;
  /** Shown instead of the text once the toast is tapped. */
  detail?: string | undefined;
  action?: { label: string; onPress: () => void } | undefined;
}

interface ShownToast extends ToastMessage {
  /**
   * Stays the same when a toast is renewed. It serves as the React key, so a renewed toast keeps
   * its place and its expanded state.
   */
  id: number;
  /** Grows each time the same text is shown again. */
  nonce: number;
}

export const TOAST_MS = 4000;
export const TOAST_ERROR_MS = 6000;
export const TOAST_EXPANDED_MS = 15000;
const MAX_SHOWN = 2;

/** Puts the technical reference line of an error text behind a tap. */
export function splitReference(message: ToastMessage): ToastMessage {
  // A detail given by the caller wins, and the text is then left whole. An empty detail counts as
  // none.
  const at = message.detail ? -1 : message.text.indexOf('\nRef:');
  if (at < 0) return message;
  // The line break itself is dropped: "a\nRef: b" gives the text "a" and the detail "Ref: b".
  return { ...message, text: message.text.slice(0, at), detail: message.text.slice(at + 1) };
}

interface Toasts {
  shown: readonly ShownToast[];
  /**
   * The highest id given so far. It is kept apart from the list because toasts leave it, and an id
   * must not return for another toast.
   */
  lastId: number;
}

type ToastChange = { show: ToastMessage } | { remove: number };

/**
 * The reducer behind ToastProvider. It is pure and returns new lists, so it can be tested without
 * rendering. Removing an id that is no longer shown leaves the same toasts.
 */
export function changeToasts(toasts: Toasts, change: ToastChange): Toasts {
  const { shown, lastId } = toasts;
  if ('remove' in change) return { ...toasts, shown: shown.filter(({ id }) => id !== change.remove) };
  const message = change.show;
  // Compares the text after splitReference has cut it, so two errors that differ only in their
  // reference share one toast. The newer kind, detail and action replace the older ones.
  const same = shown.find(({ text }) => text === message.text);
  if (same) {
    const renewed = { ...message, id: same.id, nonce: same.nonce + 1 };
    return { ...toasts, shown: shown.map((toast) => (toast === same ? renewed : toast)) };
  }
  const id = lastId + 1;
  // Keeps the last two, so a third toast pushes out the oldest even if its time isn't up.
  return { shown: [...shown, { ...message, id, nonce: 0 }].slice(-MAX_SHOWN), lastId: id };
}

function toastLife({ kind, action }: ToastMessage, expanded: boolean): number {
  // Checked before the kind, so an error with an action gets 15 seconds rather than 6.
  if (expanded || action) return TOAST_EXPANDED_MS;
  return kind === 'error' ? TOAST_ERROR_MS : TOAST_MS;
}

interface ToastApi {
  show: (message: ToastMessage) => void;
}

/**
 * Without a provider above the caller, show does nothing instead of throwing.
 */
const ToastContext = createContext<ToastApi>({ show: () => {} });

/** A bar at the bottom of the screen. */
interface Bar {
  px: number;
}

/**
 * Carries only the setter, never the list, so a screen that claims space isn't rendered again when
 * another bar comes or goes.
 */
const BarsContext = createContext<(change: (bars: readonly Bar[]) => readonly Bar[]) => void>(() => {});

export const useToast = (): ToastApi => useContext(ToastContext);

/** Keeps the toasts this far above the bottom of the screen while the caller is there. */
export function useToastClearance(px: number): void {
  const changeBars = useContext(BarsContext);
  // The bar of the next screen can be there before that of the last one is gone.
  useEffect(() => {
    // A new object for each run of the effect. The cleanup finds it by identity, so it removes its
    // own bar even if another has the same height.
    const bar = { px };
    // The function form builds on the latest list, which matters when one bar comes and another
    // goes in the same update.
    changeBars((bars) => [...bars, bar]);
    return () => changeBars((bars) => bars.filter((other) => other !== bar));
  }, [changeBars, px]);
}

export function ToastProvider({ children }: { children?: ReactNode }) {
  const [{ shown }, change] = useReducer(changeToasts, { shown: [], lastId: 0 });
  // Only the highest bar counts, plus the keyboard: bars of 50 and 60 over a keyboard of 300 give
  // a clearance of 360. Without bars the maximum falls back to 0.
  const [bars, changeBars] = useState<readonly Bar[]>([]);
  const [keyboardInset] = useKeyboardInset();
  const api = useMemo<ToastApi>(
    () => ({
      // The api object is made once, so a new toast doesn't render the callers of useToast again
      // through the context.
      show(message) {
        const toast = splitReference(message);
        // Comes after the split, so a message made of nothing but a reference line is dropped too,
        // and isn't recorded.
        if (!toast.text) return;
        // An error with a detail isn't recorded here. One without is recorded at each call, even
        // if it only renews a shown toast.
        if (toast.kind === 'error' && !toast.detail) recordToastError(toast.text);
        change({ show: toast });
      },
    }),
    [],
  );
  // Must keep its identity, because the timer effect in ToastView depends on it and would
  // otherwise start anew whenever the provider renders.
  const remove = useCallback((id: number) => change({ remove: id }), []);
  return (
    <ToastContext value={api}>
      <BarsContext value={changeBars}>
        {children}
        {shown.length > 0 && (
          <ToastStack
            toasts={shown}
            // The bars stand above an open keyboard too.
            clearance={keyboardInset + Math.max(0, ...bars.map(({ px }) => px))}
            onRemove={remove}
          />
        )}
      </BarsContext>
    </ToastContext>
  );
}

interface ToastStackProps {
  toasts: readonly ShownToast[];
  clearance: number;
  onRemove: (id: number) => void;
}

/**
 * The clearance replaces the safe area's inset and isn't added to it, so the px given to
 * useToastClearance must count from the very bottom of the screen. The inset is used only when the
 * clearance is 0.
 */
function ToastStack({ toasts, clearance, onRemove }: ToastStackProps) {
  const insets = useSafeAreaInsets();
  return (
    <View style={[sheet.stack, { bottom: (clearance || insets.bottom) + spacing.md }]}>
      {toasts.map((toast) => (
        <ToastView key={toast.id} toast={toast} onRemove={onRemove} />
      ))}
    </View>
  );
}

const toastLook = (ui: UiTokens, kind: ToastMessage['kind']) =>
  kind === 'error'
    ? { fill: ui.destructiveSoft, text: ui.destructiveText }
    : kind === 'info'
      ? { fill: ui.accent, text: ui.accentForeground }
      : { fill: ui.popover, text: ui.success };

function ToastView({ toast, onRemove }: { toast: ShownToast; onRemove: (id: number) => void }) {
  const { ui, typography, highContrast } = useTheme();
  // Kept in each toast, so opening one doesn't open the other. A second tap closes it again.
  const [expanded, setExpanded] = useState(false);
  // Without a detail, a tap opens what two lines can't hold of the text.
  const { id, nonce, kind, text, detail = text, action } = toast;
  const life = toastLife(toast, expanded);
  const look = toastLook(ui, kind);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the same text shown again starts the time anew
  useEffect(() => {
    // Any change in the effect's list starts the full time again, not the rest of it. With an
    // action, life is 15 seconds both open and closed, so expanded has to be listed for a tap to
    // renew the time.
    const timer = setTimeout(() => onRemove(id), life);
    // Also runs when the toast is pushed out or its action is used, so no timer outlives its
    // toast.
    return () => clearTimeout(timer);
  }, [id, onRemove, life, nonce, expanded, kind, action]);

  return (
    <View
      accessibilityRole="alert"
      aria-live="polite"
      style={[
        sheet.toast,
        { backgroundColor: look.fill, boxShadow: ui.shadow },
        highContrast && { borderWidth: 1, borderColor: ui.border },
      ]}
    >
      <Pressable focusable={false} tabIndex={-1} onPress={() => setExpanded(!expanded)} style={sheet.message}>
        <Text
          selectable={expanded}
          {...(!expanded && { numberOfLines: 2 })}
          style={[typography.subhead, { color: look.text }]}
        >
          {expanded ? detail : text}
        </Text>
      </Pressable>
      {action && (
        <Touchable
          accessibilityLabel={action.label}
          onPress={() => {
            // Runs before the removal, and a promise it returns isn't waited for. If it throws,
            // the toast stays until its timer ends.
            action.onPress();
            onRemove(id);
          }}
          style={sheet.action}
        >
          <Text style={[typography.subhead, { fontWeight: '700', color: ui.primary }]}>{action.label}</Text>
        </Touchable>
      )}
    </View>
  );
}

/**
 * The stack spans the width of the screen above the content. With box-none it takes no touches
 * itself, so the space beside and between toasts still reaches what lies below.
 */
const sheet = StyleSheet.create({
  stack: {
    position: 'absolute',
    left: spacing.md,
    right: spacing.md,
    alignItems: 'center',
    gap: spacing.xs,
    pointerEvents: 'box-none',
    zIndex: 100,
  },
  toast: { width: '100%', maxWidth: 480, borderRadius: radius.lg, paddingHorizontal: spacing.md },
  message: { paddingVertical: spacing.sm },
  action: { minHeight: controls.minHeight, alignSelf: 'flex-start', justifyContent: 'center' },
});
