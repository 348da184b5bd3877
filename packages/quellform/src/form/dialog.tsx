/** A panel over the whole form that holds the focus until it is closed. */
import { type ReactNode, type RefObject, useCallback, useEffect, useRef } from 'react';
import type { StyleProp, TextStyle, ViewStyle } from 'react-native';
import { domElement } from '../theme/themeBridge';
import { useElements } from './elements';

const FOCUSABLE = 'button, [href], input, [tabindex]:not([tabindex="-1"])';

/** Moves the focus where the element can take it. */
const focusOn = (node: unknown): void => {
  const focus = (node as { focus?: unknown } | null | undefined)?.focus;
  if (typeof focus === 'function') focus.call(node);
};

interface KeyPress {
  key?: string;
  shiftKey?: boolean;
  target?: unknown;
  preventDefault(): void;
}

/** In a browser, Tab walks in a circle through the panel. */
const keepTabInside = (panel: HTMLElement, event: KeyPress) => {
  const stops = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  if (!to || event.target !== from) return;
  event.preventDefault();
  to.focus();
};

type TextRole = StyleProp<TextStyle>;
type ViewRole = StyleProp<ViewStyle>;

interface DialogProps {
  /** The id of the panel; `part` begins the ids of what belongs to it. */
  id: string;
  part: string;
  title: string;
  name?: string;
  closeLabel: string;
  onClose: () => void;
  look: { overlay: ViewRole; scrim: ViewRole; panel: ViewRole; header: ViewRole; title: TextRole; close: ViewRole };
  glyph: TextRole;
  /** Gets the focus back when the dialog goes. */
  openedBy?: RefObject<unknown> | undefined;
  portalThemeStyle?: ViewRole;
  children: ReactNode;
}

/** Inside the host's modal, which must have let go of the focus before the opener can get it back. */
function DialogContent({
  id,
  part,
  title,
  name = title,
  closeLabel,
  onClose,
  look,
  glyph,
  openedBy,
  portalThemeStyle,
  children,
}: DialogProps) {
  const { View, Text, Pressable } = useElements();
  const panel = useRef<unknown>(null);
  const closeButton = useRef<unknown>(null);
  const keepPanel = useCallback((node: unknown) => {
    panel.current = node;
  }, []);
  const keepCloseButton = useCallback((node: unknown) => {
    closeButton.current = node;
  }, []);

  useEffect(() => {
    const opener = openedBy?.current;
    focusOn(closeButton.current);
    return () => focusOn(opener);
  }, [openedBy]);

  const onKeyDown = (event: KeyPress) => {
    const element = domElement(panel.current);
    if (event.key === 'Escape') onClose();
    if (event.key === 'Tab' && element) keepTabInside(element, event);
  };

  return (
    <View testID={`${part}-overlay`} style={[look.overlay, portalThemeStyle]}>
      <Pressable
        role="button"
        aria-label={closeLabel}
        testID={`${part}-scrim`}
        onPress={onClose}
        style={look.scrim}
        tabIndex={-1}
      />
      <View
        ref={keepPanel}
        role="dialog"
        aria-modal
        accessibilityViewIsModal
        aria-label={name}
        testID={id}
        style={look.panel}
        {...({ onKeyDown } as object)}
      >
        <View style={look.header}>
          <Text role="heading" style={look.title}>
            {title}
          </Text>
          <Pressable
            ref={keepCloseButton}
            role="button"
            aria-label={closeLabel}
            testID={`${part}-close`}
            onPress={onClose}
            style={look.close}
          >
            <Text aria-hidden style={glyph}>
              ✕
            </Text>
          </Pressable>
        </View>
        {children}
      </View>
    </View>
  );
}

export function Dialog(props: DialogProps) {
  const { Modal } = useElements();
  if (!Modal) return <DialogContent {...props} />;
  return (
    <Modal
      transparent
      animationType="none"
      accessibilityLabel={props.name ?? props.title}
      onRequestClose={props.onClose}
    >
      <DialogContent {...props} />
    </Modal>
  );
}
