/*
 * Draws the badges that tell what else a search result offers: a postcoordination builder, related
 * pregnancy or perinatal terms, a coding note. `ContextBadges` reads the item's flags and picks
 * the tags, `Tag` turns a kind into colours and an icon, and `Pill` draws the rounded shell. A
 * handler travels down the same path, and its presence alone decides whether a badge can be
 * pressed or is just a labelled image. The components keep no state of their own, so the same
 * item, handlers and theme give the same badges.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, type TextProps, View } from 'react-native';
import Svg, { Circle, Path } from 'react-native-svg';
import { isMandatory, needsBuild, notFinal } from '../../coding/icd11/expression';
import type { PickerItem, RelatedChapter } from '../../coding/icd11/guidanceReplies';
import { chartFor, font, gap, uiRadius, useUi } from '../../kit/desk/formKit';
import { Strokes } from '../../kit/Strokes';
import { Touchable } from '../../kit/Touchable';

interface IconProps {
  color: string;
  size?: number;
}

/**
 * Head and body are drawn on a 24-unit grid, so `size` scales both together. With head `[12, 6,
 * 4]` the circle spans y 2 to 10, and the perinatal body starts below it at y 12. The figure is
 * hidden from screen readers because the pill around it carries the label.
 */
const Figure = ({
  color,
  size = 16,
  head,
  body,
}: IconProps & { head: [x: number, y: number, r: number]; body: string }) => (
  <View aria-hidden>
    <Svg width={size} height={size} viewBox="0 0 24 24">
      <Circle cx={head[0]} cy={head[1]} r={head[2]} fill={color} />
      <Path d={body} fill={color} />
    </Svg>
  </View>
);

export const MaternalIcon = (props: IconProps) => (
  <Figure
    {...props}
    head={[10.5, 3.5, 2.8]}
    body="M8 9.5a2.5 2.5 0 0 1 5 0v0.8a5.2 5.2 0 0 1 4.5 5.2v2h-4.5v6h-3.5v-6h-2.5z"
  />
);

export const PerinatalIcon = (props: IconProps) => (
  <Figure {...props} head={[12, 6, 4]} body="M2 12h20a8 8 0 0 1 -8 8h-4a8 8 0 0 1 -8 -8z" />
);

export const UseIcon = ({ color, size = 24 }: IconProps) => (
  <Strokes path="M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0M8.5 12l2.5 2.5l4.5 -5" color={color} size={size} />
);

/** Small texts follow the system's font size only so far, so that a row's badges still fit. */
export const SmallText = ({ style, ...rest }: TextProps) => (
  <Text maxFontSizeMultiplier={1.3} {...rest} style={[sheet.text, style]} />
);

export interface PillProps {
  label: string;
  fill: string;
  edge: string;
  onPress?: (() => void) | undefined;
  children: ReactNode;
}

/**
 * In both forms a screen reader gets `label`, not the children, which may be no more than "+" or
 * "J". `hitSlop` lets a finger land a little outside the low pill.
 */
export function Pill({ label, fill, edge, onPress, children }: PillProps) {
  const style = [sheet.pill, { backgroundColor: fill, borderColor: edge }];
  return onPress ? (
    <Touchable accessibilityLabel={label} hitSlop={gap.sm} onPress={onPress} style={style}>
      {children}
    </Touchable>
  ) : (
    <View accessible accessibilityRole="image" accessibilityLabel={label} style={style}>
      {children}
    </View>
  );
}

/**
 * `family` and `shade` select the colours in `Tag`. The two build kinds share a family and differ
 * by shade only. `as const` keeps the literal types, which `colours[shade]` and the `kind`
 * property depend on.
 */
const TAG_LOOKS = {
  post: { family: 1, shade: 'tint', Icon: undefined },
  required: { family: 1, shade: 'soft', Icon: undefined },
  maternal: { family: 0, shade: 'soft', Icon: MaternalIcon },
  perinatal: { family: 4, shade: 'soft', Icon: PerinatalIcon },
  note: { family: 2, shade: 'soft', Icon: undefined },
} as const;

