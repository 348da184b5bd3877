/*
 * Puts together the whole search window: header, query field, results, cards and footer.
 * `IcdPicker` creates one picker, follows its store and hands picker and state down to
 * `PickerBody` and `Footer`. Input calls the picker's methods, the store changes, and everything
 * is drawn again from the new state. Requests from the picker and the cards leave through
 * `onMessage`. The picker has to be started after mounting and stopped before it goes, which an
 * effect takes care of.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import {
  type HostInstance,
  KeyboardAvoidingView,
  ScrollView,
  type ScrollViewInstance,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { PickerItem } from '../../coding/icd11/guidanceReplies';
import { resultKeys, resultStop } from '../../kit/desk/arrowKeys';
import { Alert, Button, gap, Input, Label, Muted, SectionTitle, useUi } from '../../kit/desk/formKit';
import { putKeyboardAway } from '../../kit/phone/keyboard';
import { Touchable } from '../../kit/Touchable';
import { useStore } from '../../lib/createStore';
import { useStableCallback } from '../../lib/useStableCallback';
import { keyboardDismissMode } from '../../platform/input';
import { MAX_QUERY_LENGTH, SEARCH_PROMPT } from './autoSearch';
import { BuildCard } from './BuildCard';
import { Reveal } from './cardParts';
import { Footer } from './Footer';
import { createPicker, type Picker, type PickerState, rowKey } from './picker';
import type { PickerInit, PickerMessage } from './pickerBridge';
import { ResultRow } from './ResultRow';
import { DetailsCard, HierarchyCard, RelatedCard } from './readingCards';
import { type Post, type SendMessage, usePost } from './usePost';

export interface IcdPickerProps {
  init: PickerInit;
  /**
   * Neither `revision` nor `generation` is read for its value here. A change of either only
   * restarts the picker.
   */
  revision: number;
  generation: number;
  onMessage: SendMessage;
  onClose: () => void;
}

