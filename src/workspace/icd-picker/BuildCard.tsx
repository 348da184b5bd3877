/** The postcoordination builder: completes a stem code with values of its axes. */
import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import {
  type BuiltExpression,
  buildExpression,
  CAUSING_AXIS,
  requiredSatisfied,
  toggleOption,
} from '../../coding/icd11/expression';
import {
  type DorisAxis,
  type DorisOption,
  type DorisOptionList,
  type PickerItem,
  parseDorisOptions,
} from '../../coding/icd11/guidanceReplies';
import { heading } from '../../kit/accessibility';
import { Alert, Button, FieldHint, font, gap, Label, Separator, useUi } from '../../kit/desk/formKit';
import { AxisSection } from './AxisSection';
import { LoadView, OptionRow, Panel, useCardLoad } from './cardParts';
import { type LoadedBuild, loadBuild, optionOf } from './loadBuild';
import type { BuildPreview } from './picker';
import { isCodeNotFound, Notice } from './pickerErrors';
import { ScopedSearch } from './ScopedSearch';
import type { Post } from './usePost';

interface FormProps {
  post: Post;
  /** The preview and its buttons are in the picker's footer, not in the card. */
  inFooter: boolean;
  /**
   * Receives null when the form goes away, and also just before each new preview. It is a
   * dependency of the effect in `BuildForm`, so the caller should pass a stable function, or the
   * effect runs again on each render.
   */
  onPreview: (preview: BuildPreview | null) => void;
  onUse: (expression: BuiltExpression) => void;
}

export interface BuildCardProps extends FormProps {
  stemCode: string;
  preselect: readonly string[];
  onCancel: () => void;
}

/**
 * The form is rendered from the loaded result, which lets `useBuild` take its initial state
 * directly from it.
 */
export function BuildCard({ stemCode, preselect, onCancel, ...form }: BuildCardProps) {
  const state = useCardLoad(() => loadBuild(form.post, stemCode, preselect), []);
  return (
    <Panel testID="picker-build" title="Build expression" closeLabel="Cancel" onClose={onCancel}>
      <LoadView state={state} loading="Loading WHO postcoordination choices…">
        {(loaded) => <BuildForm loaded={loaded} {...form} />}
      </LoadView>
    </Panel>
  );
}

/**
 * Holds the choices, while the expression and its completeness are derived from them. The loaded
 * result only seeds the state: a different `selected` on a later render would not replace the
 * user's choices.
 */
function useBuild({ data, selected, other: initialOther }: LoadedBuild, post: Post) {
  const [chosen, setChosen] = useState(selected);
  const [other, setOther] = useState(initialOther);
  const [notKnown, setNotKnown] = useState(false);
  /** By axis id, then by the parent's URI. */
  const [levels, setLevels] = useState<Record<string, Record<string, DorisOptionList>>>({});
  const { code: stemCode } = data.stem;

  // Memoised because the effect in `BuildForm` depends on its identity. A new object on each
  // render would report a new preview each time, and a parent that stores it would render again
  // without end.
  const preview = useMemo((): BuildPreview => {
    const { axes } = data;
    const stem = { code: data.stem.code, title: data.stem.title, uri: data.stem.uri };
    return {
      stem,
      built: buildExpression(stem, axes, chosen, other, notKnown),
      complete: requiredSatisfied(axes, chosen, notKnown),
      stemAlone: !axes.some(({ required }) => required),
    };
  }, [data, chosen, other, notKnown]);

  // `truncated` looks at the reply, its axes and each level loaded since, so a single shortened
  // list anywhere brings up the warning.
  return {
    preview,
    chosen,
    other,
    notKnown,
    levels,
    truncated: [data, ...data.axes, ...Object.values(levels).flatMap(Object.values)].some(({ truncated }) => truncated),
    pick(axis: DorisAxis, option: DorisOption) {
      // An axis without an entry starts from an empty list. The updater form builds on the latest
      // state, so quick successive picks do not overwrite one another.
      setChosen((before) => ({ ...before, [axis.id]: toggleOption(axis, before[axis.id] ?? [], option) }));
      // A causing condition and "not known" exclude each other, so a pick on that axis withdraws
      // the statement.
      if (axis.id === CAUSING_AXIS) setNotKnown(false);
    },
    toggleNotKnown() {
      // The reverse case: switching "not known" on empties the causing axis. Switching it off
      // again does not bring the earlier options back.
      if (!notKnown) setChosen((before) => ({ ...before, [CAUSING_AXIS]: [] }));
      setNotKnown(!notKnown);
    },
    // A failed request or parse rejects before the state is touched, and the rejection travels
    // through `onMore` to the button that asked.
    async loadLevel({ id }: DorisAxis, { uri }: DorisOption) {
      const level = parseDorisOptions(
        await post('postcoordination-options', { stem_code: stemCode, axis_id: id, parent_uri: uri }),
      );
      // Merges at both depths, so levels that arrive in any order, under the same axis or another,
      // are all kept.
      setLevels((before) => ({ ...before, [id]: { ...before[id], [uri]: level } }));
    },
    // The server must know the combined code before the choice is kept: stem A with result B is
    // looked up as 'A&B'. Until that succeeds the earlier choice stays, and a success replaces it,
    // since there is room for one.
    async chooseOther(result: PickerItem) {
      await post('codeinfo', { code: `${stemCode}&${result.code}` }).catch((error) => {
        // Only an unknown code means that the combination is refused; other errors pass through
        // unchanged, so that a lost connection is not reported as a refusal by WHO.
        throw isCodeNotFound(error)
          ? new Notice(`WHO does not accept ${result.code} as an extension of ${stemCode}.`)
          : error;
      });
      setOther(optionOf(result));
    },
    removeOther: () => setOther(null),
  };
}

