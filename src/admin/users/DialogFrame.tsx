/*
 * Draws the common frame of a dialog, and a sign-in code as content for one. The frame puts the
 * title, the caller's children and a close button in one scrolling area inside an `Overlay`.
 * Nothing here records whether a dialog is open: `onClose` only tells the caller, who has to stop
 * drawing it.
 */
import type { ReactNode } from 'react';
import { Image, ScrollView, StyleSheet, Text } from 'react-native';
import { Headline } from '../../browser/shell/pageParts';
import { Button } from '../../kit/phone/phoneControls';
import { monoFont } from '../../kit/phone/ui';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { Overlay } from '../adminParts';
import type { SignInQrIssue } from './userRecords';

interface DialogFrameProps {
  title: string;
  onClose: () => void;
  maxWidth?: number;
  /**
   * Passed on unchanged, so when it is left out `Overlay` receives undefined.
   */
  closesOnBackdrop?: boolean;
  children?: ReactNode;
}

export function DialogFrame({ title, onClose, maxWidth = 560, closesOnBackdrop, children }: DialogFrameProps) {
  return (
    <Overlay
      label={title}
      onClose={onClose}
      closesOnBackdrop={closesOnBackdrop}
      layout={sheet.centre}
      style={[sheet.box, { maxWidth }]}
    >
      <ScrollView contentContainerStyle={sheet.body}>
        <Headline>{title}</Headline>
        {children}
        <Button kind="secondary" label={t('usersCodeClose')} onPress={onClose} />
      </ScrollView>
    </Overlay>
  );
}

/** The server's QR picture, and its code as text for a phone whose camera fails. */
export function QrPicture({ issue: { qr_png, code }, label }: { issue: SignInQrIssue; label: string }) {
  // `qr_png` has to be bare base64, because the data prefix is added here.
  const { ui, typography } = useTheme();
  return (
    <>
      <Image source={{ uri: `data:image/png;base64,${qr_png}` }} accessibilityLabel={label} style={sheet.picture} />
      <Text style={[typography.subhead, sheet.code, { color: ui.foreground }]}>{code}</Text>
    </>
  );
}

/**
 * The box fills the width up to the caller's `maxWidth` and at most 92% of the height. Longer
 * content scrolls, and the close button scrolls with it.
 */
const sheet = StyleSheet.create({
  centre: { alignItems: 'center', justifyContent: 'center', paddingHorizontal: spacing.sm },
  box: { width: '100%', maxHeight: '92%', borderRadius: radius.lg },
  body: { padding: spacing.md, gap: spacing.sm },
  picture: { width: 240, height: 240, alignSelf: 'center' },
  code: { textAlign: 'center', fontFamily: monoFont },
});
