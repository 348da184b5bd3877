/** The sheet of choices that the interviewer's screens share, and the pickers of projects and places built on it. */
import { useCallback, useMemo, useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { CheckMark } from '../../kit/choices';
import { Chevron } from '../../kit/desk/formKit';
import { BottomSheet } from '../../kit/phone/BottomSheet';
import { TextField } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { keyboardDismissMode } from '../../platform/input';
import { isInternalPlaceholderUnit } from '../../server/orgUnits';
import { type ChainLookup, type Place, pickerModel, recentTarget, rowLabel, type SiteTarget } from './sitePicker';

/**
 * One line that can be chosen. The key needs to be unique only within its section, since entriesOf
 * puts the section's key before it.
 */
export interface ChoiceRow {
  key: string;
  label: string;
  detail?: string | undefined;
  selected?: boolean | undefined;
  onPick: () => void;
}

/**
 * What a picker hands to the sheet for one search text. The sheet does no filtering of its own:
 * sections must already hold just the rows that match.
 */
export interface ChoiceModel {
  /** The last choice made; offered until something is searched. */
  recent?: ChoiceRow | undefined;
  sections: { key: string; title?: string | undefined; rows: ChoiceRow[] }[];
  /** Stands under the list. */
  note?: string | undefined;
}

interface ChoiceSheetProps {
  visible: boolean;
  title: string;
  searchLabel?: string | undefined;
  searchable?: boolean | undefined;
  /** The user dismissed the sheet. After a pick the caller closes it itself. */
  onClose: () => void;
  /** What the sheet lists for a search text. Stays the same function until its data changes. */
  build: (search: string) => ChoiceModel;
}

/**
 * Captions and rows share one flat list, so the list can draw them lazily. They are told apart by
 * whether the object has a row property, so a caption must not carry one.
 */
type Entry = { key: string; caption: string } | { key: string; row: ChoiceRow };

/**
 * Flattens the model in the order in which it is shown: the recent choice first, then the sections
 * as they came. It returns an empty list when no section has rows and no recent choice is offered,
 * and this is what brings up the text for no match.
 */
function entriesOf({ recent, sections }: ChoiceModel, search: string): Entry[] {
  const entries: Entry[] = [];
  // A search of blanks alone counts as no search, so the recent choice stays.
  if (recent && !search.trim()) {
    entries.push({ key: 'cap-recent', caption: t('pickerRecent') });
    // The same place can stand again in its section below. The prefix keeps the two keys apart, as
    // the list needs unique ones: a place A:1 of site A becomes recent-A:1 here and A-A:1 there.
    // The recent row carries the check mark whatever the picker has selected.
    entries.push({ key: `recent-${recent.key}`, row: { ...recent, selected: true } });
  }
  for (const { key, title, rows } of sections) {
    // A section without rows gets no caption. Otherwise a search without a match would leave
    // captions behind, and the list would not count as empty.
    if (title && rows.length > 0) entries.push({ key: `cap-${key}`, caption: title });
    entries.push(...rows.map((row) => ({ key: `${key}-${row.key}`, row })));
  }
  return entries;
}

/**
 * Keeps the frame apart from the list: what the frame does not use goes on to ChoiceList, which
 * owns the search text. The caller therefore learns of a search only through build.
 */
export function ChoiceSheet({ visible, title, onClose, ...list }: ChoiceSheetProps) {
  return (
    <BottomSheet full visible={visible} title={title} onClose={onClose}>
      <ChoiceList {...list} />
    </BottomSheet>
  );
}

function ChoiceList({
  searchLabel,
  searchable = true,
  build,
}: Pick<ChoiceSheetProps, 'searchLabel' | 'searchable' | 'build'>) {
  const styles = useUiStyles();
  const { ui, typography } = useTheme();
  const [search, setSearch] = useState('');
  // The model is made again when the search text or build changes. A caller that passes a new
  // function on each render loses this saving, which is why the pickers below wrap theirs in
  // useCallback.
  const model = useMemo(() => build(search), [build, search]);
  const entries = entriesOf(model, search);
  const muted = { color: ui.mutedForeground };
  return (
    <>
      {searchable && (
        <View style={sheet.search}>
          <TextField
            onCard
            accessibilityLabel={searchLabel}
            placeholder={searchLabel}
            autoCorrect={false}
            value={search}
            onChangeText={setSearch}
          />
        </View>
      )}
      <FlatList
        data={entries}
        keyExtractor={({ key }) => key}
        keyboardDismissMode={keyboardDismissMode}
        keyboardShouldPersistTaps="handled"
        ListEmptyComponent={<Text style={[styles.text, sheet.line, muted]}>{t('pickerNoMatch')}</Text>}
        ListFooterComponent={
          model.note && entries.length > 0 ? (
            <Text style={[typography.caption, sheet.line, muted]}>{model.note}</Text>
          ) : undefined
        }
        renderItem={({ item }) =>
          'row' in item ? (
            <Choice row={item.row} />
          ) : (
            <Text {...heading(3)} style={[typography.caption, sheet.caption, muted]}>
              {item.caption}
            </Text>
          )
        }
      />
    </>
  );
}

/**
 * Draws one row. Name and detail are cut to one line each on the screen, but are read out together
 * and in full through the accessibility label.
 */
function Choice({ row: { label, detail, selected = false, onPick } }: { row: ChoiceRow }) {
  const { ui, typography, textScale } = useTheme();
  return (
    <Touchable
      accessibilityLabel={detail ? `${label}, ${detail}` : label}
      accessibilityState={{ selected }}
      onPress={onPick}
      style={({ pressed }) => [
        sheet.choice,
        { minHeight: CHOICE_HEIGHT * Math.max(1, textScale), borderBottomColor: ui.separator },
        pressed && { backgroundColor: ui.muted },
      ]}
    >
      <View style={sheet.choiceText}>
        <Text numberOfLines={1} style={[typography.body, { color: ui.popoverForeground }]}>
          {label}
        </Text>
        {detail ? (
          <Text numberOfLines={1} style={[typography.caption, { color: ui.mutedForeground }]}>
            {detail}
          </Text>
        ) : null}
      </View>
      {selected && <CheckMark color={ui.primary} size={20} />}
    </Touchable>
  );
}

interface ProjectLineProps {
  project?: string | undefined;
  name?: string | undefined;
  onPress?: (() => void) | undefined;
}

/** Names the current project under a screen's title, and lets the user change it where there are several. */
export function ProjectLine({ project, name, onPress }: ProjectLineProps) {
  const { ui, typography } = useTheme();
  const text = joined([project, name]);
  // With neither part known, an empty line of the same text height holds the place, so that what
  // stands below does not jump once the name is there. It is hidden from screen readers.
  if (!text) return <View aria-hidden style={{ height: typography.subhead.lineHeight }} testID="project-line-empty" />;
  const line = <Text style={[typography.subhead, sheet.project, { color: ui.mutedForeground }]}>{text}</Text>;
  // Without a handler the line is plain text, with no chevron and no button role that would
  // promise a change.
  if (!onPress) return line;
  return (
    <Touchable accessibilityLabel={`${text}. ${t('changeProject')}`} onPress={onPress} style={sheet.projectButton}>
      <Row>
        {line}
        <Chevron expanded size={18} color={ui.mutedForeground} />
      </Row>
    </Touchable>
  );
}

interface ProjectSheetProps {
  visible: boolean;
  projects: readonly { project_id: string; project_name: string }[];
  selectedId?: string | undefined;
  onPick: (projectId: string) => void;
  onClose: () => void;
}

/**
 * Offers the projects as one section without a title, so no caption is drawn. A pick reports the
 * project's id and leaves the sheet open until the caller changes visible.
 */
export function ProjectSheet({ visible, projects, selectedId, onPick, onClose }: ProjectSheetProps) {
  const build = useCallback(
    (search: string): ChoiceModel => {
      // Ignores case and outer blanks. An empty text is contained in every name, so without a
      // search all projects are listed, in the order given.
      const wanted = search.trim().toLowerCase();
      const found = projects.filter(({ project_name }) => project_name.toLowerCase().includes(wanted));
      const rows = found.map(({ project_id, project_name }) => ({
        key: project_id,
        label: project_name,
        selected: project_id === selectedId,
        onPick: () => onPick(project_id),
      }));
      return { sections: [{ key: 'projects', rows }] };
    },
    [projects, selectedId, onPick],
  );
  return (
    <ChoiceSheet
      visible={visible}
      title={t('chooseProject')}
      searchLabel={t('pickerSearch')}
      onClose={onClose}
      build={build}
    />
  );
}

/**
 * Target stays generic, so that onPick gives the caller its own kind of target, with whatever more
 * it holds than a SiteTarget.
 */
interface SitePickerSheetProps<Target extends SiteTarget> {
  visible: boolean;
  targets: readonly Target[];
  recent?: Place | null | undefined;
  selectedKey?: string | undefined;
  /** Names the site under the list when all units belong to one. */
  siteNote?: boolean | undefined;
  chainOf?: ChainLookup | undefined;
  onPick: (target: Target) => void;
  onClose: () => void;
}

/**
 * Turns places into the sheet's model. Grouping, matching and hiding of names are left to
 * pickerModel; here its rows get their handlers and marks, and the recent place and the note are
 * added. The targets, chainOf and onPick should keep their identity between renders, since a new
 * one of them makes a new build and with it a new model.
 */
export function SitePickerSheet<Target extends SiteTarget>({
  visible,
  targets,
  recent,
  selectedKey,
  siteNote = false,
  chainOf,
  onPick,
  onClose,
}: SitePickerSheetProps<Target>) {
  const build = useCallback(
    (search: string): ChoiceModel => {
      // The search goes through pickerModel together with chainOf, so a place can also be found by
      // the units above it.
      const { groups, headers } = pickerModel(targets, search, chainOf);
      // The remembered place is looked up among the present targets. One that is no longer offered
      // gives undefined, and the model then has no recent row.
      const last = recentTarget(targets, recent);
      // The first target that has both names speaks for the whole list. That is enough because the
      // note is shown only when there are no group headers.
      const site = targets.find(({ unitName, siteName }) => unitName && siteName)?.siteName;
      // The recent row gets its detail by running pickerModel on that one target with an empty
      // search, so the detail does not depend on what is being typed. The note needs siteNote, no
      // headers and a site name that is not an internal placeholder; with headers it would repeat
      // a title.
      return {
        recent: last && {
          key: last.key,
          label: rowLabel(last),
          detail: pickerModel([last], '', chainOf).groups[0]?.rows[0]?.detail,
          onPick: () => onPick(last),
        },
        sections: groups.map(({ siteId, title, rows }) => ({
          key: siteId,
          title,
          rows: rows.map(({ target, label, detail }) => ({
            key: target.key,
            label,
            detail,
            selected: target.key === selectedKey,
            onPick: () => onPick(target),
          })),
        })),
        note: siteNote && !headers && !isInternalPlaceholderUnit(site) ? site : undefined,
      };
    },
    [targets, recent, selectedKey, siteNote, chainOf, onPick],
  );
  return (
    <ChoiceSheet
      visible={visible}
      title={t('chooseSite')}
      searchLabel={t('pickerSearch')}
      onClose={onClose}
      build={build}
    />
  );
}

/**
 * The height of a row at normal text size. It grows with larger text but does not shrink with
 * smaller: a scale of 1.5 gives 78, a scale of 0.8 still 52.
 */
const CHOICE_HEIGHT = 52;

const sheet = StyleSheet.create({
  search: { paddingHorizontal: spacing.md, paddingBottom: spacing.xs },
  line: { paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  caption: {
    fontWeight: '600',
    textTransform: 'uppercase',
    paddingHorizontal: spacing.md,
    paddingTop: spacing.sm,
    paddingBottom: spacing.xxs,
  },
  choice: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingHorizontal: spacing.md,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  choiceText: { flex: 1 },
  project: { flexShrink: 1 },
  projectButton: {
    minHeight: controls.minTouchTarget,
    // Its text keeps the place that it has where there is nothing to press.
    marginVertical: -spacing.xs,
    justifyContent: 'center',
    alignSelf: 'flex-start',
  },
});
