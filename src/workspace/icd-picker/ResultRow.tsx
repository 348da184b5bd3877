/*
 * Draws one search result: the code and title with their buttons, a line of chips and badges, and
 * an age restriction's note. The item is first reduced to a single `kind`, which picks both the
 * spoken hint of the title and the chip below it, so the two agree. `inline` and the system's font
 * scale decide where the buttons go. The row keeps no state, and each press goes to a callback of
 * the parent.
 */
import type { Ref } from 'react';
import { type HostInstance, type LayoutChangeEvent, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { needsBuild, notFinal } from '../../coding/icd11/expression';
import type { PickerItem, RelatedChapter } from '../../coding/icd11/guidanceReplies';
import { resultStop } from '../../kit/desk/arrowKeys';
import { Button, Chevron, font, gap, useUi } from '../../kit/desk/formKit';
import { Icon, icons } from '../../kit/icons';
import { Touchable } from '../../kit/Touchable';
import { controls } from '../../kit/theme/theme';
import { ContextBadges, hasBadges, Pill, SmallText, UseIcon } from './ContextBadges';

/** From this system font scale on, the title and its buttons no longer share a line. */
export const STACK_FONT_SCALE = 1.5;

/**
 * Stands in for a missing note in the badge's spoken label only. The written note under the row is
 * left out in that case.
 */
const DEFAULT_AGE_NOTE = 'Usually used only for certain age groups.';

/**
 * The keys are the possible values of `kind`. A new kind needs an entry here and one in `chip`.
 */
const HINTS = {
  category: 'Opens the hierarchy to choose a more specific code',
  extension: 'Explains how to use an extension code',
  build: 'Opens the builder, because postcoordination is mandatory',
  usable: 'Selects this code',
};

export interface ResultRowProps {
  item: PickerItem;
  /** It is the picker's selection. */
  staged?: boolean | undefined;
  /** There is room for buttons beside the title. */
  inline: boolean;
  /**
   * Set by the picker for the row last acted on, so that closing a card can put the focus back on
   * its title.
   */
  titleRef?: Ref<HostInstance> | undefined;
  onTitle: () => void;
  onUse: () => void;
  onDetails: () => void;
  onRelated: (chapter: RelatedChapter) => void;
  onBuild: () => void;
  onLayout?: ((event: LayoutChangeEvent) => void) | undefined;
}

export function ResultRow(props: ResultRowProps) {
  const { item, staged, inline, onTitle, onUse, onDetails, onRelated, onBuild, onLayout } = props;
  const { t } = useUi();
  // A scale of 1.4 keeps title and buttons on one line, while 1.5 puts the buttons below. The info
  // icon then also gets the word "Details", as there is room for it.
  const stacked = useWindowDimensions().fontScale >= STACK_FONT_SCALE;
  const { code, title, restriction_note } = item;
  // The order matters: what `notFinal` reports comes before a required build. A category that also
  // demands postcoordination is thus shown as a category, with "Choose specific" as its chip.
  const kind = notFinal(item)?.kind ?? (needsBuild(item) ? 'build' : 'usable');
  // A match on the title itself would only repeat it, so it is blanked. The markup tests this with
  // a ternary, not `&&`, because an empty string placed directly in a `View` can raise an error in
  // React Native.
  const matched = item.matching_text === title ? '' : item.matching_text;
  // This is the test `ContextBadges` applies itself, so the divider appears only when badges
  // really follow it.
  const badges = hasBadges(item);
  const primary = { fill: t.background, edge: t.primary };

  // A usable code has no chip when `inline` is set, because its "Use" button is then beside the
  // title. A required build has none either, since the build badge on the same line does that job.
  // The category chip does the same as a press on the title, and the extension chip has no handler
  // and only informs.
  const chip = {
    usable: !inline && (
      <Pill {...primary} label={`Use ${code}`} onPress={onUse}>
        <UseIcon color={t.primary} size={16} />
        <SmallText style={{ color: t.primary }}>Use</SmallText>
      </Pill>
    ),
    category: (
      <Pill {...primary} label={`Choose a more specific code under ${code}`} onPress={onTitle}>
        <SmallText style={{ color: t.primary }}>Choose specific</SmallText>
        <Chevron direction="right" size={14} color={t.primary} />
      </Pill>
    ),
    extension: (
      <Pill fill={t.muted} edge={t.border} label={`Extension code ${code}: add it to a stem`}>
        <SmallText style={{ color: t.mutedForeground }}>Extension</SmallText>
      </Pill>
    ),
    build: false,
  }[kind];

  // The second line is rendered only if it has content, so a plain row has no empty gap. The info
  // button measures 32 and has a `hitSlop` of 6 on each side, which makes 32 + 6 + 6 = 44 to
  // touch.
  return (
    <View
      onLayout={onLayout}
      style={[sheet.row, { borderBottomColor: t.border }, staged && { backgroundColor: t.accent }]}
    >
      <View testID="result-line" style={!stacked && sheet.line}>
        <Touchable
          {...resultStop}
          ref={props.titleRef}
          accessibilityLabel={`${code} ${title}`}
          accessibilityHint={HINTS[kind]}
          onPress={onTitle}
          style={[sheet.title, !stacked && sheet.grow]}
        >
          <Text style={[sheet.titleText, { color: t.foreground }]}>
            <Text style={[sheet.code, { color: staged ? t.foreground : t.mutedForeground }]}>{code} — </Text>
            {title}
          </Text>
        </Touchable>
        {inline ? (
          <View testID="result-actions" style={sheet.line}>
            {kind === 'usable' && (
              <Button variant="outline" size="sm" label="Use" accessibilityLabel={`Use ${code}`} onPress={onUse} />
            )}
            <Button
              variant="outline"
              size="sm"
              label="Details"
              accessibilityLabel={`Details of ${code}`}
              onPress={onDetails}
            />
          </View>
        ) : (
          <Touchable
            accessibilityLabel={`Details of ${code}`}
            hitSlop={6}
            onPress={onDetails}
            style={stacked ? [sheet.line, sheet.stackedInfo] : sheet.info}
          >
            <Icon name={icons.info} color={t.primary} />
            {stacked && <SmallText style={{ color: t.primary }}>Details</SmallText>}
          </Touchable>
        )}
      </View>
      {chip || badges || item.age_restricted || matched ? (
        <View testID="result-meta" style={[sheet.line, sheet.meta]}>
          {chip}
          {chip && badges && <View testID="use-divider" style={[sheet.divider, { backgroundColor: t.border }]} />}
          <ContextBadges bare item={item} onRelated={onRelated} onBuild={onBuild} onDetails={onDetails} />
          {item.age_restricted && (
            <Pill
              fill={t.warning}
              edge={t.warningBorder}
              label={`Age-restricted: ${restriction_note ?? DEFAULT_AGE_NOTE}`}
            >
              <SmallText style={[sheet.caption, { color: t.warningForeground }]}>age-restricted</SmallText>
            </Pill>
          )}
          {matched ? (
            <SmallText numberOfLines={1} style={[sheet.caption, { color: t.mutedForeground }]}>
              Matched: {matched}
            </SmallText>
          ) : null}
        </View>
      ) : null}
      {item.age_restricted && restriction_note ? (
        <SmallText style={[sheet.caption, sheet.note, { color: t.warningText }]}>{restriction_note}</SmallText>
      ) : null}
    </View>
  );
}

/**
 * `caption` is applied after the base style of `SmallText` and so overrides its size and its
 * weight of 600. Its `flexShrink` lets a long matched text be cut off at the row's edge. Tabular
 * figures give the digits of the codes equal widths.
 */
const sheet = StyleSheet.create({
  row: { paddingHorizontal: gap.md, paddingVertical: gap.xs, borderBottomWidth: StyleSheet.hairlineWidth },
  line: { flexDirection: 'row', alignItems: 'center', gap: gap.sm },
  meta: { flexWrap: 'wrap', paddingBottom: gap.sm },
  grow: { flex: 1 },
  title: { minHeight: controls.minTouchTarget, justifyContent: 'center', paddingVertical: gap.xs },
  titleText: { fontSize: font.title, lineHeight: 22, fontWeight: '600' },
  code: { fontWeight: '400', fontVariant: ['tabular-nums'] },
  info: { minWidth: 32, minHeight: 32, alignItems: 'center', justifyContent: 'center' },
  stackedInfo: { minHeight: controls.minTouchTarget },
  divider: { width: 1, height: 20 },
  caption: { flexShrink: 1, fontSize: font.caption, lineHeight: 16, fontWeight: '400' },
  note: { paddingBottom: gap.sm },
});
