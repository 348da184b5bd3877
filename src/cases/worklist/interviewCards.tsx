/** The pieces of the interviewer's list: the card of one interview, and the chips that choose a part of the list. */
import { memo, useCallback, useState } from 'react';
import { Pressable, type StyleProp, StyleSheet, Text, type TextStyle, View, type ViewStyle } from 'react-native';
import { Button, TextLink } from '../../kit/phone/phoneControls';
import { Notice as KitNotice, type NoticeTone } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { controls, controlText, radius, spacing, type Theme, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { CaseCard } from '../caseCard';
import { type ChoiceModel, ChoiceSheet } from '../fields/pickers';
import type { InterviewAction, InterviewCounts, InterviewFilter, InterviewItem } from './interviewList';

export const mutedSubhead = ({ ui, typography }: Theme): TextStyle => ({
  ...typography.subhead,
  color: ui.mutedForeground,
});
export const mutedCaption = ({ ui, typography }: Theme): TextStyle => ({
  ...typography.caption,
  color: ui.mutedForeground,
});
export const foregroundBody = ({ ui, typography }: Theme): TextStyle => ({ ...typography.body, color: ui.foreground });

export function Notice({ text, tone = 'info' }: { text: string; tone?: NoticeTone | undefined }) {
  return <KitNotice tone={tone}>{text}</KitNotice>;
}

interface InterviewCardProps {
  item: InterviewItem;
  onAction: (action: InterviewAction) => void;
  onRetryDemo: (item: InterviewItem) => void;
  onDelete?: ((item: InterviewItem) => void) | undefined;
}

/** What a press on the card itself opens: the death that it is about. */
function caseActionOf({ action }: InterviewItem): InterviewAction | undefined {
  if (action?.type === 'case') return action;
  if (action?.type !== 'revise' || !action.source.death_id) return undefined;
  const { death_id: deathId, project_id: projectId } = action.source;
  return { type: 'case', label: action.label, deathId, projectId };
}

export const InterviewCard = memo(function InterviewCard({
  item,
  onAction,
  onRetryDemo,
  onDelete,
}: InterviewCardProps) {
  const theme = useTheme();
  const styles = useUiStyles();
  const { action, deletable, discardable, retryLabel } = item;
  const caseAction = caseActionOf(item);
  const caption = mutedCaption(theme);
  const card = (
    <CaseCard
      idBelowTitle
      testID={`interview-${item.key}`}
      title={item.title}
      caseId={item.caseId}
      ageYears={item.ageYears}
      sex={item.sex}
      dateOfDeath={item.dateOfDeath}
      area={item.unit}
      badges={[item.badge]}
      actions={
        (action || deletable) && (
          <>
            {action && <Button label={action.label} onPress={() => onAction(action)} style={sheet.mainAction} />}
            {deletable && onDelete && (
              <TextLink tone="destructive" label={t('deleteDraft')} onPress={() => onDelete(item)} />
            )}
          </>
        )
      }
    >
      {item.timeText ? (
        <Text style={caption} testID="time-line">
          {item.timeText}
        </Text>
      ) : null}
      {item.lines.map(({ text, tone }) => (
        <Text key={text} style={tone === 'error' ? styles.error : caption}>
          {text}
        </Text>
      ))}
      {discardable && onDelete && (
        <Button size="sm" kind="danger" label={t('discard')} onPress={() => onDelete(item)} />
      )}
      {retryLabel && <Button size="sm" kind="secondary" label={retryLabel} onPress={() => onRetryDemo(item)} />}
    </CaseCard>
  );
  if (!caseAction) return card;
  // No control of its own for screen readers and keyboards: they would no longer find the buttons inside.
  return (
    <Pressable
      accessible={false}
      focusable={false}
      tabIndex={-1}
      onPress={() => onAction(caseAction)}
      style={sheet.pressable}
      testID={`open-${item.key}`}
    >
      {card}
    </Pressable>
  );
});

const CHIPS: readonly InterviewFilter[] = ['todo', 'drafts'];
const MORE: readonly InterviewFilter[] = ['sent', 'revisions', 'all'];
const FILTER_LABELS: Readonly<Record<InterviewFilter, string>> = {
  todo: 'filterTodo',
  drafts: 'filterDrafts',
  sent: 'filterSent',
  revisions: 'filterRevisions',
  all: 'filterAll',
};

export const chipStyle = ({ ui }: Theme, textScale: number, selected: boolean): ViewStyle => ({
  minHeight: controls.compactHeight * Math.max(1, textScale),
  alignItems: 'center',
  justifyContent: 'center',
  paddingHorizontal: spacing.md,
  borderRadius: radius.full,
  backgroundColor: selected ? ui.primaryTint : ui.card,
});

export const chipTextStyle = ({ ui, typography }: Theme, textScale: number, selected: boolean): TextStyle => ({
  ...typography.subhead,
  ...controlText,
  lineHeight: 22 * textScale,
  fontWeight: selected ? '600' : '400',
  color: selected ? ui.primary : ui.foreground,
});

interface FilterChipProps {
  label: string;
  accessibilityLabel?: string | undefined;
  selected: boolean;
  onPress: () => void;
}

function FilterChip({ label, accessibilityLabel = label, selected, onPress }: FilterChipProps) {
  const theme = useTheme();
  return (
    <Touchable
      accessibilityRole="tab"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ selected }}
      hitSlop={{ top: spacing.xxs, bottom: spacing.xxs }}
      onPress={onPress}
      style={({ pressed }) => [chipStyle(theme, theme.textScale, selected), pressed && sheet.pressed]}
    >
      <Text numberOfLines={1} style={chipTextStyle(theme, theme.textScale, selected)}>
        {label}
      </Text>
    </Touchable>
  );
}

