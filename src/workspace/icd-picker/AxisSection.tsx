/*
 * Renders one axis of the expression builder: a title that can fold on a phone, a search within
 * the axis's subtrees, and a tree of options. It keeps only view state, namely what is unfolded,
 * whether a search is active and whether a long list is shown in full. The chosen options and the
 * loaded levels belong to the parent; picks and requests for deeper levels go up through callbacks
 * and come back as new props. `OptionList` calls itself for each loaded level, with the same props
 * and other options.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { CAUSING_AXIS } from '../../coding/icd11/expression';
import type { AxisRule, DorisAxis, DorisOption, DorisOptionList } from '../../coding/icd11/guidanceReplies';
import { heading } from '../../kit/accessibility';
import {
  Alert,
  Button,
  type ButtonProps,
  Chevron,
  FoldButton,
  gap,
  Label,
  Muted,
  Separator,
  useUi,
} from '../../kit/desk/formKit';
import { controls } from '../../kit/theme/theme';
import { useAction } from '../../kit/useAction';
import { OptionRow } from './cardParts';
import { optionOf } from './loadBuild';
import { errorMessage } from './pickerErrors';
import { ScopedSearch } from './ScopedSearch';
import type { Post } from './usePost';

const OPTIONS_AT_FIRST = 8;

/**
 * Typed as a full record, so a rule added to `AxisRule` does not compile until it has a hint here.
 */
const RULE_HINTS: Record<AxisRule, string> = {
  AllowedExceptFromSameBlock: '(choose across different blocks)',
  NotAllowed: '(choose one)',
  AllowAlways: '(choose one or more)',
};

interface ListProps {
  axis: DorisAxis;
  chosen: readonly DorisOption[];
  /** The options loaded so far under each parent URI. */
  levels: Record<string, DorisOptionList>;
  /**
   * Called for chosen and unchosen rows alike; the owner of `chosen` decides whether that adds or
   * removes.
   */
  onPick: (option: DorisOption) => void;
  /**
   * Has to reject when loading fails, since `MoreChoices` takes its message from the rejection.
   */
  onMore: (parent: DorisOption) => Promise<void>;
}

export interface AxisSectionProps extends ListProps {
  post: Post;
  notKnown: boolean;
  onNotKnown: () => void;
}

export function AxisSection({ post, notKnown, onNotKnown, ...list }: AxisSectionProps) {
  const { axis, chosen, levels, onPick } = list;
  const { phone } = useUi();
  // Read once, on mounting: an axis with preselected values starts open, and later picks do not
  // fold or unfold it.
  const [unfolded, setUnfolded] = useState(chosen.length > 0);
  const [searching, setSearching] = useState(false);
  // A required axis does not fold, even on a phone, so a choice that is still missing stays in
  // view.
  const folds = phone && !axis.required;
  const open = unfolded || !folds;
  // With two options chosen this gives ' · 2 chosen' in the visible title and ', 2 chosen' in the
  // button's accessibility label; with none, nothing.
  const count = (separator: string) => (chosen.length > 0 ? `${separator}${chosen.length} chosen` : '');

  // A value that was found by searching stays visible as a row of its own.
  const listed = [...axis.options, ...Object.values(levels).flatMap(({ items }) => items)];
  // `levels` is one flat map for all depths, so an option picked deep in the tree counts as listed
  // and is not repeated at the top.
  const unlisted = chosen.filter(({ code }) => !listed.some((option) => option.code === code));

  const title = (
    <Label {...(!folds && heading(3))} style={sheet.shrink}>
      {open ? `${axis.label} (${axis.instruction ?? (axis.required ? 'required' : 'optional')}.) ` : axis.label}
      <Muted style={sheet.hint}>{open ? RULE_HINTS[axis.allow_multiple_values] : ` (optional)${count(' · ')}`}</Muted>
    </Label>
  );

  return (
    <View testID={`axis-${axis.id}`} style={{ gap: gap.sm }}>
      <Separator />
      {folds ? (
        <FoldButton
          label={`${axis.label}, optional${count(', ')}`}
          expanded={open}
          onPress={() => setUnfolded(!open)}
          style={sheet.fold}
        >
          <Chevron expanded={open} size={18} />
          {title}
        </FoldButton>
      ) : (
        title
      )}
      {open && (
        <>
          {axis.id === CAUSING_AXIS && axis.required && (
            <OptionRow accessibilityLabel="Causing condition not known" selected={notKnown} onPress={onNotKnown}>
              Causing condition not known
            </OptionRow>
          )}
          {axis.subtree_uris.length > 0 && (
            <ScopedSearch
              label={axis.label}
              subtreeUris={axis.subtree_uris}
              post={post}
              isActive={(code) => chosen.some((option) => option.code === code)}
              onChoose={(result) => onPick({ ...optionOf(result), block_uri: result.uri })}
              onActive={setSearching}
            />
          )}
          {!searching && <OptionList {...list} options={[...axis.options, ...unlisted]} />}
        </>
      )}
    </View>
  );
}