/**
 * Required axes are listed before optional ones, and within each group the order of the reply is
 * kept.
 */
function BuildForm({ loaded, post, inFooter, onPreview, onUse }: FormProps & { loaded: LoadedBuild }) {
  const { t } = useUi();
  const { stem, axes, other_postcoordination } = loaded.data;
  const build = useBuild(loaded, post);
  const { preview, other } = build;

  useEffect(() => {
    if (!inFooter) return;
    onPreview(preview);
    // Clears the footer on unmounting, so that its buttons cannot use an expression whose form is
    // gone.
    return () => onPreview(null);
  }, [inFooter, onPreview, preview]);

  return (
    <>
      <Label>{`Stem: ${stem.code} — ${stem.title}`}</Label>
      {!preview.complete && (
        <Alert variant="warning">A required axis is missing. Choose one option to complete the expression.</Alert>
      )}
      {[...axes.filter(({ required }) => required), ...axes.filter(({ required }) => !required)].map((axis) => (
        <AxisSection
          key={axis.id}
          axis={axis}
          post={post}
          chosen={build.chosen[axis.id] ?? []}
          levels={build.levels[axis.id] ?? {}}
          notKnown={build.notKnown}
          onNotKnown={build.toggleNotKnown}
          onPick={(option) => build.pick(axis, option)}
          onMore={(option) => build.loadLevel(axis, option)}
        />
      ))}
      {other_postcoordination && (
        <View testID="axis-other" style={{ gap: gap.sm }}>
          <Separator />
          <Label {...heading(3)}>Other postcoordination? (use additional code, if desired.)</Label>
          {other && (
            <OptionRow selected accessibilityLabel={`Remove ${other.code}`} onPress={build.removeOther}>
              {`${other.code} — ${other.title}`}
            </OptionRow>
          )}
          <ScopedSearch
            label="Other postcoordination"
            subtreeUris={other_postcoordination.subtree_uris}
            post={post}
            isActive={(code) => code === other?.code}
            onChoose={build.chooseOther}
          />
        </View>
      )}
      {build.truncated && (
        <Alert variant="warning">More WHO options exist. Refine the search if the needed choice is not shown.</Alert>
      )}
      {!inFooter && (
        <>
          <Separator />
          <View>
            <FieldHint>Complete code preview</FieldHint>
            <Text selectable testID="build-preview" style={[sheet.code, { color: t.foreground }]}>
              {preview.built.code}
            </Text>
          </View>
          <BuildButtons preview={preview} onUse={onUse} />
        </>
      )}
    </>
  );
}

/**
 * Needs nothing but a preview, so the same buttons can stand in the card or outside it. If an axis
 * is required, `stemAlone` is false and the second button is missing. Where it is offered, it
 * passes on the bare stem even if options have been chosen.
 */
export function BuildButtons({ preview, onUse }: { preview: BuildPreview; onUse: FormProps['onUse'] }) {
  return (
    <View style={sheet.buttons}>
      <Button
        size="sm"
        label="Use complete expression"
        disabled={!preview.complete}
        onPress={() => onUse(preview.built)}
        style={sheet.button}
      />
      {preview.stemAlone && (
        <Button
          variant="outline"
          size="sm"
          label="Use stem without extensions"
          onPress={() => onUse(preview.stem)}
          style={sheet.button}
        />
      )}
    </View>
  );
}

const sheet = StyleSheet.create({
  code: { fontFamily: 'monospace', fontSize: font.title, fontWeight: '600' },
  buttons: { flexDirection: 'row', gap: gap.sm },
  button: { flexGrow: 1, flexShrink: 1 },
});
