/** The questions of an interview with their answers, as a coder reads them. */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import type { CategoryItem } from '../../coding/contracts/category';
import { useUiStyles } from '../../kit/phone/ui';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import type { JsonValue } from '../../lib/check';
import { isText } from '../../lib/guards';
import type { RenderMedia } from '../media/renderMedia';
import { type AnswerTone, answerText, answerTone, isMediaReference, keyLabel, splitFieldId } from './answerText';

const NARRATIVE_FIELD = 'Id10476';
const LONG_TEXT = 40;
/** A phone's answer column would break such a word in the middle. */
const LONG_WORD = /[^\s-]{13}/;

interface MediaProps {
  renderMedia?: RenderMedia | undefined;
}

export const QuestionRows = ({ items, renderMedia }: MediaProps & { items: readonly CategoryItem[] }) => (
  <View>
    {items.map((item, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: labels may repeat, and the order is fixed
      <QuestionRow key={at} item={item} first={at === 0} renderMedia={renderMedia} />
    ))}
  </View>
);

function QuestionRow({ item, first, renderMedia }: MediaProps & { item: CategoryItem; first: boolean }) {
  const { ui, typography, narrow } = useTheme();
  const { value } = item;
  const tone = answerTone(value, item.flip, item.info);
  const answer = answerText(value);
  const { id, text } = splitFieldId(item.label);
  const isMedia = renderMedia !== undefined && isMediaReference(value);
  const needsRoom = id === NARRATIVE_FIELD || answer.length > LONG_TEXT || (narrow && LONG_WORD.test(answer));
  const isLong = !isMedia && !tone && isText(value) && needsRoom;
  const question = [typography.subhead, sheet.question, { color: ui.foreground }];
  // A phone has no width to spare for the field's id, so there it takes a line of its own.
  const clearOfId = !narrow && sheet.clearOfId;
  const content = <CategoryValue value={value} renderMedia={renderMedia} />;
  return (
    <View style={[sheet.row, !first && [sheet.separated, { borderTopColor: ui.separator }]]}>
      {id !== undefined && (
        <Text style={[typography.caption, narrow ? sheet.idAbove : sheet.idBeside, { color: ui.mutedForeground }]}>
          {id}
        </Text>
      )}
      {isMedia || isLong ? (
        <>
          <Text style={[question, clearOfId]}>{text}</Text>
          <View style={isLong ? sheet.longText : sheet.media}>{content}</View>
        </>
      ) : (
        <View style={[sheet.sideBySide, clearOfId]}>
          <Text style={[question, sheet.questionColumn]}>{text}</Text>
          <View style={sheet.answerColumn}>{tone && answer ? <AnswerBadge tone={tone} text={answer} /> : content}</View>
        </View>
      )}
    </View>
  );
}

function AnswerBadge({ tone, text }: { tone: AnswerTone; text: string }) {
  const { ui, typography } = useTheme();
  const backgroundColor = { red: ui.destructive, green: ui.success, info: ui.primary }[tone];
  const color = tone === 'red' ? ui.destructiveForeground : ui.primaryForeground;
  return (
    <Text
      {...(tone === 'info' && { accessibilityLabel: `Informational response: ${text}` })}
      style={[typography.subhead, sheet.badge, { backgroundColor, color }]}
    >
      {text}
    </Text>
  );
}

export function CategoryValue({ value, renderMedia }: MediaProps & { value: JsonValue }): ReactNode {
  const styles = useUiStyles();
  if (value === null || value === '') return null;
  if (renderMedia && isMediaReference(value)) return renderMedia(value);
  if (typeof value !== 'object') return <Text style={styles.text}>{String(value)}</Text>;
  const entries: [label: string | undefined, JsonValue][] = Array.isArray(value)
    ? value.map((element) => [undefined, element])
    : isText(value.label) && value.value !== undefined
      ? [[value.label, value.value]]
      : Object.entries(value).map(([key, member]) => [keyLabel(key), member]);
  return entries.map(([label, member], at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the order is fixed
    <View key={at} style={at > 0 && sheet.nextEntry}>
      {label !== undefined && <Text style={styles.muted}>{label}</Text>}
      <CategoryValue value={member} renderMedia={renderMedia} />
    </View>
  ));
}

const sheet = StyleSheet.create({
  row: { paddingVertical: spacing.xs },
  separated: { borderTopWidth: StyleSheet.hairlineWidth },
  idAbove: { alignSelf: 'flex-end', marginTop: -spacing.xxs },
  idBeside: { position: 'absolute', top: spacing.xs, right: 0 },
  clearOfId: { paddingRight: 64 },
  question: { fontWeight: '600' },
  sideBySide: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.sm },
  questionColumn: { width: '58%' },
  answerColumn: { flex: 1, minWidth: 0 },
  longText: { paddingTop: spacing.xxs, paddingLeft: spacing.sm },
  media: { paddingTop: spacing.xs },
  nextEntry: { paddingTop: spacing.xxs },
  badge: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    overflow: 'hidden',
    borderRadius: radius.md,
    paddingHorizontal: spacing.xs,
    paddingVertical: 2,
    fontWeight: '700',
  },
});