function OptionList({ options, ...list }: ListProps & { options: readonly DorisOption[] }) {
  const { axis, chosen, levels, onPick, onMore } = list;
  const [showAll, setShowAll] = useState(false);
  const isChosen = ({ code }: DorisOption) => chosen.some((option) => option.code === code);
  // Filtered before counting, so that the number on the "Show all" button matches the rows it
  // reveals.
  const all = options.filter(({ code, title }) => code || title);
  // A chosen option stays visible beyond the limit: of 12 options with the tenth chosen, nine are
  // shown, and the button offers all 12.
  const shown = all.filter((option, at) => showAll || at < OPTIONS_AT_FIRST || isChosen(option));
  return (
    <View style={sheet.list}>
      {shown.map((option) => {
        // An entry without both a code and a URI cannot be picked; it is shown as the heading of a
        // block, though it may still have a level nested below it.
        const { code, title, uri } = option;
        const level = levels[uri];
        return (
          <View key={`${code} ${uri} ${title}`} style={sheet.list}>
            {code && uri ? (
              <OptionRow
                accessibilityLabel={`${axis.label} ${code} ${title}`}
                selected={isChosen(option)}
                onPress={() => onPick(option)}
              >
                {`${code} — ${title}`}
              </OptionRow>
            ) : (
              <Muted style={sheet.block}>▷ {title}</Muted>
            )}
            {level || (option.has_children && uri) ? (
              <View style={sheet.nested}>
                {level ? <OptionList {...list} options={level.items} /> : <MoreChoices load={() => onMore(option)} />}
              </View>
            ) : null}
          </View>
        );
      })}
      {shown.length < all.length && (
        <MoreButton
          label={`Show all ${all.length}`}
          accessibilityLabel={`Show all ${all.length} options`}
          onPress={() => setShowAll(true)}
        />
      )}
    </View>
  );
}

/**
 * On success the parent's `levels` gains an entry and the list replaces this component; on failure
 * it stays, so the button can be pressed again.
 */
function MoreChoices({ load }: { load: () => Promise<void> }) {
  const { busy, message, attempt } = useAction();
  return (
    <>
      <MoreButton
        label={busy ? 'Loading…' : 'More choices'}
        accessibilityLabel="More choices"
        disabled={busy}
        onPress={() => void attempt(load, errorMessage)}
      />
      {message ? <Alert variant="destructive">{message}</Alert> : null}
    </>
  );
}

function MoreButton(props: ButtonProps) {
  const { t } = useUi();
  return (
    <Button {...props} variant="ghost" size="sm" style={sheet.start}>
      <Label style={{ color: t.primary }}>{props.label}</Label>
      <Chevron direction="down" size={16} color={t.primary} />
    </Button>
  );
}

const sheet = StyleSheet.create({
  shrink: { flexShrink: 1 },
  start: { alignSelf: 'flex-start' },
  hint: { fontWeight: '400' },
  fold: { flexDirection: 'row', alignItems: 'center', gap: gap.xs, minHeight: controls.minTouchTarget },
  list: { gap: 2 },
  block: { paddingHorizontal: gap.sm, paddingVertical: gap.xs },
  nested: { marginLeft: gap.xl },
});
