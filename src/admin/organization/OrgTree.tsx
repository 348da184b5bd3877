/** Where a person stands among a project's units, and who works in each of them. */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { ErrorLine } from '../../browser/shell/pageParts';
import { Chevron, FoldButton } from '../../kit/desk/formKit';
import { useUiStyles } from '../../kit/phone/ui';
import { Strokes } from '../../kit/Strokes';
import { Touchable } from '../../kit/Touchable';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { RoleSentence } from '../../shell/RoleChip';
import type { HeldRole, OrgProject } from './api';
import { isOpen, levelNames, levelTints, type OpenedUnits, type OrgNode, orgNodes, roleSummary } from './orgModel';
import { type FlyoutTarget, PeopleFlyout, peopleButtonId } from './PeopleFlyout';

const PERSON = 'M8 7a4 4 0 1 0 8 0a4 4 0 1 0 -8 0M5 21v-1a5 5 0 0 1 5 -5h4a5 5 0 0 1 5 5v1';

export function RoleSummary({ project }: { project: OrgProject }) {
  const styles = useUiStyles();
  return roleSummary(project).map((line, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: two places may share a name
    <RoleSentence key={at} {...line} textStyle={styles.muted} />
  ));
}

interface OrgTreeProps {
  project: OrgProject;
  opened: OpenedUnits;
  onToggle: (unitId: string) => void;
  /** Whose placement this is; without one, the signed-in user's. */
  subject?: string | undefined;
}

/** What all nodes of one tree share. */
interface Tree extends Omit<OrgTreeProps, 'project'> {
  tints: ReturnType<typeof levelTints>;
  showPeople: (target: FlyoutTarget) => void;
}

export function OrgTree({ project, ...shared }: OrgTreeProps) {
  const { opened } = shared;
  const [target, showPeople] = useState<FlyoutTarget>();
  const tree: Tree = { ...shared, tints: levelTints(levelNames(project, opened)), showPeople };
  const roots = orgNodes(project, opened);
  return (
    <>
      {roots.length > 0 && (
        <View role="tree" aria-label={project.project_name} style={sheet.roots}>
          {roots.map((node) => (
            <Node key={node.unit.org_unit_id} node={node} tree={tree} />
          ))}
        </View>
      )}
      {target && <PeopleFlyout target={target} entry={opened.get(target.id)} onClose={() => showPeople(undefined)} />}
    </>
  );
}

function Node({ node, tree }: { node: OrgNode; tree: Tree }) {
  const { unit, title, own, via, lazy, children } = node;
  const { org_unit_id: id, unit_name } = unit;
  const { ui, typography } = useTheme();
  const [folded, setFolded] = useState(false);

  const tint = tree.tints.get(node.level);
  const colour = tint === undefined ? undefined : ui.chart[tint % ui.chart.length];
  const ink = colour?.foreground ?? ui.foreground;
  const small = [typography.subhead, { color: ink }];
  const entry = lazy ? tree.opened.get(id) : undefined;
  const open = isOpen(entry);
  const opens = lazy && unit.has_children === true;
  const count = lazy ? (unit.people_count ?? '–') : (unit.people?.length ?? 0);
  const opener = {
    label: t(open ? 'orgCloseUnit' : 'orgOpenUnit', { unit: unit_name }),
    expanded: open,
    onPress: () => tree.onToggle(id),
  };

  function showPeople() {
    if (lazy && !open) tree.onToggle(id);
    tree.showPeople({ id, title, people: lazy ? undefined : (unit.people ?? []) });
  }

  const name = (
    <Text style={[typography.body, sheet.title, { color: own || via.length > 0 ? ink : ui.mutedForeground }]}>
      {title}
    </Text>
  );
  return (
    <View role="treeitem" aria-label={title} aria-expanded={opens ? open : undefined} aria-selected={!!own}>
      <View
        style={[
          sheet.box,
          { backgroundColor: colour?.tint ?? ui.muted, borderColor: own ? ui.primary : 'transparent' },
          colour && { borderLeftWidth: 4, borderLeftColor: own ? ui.primary : colour.bar },
        ]}
      >
        <View style={sheet.header}>
          <View style={sheet.names}>
            {opens ? (
              <FoldButton {...opener} style={sheet.shrink}>
                {name}
              </FoldButton>
            ) : (
              name
            )}
            {own && <HereBadge roles={own} subject={tree.subject} />}
          </View>
          {entry?.loading && <ActivityIndicator aria-label={t('loading')} size="small" color={ink} />}
          <Touchable
            id={peopleButtonId(id)}
            accessibilityLabel={`${t('orgShowMembers', { unit: unit_name })} · ${t('orgPeopleCount', { count })}`}
            hitSlop={12}
            onPress={showPeople}
            style={[sheet.count, { backgroundColor: ui.card }]}
          >
            <Strokes path={PERSON} color={ink} size={14} strokeWidth={2} />
            <Text style={[small, sheet.title]}>{count}</Text>
          </Touchable>
          {opens && (
            <FoldButton {...opener} style={sheet.arrow}>
              <Chevron expanded={open} size={20} color={ink} />
            </FoldButton>
          )}
        </View>
        {via.map(({ roles, unit: from }) => (
          <RoleSentence
            key={from ?? ''}
            k={from ? 'orgViaUnit' : 'orgViaProject'}
            params={{ unit: from }}
            roles={roles}
            textStyle={small}
          />
        ))}
        {children.length > 0 && (
          <FoldButton
            label={t(folded ? 'orgUnfoldBranch' : 'orgFoldBranch', { unit: title })}
            expanded={!folded}
            onPress={() => setFolded(!folded)}
            style={sheet.fold}
          >
            <Chevron expanded={!folded} size={16} color={ink} />
            <Text style={small}>
              {children.length === 1 ? t('orgBranchUnit') : t('orgBranchUnits', { count: children.length })}
            </Text>
          </FoldButton>
        )}
        <ErrorLine>{entry?.error}</ErrorLine>
      </View>
      {children.length > 0 && !folded && <Children nodes={children} tree={tree} />}
    </View>
  );
}