export function IcdPicker({ init, revision, generation, onMessage, onClose }: IcdPickerProps) {
  const { t } = useUi();
  const insets = useSafeAreaInsets();
  const post = usePost(onMessage);
  // The picker keeps the `send` it was created with, while `onMessage` may be another function on
  // a later render, so the callback has to be a stable one. The empty function drops the reply, as
  // these messages expect none.
  const send = useStableCallback((message: PickerMessage) => onMessage(message, () => {}));
  // The initialiser runs on mounting only, so a later `init` doesn't reach the picker. The title,
  // the accent and the "Add uncoded text" link, however, are read from the current `init` on each
  // render.
  const [picker] = useState(() => createPicker(init, post, send));
  const state = useStore(picker.store);
  const { status } = state;

  // biome-ignore lint/correctness/useExhaustiveDependencies: either change voids what is under way
  useEffect(() => {
    // On a changed revision or generation React first runs the old cleanup and then this effect,
    // so the same picker is stopped and started again. `stop` is returned without being called.
    // Like `type` and `reset` below it is passed on detached from `picker`, so these methods must
    // not depend on `this`.
    picker.start();
    return picker.stop;
  }, [picker, revision, generation]);

  // The header takes the accent only in the six-digit form: `#1A2b3c` passes, while `#fff` or
  // `red` falls back to the theme's primary colour. The view with `aria-live` stays mounted even
  // when empty, because screen readers announce changes inside a region they already know.
  return (
    <KeyboardAvoidingView
      {...resultKeys}
      behavior="padding"
      accessibilityViewIsModal
      style={[
        sheet.fill,
        { backgroundColor: t.background, paddingTop: insets.top, paddingLeft: insets.left, paddingRight: insets.right },
      ]}
    >
      <View style={[sheet.header, { borderTopColor: /^#[0-9a-f]{6}$/i.test(init.accent) ? init.accent : t.primary }]}>
        <SectionTitle style={sheet.fill}>{init.title}</SectionTitle>
        <Button
          variant="outline"
          size="sm"
          label="Reset"
          accessibilityLabel="Reset search and current selection"
          onPress={picker.reset}
        />
        <Button variant="outline" size="sm" label="Close" accessibilityLabel="Close search" onPress={onClose} />
      </View>
      <View testID="picker-search" style={[sheet.search, { borderBottomColor: t.border }]}>
        <Input
          {...resultStop}
          accessibilityLabel={SEARCH_PROMPT}
          placeholder={SEARCH_PROMPT}
          value={state.query}
          onChangeText={picker.type}
          onSubmitEditing={() => {
            putKeyboardAway();
            void picker.search();
          }}
          // With a real keyboard the focus stays, for the arrow keys. A browser knows only the older property.
          {...({ blurOnSubmit: false } as object)}
          returnKeyType="search"
          maxLength={MAX_QUERY_LENGTH}
          autoFocus
          autoCorrect={false}
          autoCapitalize="none"
        />
        {status?.error && <Alert variant="destructive">{status.text}</Alert>}
        <View style={sheet.statusRow}>
          <View aria-live="polite" style={sheet.fill}>
            {status && !status.error && <Muted>{status.text}</Muted>}
          </View>
          {init.allowUncoded && (
            <Touchable
              accessibilityLabel="Add uncoded text"
              hitSlop={gap.xs}
              onPress={picker.addUncoded}
              style={sheet.link}
            >
              <Label style={{ color: t.primary, textDecorationLine: 'underline' }}>Add uncoded text</Label>
            </Touchable>
          )}
        </View>
      </View>
      <PickerBody picker={picker} state={state} post={post} />
      <Footer picker={picker} state={state} />
    </KeyboardAvoidingView>
  );
}

/**
 * The results get 40% of the window beside open cards, but no less than this: a width of 1000
 * gives 400, while 700 would give 280 and is raised to 320.
 */
const MIN_RESULTS_WIDTH = 320;
/**
 * With "handled", a tap on a row or a button works while the keyboard is open. By default the
 * first tap would only close the keyboard.
 */
const SCROLLING = {
  keyboardDismissMode,
  keyboardShouldPersistTaps: 'handled',
  // The details load above the builder that was just scrolled to, and would push it away.
  maintainVisibleContentPosition: { minIndexForVisible: 0 },
} as const;

/** The results, with the open cards below them on a phone and beside them otherwise. */
function PickerBody({ picker, state, post }: { picker: Picker; state: PickerState; post: Post }) {
  const { t, phone } = useUi();
  const { width } = useWindowDimensions();
  // The scroll view that holds the cards. On a phone it holds the rows as well, which is why it
  // can also scroll back to a row.
  const column = useRef<ScrollViewInstance>(null);
  // Each row's top within the scroll content, by row key. The map is changed in place and kept
  // without a setter, so that measuring rows doesn't cause renders.
  const [rowTops] = useState(() => new Map<string, number>());
  const anchorTitle = useRef<HostInstance>(null);
  // The focused close button disappears with its card, so the focus moves to the title of the row
  // that was last acted on. If that row is no longer in the results, the ref is empty and nothing
  // is focused.
  const cards = openCards(picker, state, post, (card) => {
    picker.close(card);
    anchorTitle.current?.focus();
  });
  // Without cards the results have the full width, and their rows show the buttons inline. Once a
  // card opens on a wide screen, the rows move into the narrow column and lose the inline buttons.
  const split = !phone && cards.length > 0;
  const { anchor } = state;

  // Wraps a picker method for one row. The anchor is set before the action, so a card that opens
  // already has a row to return to. Further arguments follow the item: `onRelated('maternal')` on
  // a row becomes `openRelated(item, 'maternal')`.
  const onRow =
    <Values extends unknown[]>(item: PickerItem, action: (item: PickerItem, ...values: Values) => void) =>
    (...values: Values) => {
      putKeyboardAway();
      picker.setAnchor(item);
      action(item, ...values);
    };
  // Without an anchor, or if its row was not measured, this goes to the top.
  const backToResults = () => column.current?.scrollTo({ y: rowTops.get(anchor ?? '') ?? 0 });
  // The way back is offered only when rows and cards share one scroll view. Side by side, the
  // results are in view anyway.
  const revealed = cards.map(({ key, scroll, card }) => (
    <Reveal
      key={key}
      scrollTo={scroll ? (y) => column.current?.scrollTo({ y, animated: false }) : undefined}
      onBack={anchor && !split ? backToResults : undefined}
    >
      {card}
    </Reveal>
  ));

  // `staged` compares objects, not codes: a selection that is a different object with the same
  // code marks no row. The title and "Use" both go to `stage`.
  const rows = state.results.map((item) => (
    <ResultRow
      key={rowKey(item)}
      item={item}
      titleRef={rowKey(item) === anchor ? anchorTitle : undefined}
      staged={item === state.selection}
      inline={!phone && !split}
      onTitle={onRow(item, picker.stage)}
      onUse={onRow(item, picker.stage)}
      onDetails={onRow(item, picker.openDetails)}
      onRelated={onRow(item, picker.openRelated)}
      onBuild={onRow(item, (stem) => picker.routeToBuild(stem))}
      onLayout={({ nativeEvent }) => rowTops.set(rowKey(item), nativeEvent.layout.y)}
    />
  ));

  // Turning a tablet moves the rows, not the cards: a builder that is mounted anew has lost what was chosen in it.
  return (
    <View testID="picker-body" style={sheet.body}>
      {!phone && (
        <ScrollView
          {...SCROLLING}
          testID="picker-results"
          style={
            split
              ? [
                  sheet.resultsColumn,
                  { width: Math.max(MIN_RESULTS_WIDTH, Math.round(0.4 * width)), borderColor: t.border },
                ]
              : sheet.fill
          }
        >
          {rows}
        </ScrollView>
      )}
      {(phone || split) && (
        <ScrollView
          {...SCROLLING}
          ref={column}
          testID={phone ? 'picker-results' : 'picker-detail'}
          style={[sheet.fill, split && { backgroundColor: t.page }]}
        >
          {phone && rows}
          {revealed}
        </ScrollView>
      )}
    </View>
  );
}

/**
 * Turns the open parts of the state into cards, in a fixed order: details, builder, hierarchy,
 * related. Several can be open at once. `close` takes the name of the state's part, which for the
 * builder differs from the kind used in the key.
 */
function openCards(picker: Picker, state: PickerState, post: Post, close: Picker['close']) {
  const { details, builder, hierarchy, related, selection } = state;
  const cards: { key: string; scroll: boolean; card: ReactNode }[] = [];
  // The sequence in the key decides whether a card survives. While it stays the same, the card
  // keeps its local state; going from `build-3` to `build-4` mounts a new builder with nothing
  // carried over.
  const add = (kind: string, { sequence, scroll }: { sequence: number; scroll: boolean }, card: ReactNode) =>
    cards.push({ key: `${kind}-${sequence}`, scroll, card });
  if (details) {
    add(
      'details',
      details,
      <DetailsCard
        item={details.item}
        post={post}
        onHierarchy={() => picker.openHierarchy(details.item.code)}
        onClose={() => close('details')}
      />,
    );
  }
  // `Footer` shows a preview only while nothing is selected. `inFooter` follows the same
  // condition, so the card knows whether its preview is visible there.
  if (builder) {
    add(
      'build',
      builder,
      <BuildCard
        stemCode={builder.stemCode}
        preselect={builder.preselect}
        post={post}
        inFooter={!selection}
        onPreview={picker.setPreview}
        onUse={picker.stageBuilt}
        onCancel={() => close('builder')}
      />,
    );
  }
  // The callbacks take only the code from a node, so the picker's methods used here work from a
  // code rather than from a whole result item.
  if (hierarchy) {
    add(
      'hierarchy',
      hierarchy,
      <HierarchyCard
        code={hierarchy.code}
        post={post}
        onNode={({ code }) => picker.moveInHierarchy(code)}
        onUse={({ code }) => picker.stageFromHierarchy(code)}
        onBuild={({ code }) => picker.openBuilder(code)}
        onClose={() => close('hierarchy')}
      />,
    );
  }
  // Changing the chapter goes through the same `openRelated` as a row's badge, but without
  // `onRow`. The anchor stays as it was, and closing still leads back to the original row.
  if (related) {
    add(
      'related',
      related,
      <RelatedCard
        item={related.item}
        chapter={related.chapter}
        post={post}
        onCode={picker.pickRelated}
        onChapter={(chapter) => picker.openRelated(related.item, chapter)}
        onClose={() => close('related')}
      />,
    );
  }
  return cards;
}

/**
 * `resultsColumn` neither grows nor shrinks, so it keeps the computed width and the detail column
 * takes the rest.
 */
const sheet = StyleSheet.create({
  fill: { flex: 1 },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: gap.sm,
    borderTopWidth: 4,
    paddingHorizontal: gap.md,
    paddingVertical: gap.sm,
  },
  search: { gap: gap.xs, paddingHorizontal: gap.md, paddingBottom: gap.xs, borderBottomWidth: 1 },
  statusRow: { flexDirection: 'row', alignItems: 'center', gap: gap.md },
  link: { minHeight: 36, justifyContent: 'center' },
  body: { flex: 1, flexDirection: 'row' },
  resultsColumn: { flexGrow: 0, flexShrink: 0, borderRightWidth: 1 },
});
