/** The band that keeps the case in view while the questionnaire scrolls. */
import { StyleSheet, Text, View } from 'react-native';
import { Icon, icons } from '../../kit/icons';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import type { Answers } from '../../model/draft';
import { STICKY } from '../shell/pageParts';
import { caseStripParts, formatLiveCaseSummary, registeredOtherwise, type StripPrefill } from './caseSummary';

interface InterviewCaseStripProps {
  prefill?: StripPrefill | null | undefined;
  uniqueId?: string | null | undefined;
  locationLabel?: string | undefined;
  saveStatus?: string | undefined;
  answers?: Answers | undefined;
  showLiveSummary?: boolean | undefined;
  onBack?: (() => void) | undefined;
  onHeight?: ((height: number) => void) | undefined;
}

const SEPARATOR = ' · ';

export function InterviewCaseStrip(props: InterviewCaseStripProps) {
  const { prefill, uniqueId, locationLabel, saveStatus, answers, showLiveSummary, onBack, onHeight } = props;
  const { ui, typography } = useTheme();
  const isFull = Boolean(showLiveSummary || uniqueId || locationLabel || saveStatus || answers);
  const parts = isFull ? formatLiveCaseSummary(prefill, answers) : caseStripParts(prefill);
  if (parts.length === 0) return null;
  const otherwise = isFull ? registeredOtherwise(prefill, answers) : [];
  const meta = [uniqueId && t('interviewCaseId', { id: uniqueId }), locationLabel].filter(Boolean).join(SEPARATOR);
  const small = [typography.caption, { color: ui.mutedForeground }];
  return (
    <View
      id="tamsel-interview-case-strip"
      testID="interview-case-strip"
      onLayout={({ nativeEvent }) => onHeight?.(Math.ceil(nativeEvent.layout.height))}
      style={[STICKY, sheet.band, { backgroundColor: ui.card, borderColor: ui.border }]}
    >
      {isFull && onBack && (
        <Touchable
          accessibilityLabel={t('backToCollection')}
          testID="interview-back-to-collection"
          onPress={onBack}
          style={sheet.back}
        >
          <Icon name={icons.back} size={22} color={ui.primary} />
        </Touchable>
      )}
      <View style={sheet.lines}>
        {isFull && Boolean(meta || saveStatus) && (
          <View style={sheet.header}>
            <Text testID="interview-case-meta" numberOfLines={1} style={small}>
              {meta}
            </Text>
            <Text testID="interview-save-status" style={small}>
              {saveStatus}
            </Text>
          </View>
        )}
        <Text
          testID="interview-case-summary"
          numberOfLines={1}
          style={[typography.subhead, sheet.summary, { color: ui.foreground }]}
        >
          {parts.join(SEPARATOR)}
        </Text>
        {otherwise.length > 0 && (
          <Text testID="interview-registered-otherwise" style={[typography.caption, { color: ui.warningText }]}>
            {t('interviewRegisteredOtherwise', { details: otherwise.join(SEPARATOR) })}
          </Text>
        )}
      </View>
    </View>
  );
}

const sheet = StyleSheet.create({
  band: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: spacing.xxs,
    paddingVertical: spacing.xxs,
    borderWidth: 1,
    borderRadius: radius.lg,
  },
  back: {
    width: controls.minTouchTarget,
    height: controls.minTouchTarget,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.md,
  },
  lines: { flex: 1, minWidth: 0, paddingHorizontal: spacing.xs },
  header: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: spacing.sm },
  summary: { fontWeight: '600' },
});