function HereBadge({ roles, subject }: { roles: HeldRole[]; subject: string | undefined }) {
  const { ui, typography } = useTheme();
  const text = [typography.subhead, sheet.title, { color: ui.primaryForeground }];
  return (
    <View
      role="group"
      aria-label={subject ? t('orgUserHere', { name: subject }) : t('orgYouAreHere')}
      style={[sheet.badge, { backgroundColor: ui.primary }]}
    >
      {roles.length > 0 ? (
        <RoleSentence
          k={subject ? 'orgUserRoles' : 'orgYouRoles'}
          params={{ name: subject }}
          roles={roles}
          textStyle={text}
        />
      ) : (
        <Text style={text}>{subject ?? t('orgYou')}</Text>
      )}
    </View>
  );
}

function Children({ nodes, tree }: { nodes: readonly OrgNode[]; tree: Tree }) {
  const line = { backgroundColor: useTheme().ui.input };
  return (
    <View role="group">
      {nodes.map((node, at) => (
        <View key={node.unit.org_unit_id} style={sheet.child}>
          <View style={[sheet.rail, line, at === nodes.length - 1 ? { height: STUB_TOP } : { bottom: 0 }]} />
          <View style={[sheet.stub, line]} />
          <Node node={node} tree={tree} />
        </View>
      ))}
    </View>
  );
}

const INDENT = 20;
const RAIL_LEFT = 8;
/** The middle of a child's header. */
const STUB_TOP = 32;

const sheet = StyleSheet.create({
  roots: { gap: spacing.xs },
  box: { gap: spacing.xxs, padding: spacing.xs, borderWidth: 1, borderRadius: radius.md },
  header: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  names: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.xs },
  shrink: { flexShrink: 1 },
  title: { fontWeight: '600' },
  badge: { flexShrink: 1, paddingHorizontal: spacing.xs, paddingVertical: spacing.xxs, borderRadius: radius.lg },
  count: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xxs,
    minHeight: 32,
    paddingHorizontal: 10,
    borderRadius: radius.full,
  },
  arrow: { width: 32, height: 32, alignItems: 'center', justifyContent: 'center' },
  fold: { flexDirection: 'row', alignItems: 'center', alignSelf: 'flex-start', gap: spacing.xxs, minHeight: 28 },
  child: { paddingLeft: INDENT, paddingTop: spacing.xs },
  rail: { position: 'absolute', top: 0, left: RAIL_LEFT, width: 1 },
  stub: { position: 'absolute', top: STUB_TOP, left: RAIL_LEFT, width: INDENT - RAIL_LEFT, height: 1 },
});