interface TagProps {
  label: string;
  kind: keyof typeof TAG_LOOKS;
  onPress?: (() => void) | undefined;
  children: string;
}

export function Tag({ label, kind, onPress, children }: TagProps) {
  const { t } = useUi();
  const { family, shade, Icon } = TAG_LOOKS[kind];
  const colours = chartFor(t, family, false);
  return (
    <Pill label={label} fill={colours[shade]} edge={colours.foreground} onPress={onPress}>
      {Icon && <Icon color={colours.foreground} />}
      <SmallText style={{ color: colours.foreground }}>{children}</SmallText>
    </Pill>
  );
}

/**
 * The flag has to be exactly true, so an absent one counts as no. An item that `notFinal` reports
 * gets no build badge, whatever its flag says.
 */
const canBuild = (item: PickerItem) => item.postcoordination === true && !notFinal(item);

/**
 * These conditions have to match the tags in `ContextBadges`. A flag added there alone would never
 * show on an item that has no other badge, and `ResultRow` would leave out its divider.
 */
export const hasBadges = (item: PickerItem): boolean =>
  Boolean(canBuild(item) || item.related_maternal || item.related_perinatal || item.has_coding_note);

export interface ContextBadgesProps {
  item: PickerItem;
  /**
   * Leave a handler out to get a badge that only informs. The tags pass `onRelated && ...` so that
   * a missing handler stays undefined and doesn't become a pressable no-op.
   */
  onRelated?: ((chapter: RelatedChapter) => void) | undefined;
  onBuild?: (() => void) | undefined;
  onDetails?: (() => void) | undefined;
  /** Without a row of their own. */
  bare?: boolean | undefined;
}

/** "J" and "K" are the first letters of the codes of the pregnancy and the perinatal chapter. */
export function ContextBadges({ item, onRelated, onBuild, onDetails, bare }: ContextBadgesProps) {
  if (!hasBadges(item)) return null;
  // `mandatory` sets the look and the label, while `needsBuild` sets the words. With a handler the
  // tag reads "+ Build (required)" or "+ Build"; without one it is "+" in either case.
  const mandatory = isMandatory(item);
  const tags = (
    <>
      {canBuild(item) && (
        <Tag
          kind={mandatory ? 'required' : 'post'}
          label={mandatory ? 'Mandatory postcoordination' : 'Postcoordination available'}
          onPress={onBuild}
        >
          {onBuild ? (needsBuild(item) ? '+ Build (required)' : '+ Build') : '+'}
        </Tag>
      )}
      {item.related_maternal && (
        <Tag kind="maternal" label="Open pregnancy related terms" onPress={onRelated && (() => onRelated('maternal'))}>
          J
        </Tag>
      )}
      {item.related_perinatal && (
        <Tag
          kind="perinatal"
          label="Open perinatal related terms"
          onPress={onRelated && (() => onRelated('perinatal'))}
        >
          K
        </Tag>
      )}
      {item.has_coding_note && (
        <Tag kind="note" label={onDetails ? 'Open coding note' : 'Coding note available'} onPress={onDetails}>
          ☰
        </Tag>
      )}
    </>
  );
  // As a bare fragment the tags become direct children of the caller's row and wrap together with
  // its other items.
  return bare ? tags : <View style={sheet.row}>{tags}</View>;
}

/**
 * `SmallText` stops growing at 1.3, where a line of 20 becomes 26. With the two borders of 1 that
 * just fills the pill's minimum height of 28.
 */
const sheet = StyleSheet.create({
  text: { fontSize: font.body, lineHeight: 20, fontWeight: '600' },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: gap.sm },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: gap.xs,
    minHeight: 28,
    paddingHorizontal: 10,
    borderWidth: 1,
    borderRadius: uiRadius.full,
  },
});
