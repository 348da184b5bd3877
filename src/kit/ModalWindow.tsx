/** A window over the whole screen, for dialogs, sheets and menus. It is there as long as it is rendered. */
import { type ReactNode, useEffect } from 'react';
import { Modal } from 'react-native';
import { useStableCallback } from '../lib/useStableCallback';
import { onBackKey } from '../platform/input';

export interface ModalWindowProps {
  /** What screen readers call the window. */
  label: string;
  /** The back key asks for it; the caller takes the window away. */
  onClose: () => void;
  animation?: 'fade' | 'slide' | 'none' | undefined;
  children?: ReactNode;
}

export function ModalWindow({ label, onClose, animation = 'fade', children }: ModalWindowProps) {
  const goBack = useStableCallback(() => {
    onClose();
    return true;
  });
  // A phone hands its back key to the topmost window by itself; the phone preview has no such windows.
  useEffect(() => onBackKey(goBack), [goBack]);
  return (
    <Modal
      transparent
      animationType={animation}
      statusBarTranslucent
      navigationBarTranslucent
      supportedOrientations={['portrait', 'landscape']}
      accessibilityLabel={label}
      onRequestClose={onClose}
    >
      {children}
    </Modal>
  );
}
