import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Chevron } from '../../kit/desk/formKit';
import { Icon, icons } from '../../kit/icons';
import { useUiStyles } from '../../kit/phone/ui';
import { useShell } from '../../kit/shellContext';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { initialDataFromPrefill, revisionName } from '../../store/drafts/prefill';
import { Sheet } from '../FormTopBar';
import type { DisplayInstrument } from '../loading/useDisplayInstrument';
import { previewItem, RevisionForm } from './RevisionForm';
import { REASONS, reasonsFor } from './revisionReasons';
import { systemAnswers } from './revisionRules';
import { type ReasonChoice, type RevisionEditorInput, useRevisionEditor } from './useRevisionEditor';

export function RevisionEditor({ display, ...input }: RevisionEditorInput & { display: DisplayInstrument }) {
  const { row, instrument } = input.open;
  const { openSheet } = useShell();
  const editor = useRevisionEditor(input);
  const { form, reason, busy, leaveDialog } = editor;
  const [initialData] = useState(() => ({
    ...initialDataFromPrefill(row.prefill),
    ...systemAnswers(row.envelope.data, instrument),
  }));
  return (
    <RevisionForm
      {...{ form, display, initialData, busy }}
      title={t('revisionTitle')}
      name={revisionName(row)}
      label={t('formRevisionLabel')}
      draftId={row.draft_id}
      store={editor.store}
      lockedQuestionNames={row.prefill.lockedQuestionNames}
      saveState={editor.saveState}
      menuItems={[
        { key: 'help', label: t('formHelp'), onPress: () => openSheet('help') },
        previewItem(form),
        { key: 'save', label: t('saveNow'), onPress: () => void editor.saveNow() },
      ]}
      onBack={editor.leave}
      onComplete={editor.complete}
    >
      <ReasonStrip reason={reason} disabled={busy} fallsBack={display.fallsBack} />
      <Sheet
        visible={reason.isChoosing}
        title={t('revisionReason')}
        items={reasonsFor(row.original_outcome).map(({ code, label }) => ({
          key: code,
          label: t(label),
          selected: code === reason.chosen,
          onPress: () => reason.choose(code),
        }))}
        onClose={() => reason.setChoosing(false)}
      />
      {leaveDialog && (
        <ConfirmDialog
          title={t('leaveUnsavedTitle')}
          message={t('leaveUnsavedMessage')}
          confirmLabel={t('leaveAnyway')}
          cancelLabel={t('stay')}
          {...leaveDialog}
        />
      )}
    </RevisionForm>
  );
}

interface ReasonStripProps {
  reason: ReasonChoice;
  disabled: boolean;
  /** The questions are in English instead of the interview's language. */
  fallsBack: boolean;
}

function ReasonStrip({ reason, disabled, fallsBack }: ReasonStripProps) {
  const { ui, typography } = useTheme();
  const styles = useUiStyles();
  const [isExplained, setExplained] = useState(false);
  const entry = REASONS.find(({ code }) => code === reason.chosen);
  const label = t(entry?.label ?? 'revisionReason');
  return (
    <View testID="revision-reason-strip" style={[sheet.strip, { borderBottomColor: ui.border }]}>
      <View style={sheet.row}>
        <Touchable
          testID="revision-reason"
          accessibilityLabel={entry ? `${t('revisionReason')}: ${label}` : label}
          accessibilityState={{ disabled, expanded: reason.isChoosing }}
          disabled={disabled}
          onPress={() => reason.setChoosing(true)}
          style={[sheet.reason, { borderColor: reason.isMissing ? ui.destructiveText : ui.border }]}
        >
          <Text
            numberOfLines={1}
            style={[typography.subhead, sheet.grow, { color: entry ? ui.foreground : ui.mutedForeground }]}
          >
            {label}
          </Text>
          <Chevron direction="down" color={ui.mutedForeground} />
        </Touchable>
        {entry && (
          <Touchable
            testID="revision-notice-toggle"
            accessibilityLabel={t(entry.message)}
            accessibilityState={{ expanded: isExplained }}
            onPress={() => setExplained(!isExplained)}
            style={sheet.info}
          >
            <Icon name={icons.info} color={ui.primary} size={22} />
          </Touchable>
        )}
      </View>
      {reason.isMissing && (
        <Text testID="revision-reason-error" accessibilityRole="alert" style={styles.error}>
          {t('revisionReasonRequired')}
        </Text>
      )}
      {entry && isExplained && (
        <Text testID="revision-notice" style={styles.muted}>
          {t(entry.message)}
        </Text>
      )}
      {fallsBack && (
        <Text numberOfLines={1} style={[typography.caption, { color: ui.mutedForeground }]}>
          {t('questionnaireEnglishFallback')}
        </Text>
      )}
    </View>
  );
}

const sheet = StyleSheet.create({
  strip: {
    gap: spacing.xxs,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xxs,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  row: { flexDirection: 'row', alignItems: 'center' },
  grow: { flex: 1 },
  reason: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    minHeight: controls.minTouchTarget,
    paddingHorizontal: spacing.sm,
    borderWidth: 1,
    borderRadius: radius.lg,
  },
  info: {
    width: controls.minTouchTarget,
    height: controls.minTouchTarget,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
