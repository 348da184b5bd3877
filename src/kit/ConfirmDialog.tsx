/*
 * Builds a modal question from a title, an optional message, the caller's own content and up to
 * two buttons. It holds no open or closed state: the caller renders it, hears the answer through
 * onConfirm or onCancel, and then removes it. While busy is set, neither the back key nor the
 * cancel button can reach onCancel, so a step under way can't be dropped halfway.
 */
import type { ReactNode } from 'react';
import { KeyboardAvoidingView, ScrollView, StyleSheet, Text, View } from 'react-native';
import { t } from '../language/i18n';
import { heading } from './accessibility';
import { ModalWindow } from './ModalWindow';
import { Button } from './phone/phoneControls';
import { radius, spacing, useTheme } from './theme/theme';

/**
 * Title and confirmLabel are required; an empty message is left out just like a missing one.
 */
export interface ConfirmDialogProps {
  title: string;
  message?: string | undefined;
  confirmLabel: string;
  /** Null: no such button. */
  cancelLabel?: string | null | undefined;
  destructive?: boolean | undefined;
  /**
   * Blocks the confirm button alone, for instance until a typed confirmation matches; cancelling
   * stays possible.
   */
  confirmDisabled?: boolean | undefined;
  /** What was confirmed is under way: it can't be cancelled any more, and its outcome is still to come. */
  busy?: boolean | undefined;
  /** Stands under the message, such as a field for a typed confirmation. */
  children?: ReactNode;
  onConfirm: () => void;
  /**
   * Needed even when cancelLabel is null, because the back key still ends up here.
   */
  onCancel: () => void;
}

/** Asks before a step that matters. It stays until its caller takes it away. */
export function ConfirmDialog({
  title,
  message,
  confirmLabel,
  cancelLabel = t('cancel'),
  destructive = false,
  confirmDisabled = false,
  busy = false,
  children,
  onConfirm,
  onCancel,
}: ConfirmDialogProps) {
  const { ui, colors, typography, highContrast } = useTheme();
  return (
    <ModalWindow label={title} onClose={() => !busy && onCancel()}>
      <KeyboardAvoidingView behavior="padding" style={sheet.fill}>
        <View style={[sheet.backdrop, { backgroundColor: ui.scrim }]}>
          <View
            accessibilityViewIsModal
            accessibilityRole="alert"
            accessibilityLabel={title}
            style={[
              sheet.panel,
              { backgroundColor: colors.surface },
              highContrast && { borderWidth: 1, borderColor: colors.border },
            ]}
          >
            <ScrollView style={sheet.scroll} contentContainerStyle={sheet.content} keyboardShouldPersistTaps="handled">
              <Text {...heading(2)} style={[typography.headline, { color: colors.text }]}>
                {title}
              </Text>
              {message ? <Text style={[typography.subhead, { color: colors.textMuted }]}>{message}</Text> : null}
              {children}
            </ScrollView>
            <View style={sheet.actions}>
              {cancelLabel !== null && (
                <Button kind="secondary" label={cancelLabel} disabled={busy} onPress={onCancel} />
              )}
              <Button
                kind={destructive ? 'danger' : 'primary'}
                label={confirmLabel}
                disabled={confirmDisabled}
                loading={busy}
                onPress={onConfirm}
              />
            </View>
          </View>
        </View>
      </KeyboardAvoidingView>
    </ModalWindow>
  );
}

/**
 * The panel may not outgrow the window. The scroll area shrinks but doesn't grow, so long content
 * scrolls above buttons that stay in view, and a short question keeps the panel small.
 */
const sheet = StyleSheet.create({
  fill: { flex: 1 },
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.md },
  panel: { width: '100%', maxWidth: 420, maxHeight: '100%', borderRadius: radius.lg, padding: 16, gap: 12 },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { gap: 12 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 8 },
});