interface FilterChipsProps {
  value: InterviewFilter;
  counts: InterviewCounts;
  onChange: (filter: InterviewFilter) => void;
  style?: StyleProp<ViewStyle>;
}

export function FilterChips({ value, counts, onChange, style }: FilterChipsProps) {
  const [open, setOpen] = useState(false);
  const textOf = useCallback(
    (filter: InterviewFilter) => {
      const label = t(FILTER_LABELS[filter]);
      const count = filter === 'all' ? 0 : counts[filter];
      return count > 0 ? t('filterCount', { label, count }) : label;
    },
    [counts],
  );
  const buildMore = useCallback((): ChoiceModel => {
    const rows = MORE.map((filter) => ({
      key: filter,
      label: textOf(filter),
      selected: filter === value,
      onPick() {
        setOpen(false);
        onChange(filter);
      },
    }));
    return { sections: [{ key: 'filters', rows }] };
  }, [textOf, value, onChange]);
  const fromMore = value === 'sent' || value === 'revisions';
  return (
    <View accessibilityRole="tablist" style={[sheet.chips, style]}>
      {CHIPS.map((filter) => (
        <FilterChip
          key={filter}
          label={textOf(filter)}
          selected={filter === value}
          onPress={() => onChange(filter === value ? 'all' : filter)}
        />
      ))}
      <FilterChip
        label={fromMore ? t('filterMoreActive', { label: t(FILTER_LABELS[value]) }) : t('filterMore')}
        accessibilityLabel={t('filterMore')}
        selected={fromMore}
        onPress={() => setOpen(true)}
      />
      <ChoiceSheet
        visible={open}
        title={t('filterMore')}
        searchable={false}
        onClose={() => setOpen(false)}
        build={buildMore}
      />
    </View>
  );
}

const sheet = StyleSheet.create({
  mainAction: { flexGrow: 1, minWidth: 140 },
  pressable: { minHeight: controls.minTouchTarget },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs },
  pressed: { opacity: 0.7 },
});
