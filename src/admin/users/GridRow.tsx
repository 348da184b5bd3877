/** One account in the grant grid: its roles at one place of the project, and its editor. */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Card, ErrorLine, Headline, Note } from '../../browser/shell/pageParts';
import { ChipGroup } from '../../cases/filters/filterFields';
import { CheckboxBox } from '../../kit/choices';
import { TableRow } from '../../kit/desk/Table';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { radius, spacing, useTheme } from '../../kit/theme/theme';
import { formatDisplayTimestamp } from '../../language/dateText';
import { t } from '../../language/i18n';
import { RoleChip, RoleChips } from '../../shell/RoleChip';
import { Group, Input, Line, SmallButton, Stack } from '../adminParts';
import { type GridEdit, type GridRowInput, type GridRowState, isOrgUnit, useGridRow } from './useGridRow';
import { UnitSearch } from './userFilterControls';
import { MAX_PLACE_CHIPS, offeredPlaces } from './userFilterModel';
import { EnrolmentButton } from './userPanels';
import { GRID_ROLES, type GridOptions, type GridRole, type GridUser, type UserGrant } from './userRecords';
import { choices, filterChipLabel, grantLine, grantPlace, statusLine } from './userTexts';

/**
 * The `Record` type makes the compiler ask for a label for every `GridRole`. The keys also decide
 * in `GridRow` which grants a checkbox can show, so this is more than a list of texts.
 */
const ROLE_KEYS: Record<GridRole, string> = {
  death_reporter: 'usersGridReport',
  interviewer: 'usersGridInterview',
  interview_supervisor: 'usersGridSupervise',
  coder: 'usersGridCode',
  reviewer: 'usersGridReview',
  data_manager: 'usersGridManager',
};

/**
 * The props declared here are for drawing only. The rest, from `GridRowInput`, goes to
 * `useGridRow` as one object.
 */
interface GridRowProps extends GridRowInput {
  cadres: GridOptions['cadres'];
  wide: boolean;
  onIssue: (user: GridUser) => void;
}

/**
 * Builds each part of the row once and then arranges the parts as a card or as a table row. What
 * is being edited lives in `useGridRow`; this component only reads it and passes presses on.
 */
export function GridRow({ cadres, wide, onIssue, ...input }: GridRowProps) {
  const { user, places } = input;
  const { name } = user;
  const styles = useUiStyles();
  const row = useGridRow(input);
  // `edit` is set only while the row is being edited. It unlocks the checkboxes, turns the "Edit"
  // button into "Save" and brings up the editor.
  const { edit, place } = row;

  // Shows the name from `user`, not the one being typed, so the heading stays the same during an
  // edit.
  const identity = (
    <View>
      {wide ? <Line strong>{name}</Line> : <Headline>{name}</Headline>}
      {user.email ? <Note>{user.email}</Note> : null}
      {user.created_at ? <Note>{t('usersGridCreated', { when: formatDisplayTimestamp(user.created_at) })}</Note> : null}
    </View>
  );
  // Names the place that the checkboxes refer to, which can be changed in the editor.
  const placeLabel = <Line>{row.placeName}</Line>;
  // Collects the grants that no checkbox shows: those at another place and those whose role has no
  // box. With the place `north`, a `coder` grant there is a ticked box, while `coder` at `south`
  // and `site_pi` at `north` are listed. `Object.hasOwn` looks at the map's own keys only, so a
  // role named like a built-in object property does not count as known. The list follows `place`,
  // so it changes when another place is chosen.
  const others = user.grants.filter((grant) => grant.unit !== place || !Object.hasOwn(ROLE_KEYS, grant.role));
  const elsewhere = others.length > 0 && (
    <Group label={t('usersGridElsewhere')}>
      {others.map((grant) => (
        <GrantView key={`${grant.unit} ${grantLine(grant)}`} grant={grant} />
      ))}
    </Group>
  );
  // The ticks come from `row.roles`, not from `user.grants`, so they follow the edit. Outside an
  // edit the boxes serve as a read-only display.
  const boxes = (
    <View style={sheet.boxes}>
      {GRID_ROLES.map((role) => (
        <RoleBox
          key={role}
          role={role}
          name={name}
          checked={row.roles.includes(role)}
          editable={!!edit}
          onToggle={() => row.toggleRole(role)}
        />
      ))}
    </View>
  );
  // Taken from the account as given; the active choice in the editor shows here only once a new
  // `user` arrives.
  const status = <Line>{statusLine(user)}</Line>;
  // The first button starts an edit or saves it, depending on `edit`. "Cancel" is disabled during
  // a save, so an edit cannot be dropped from here while its request is under way.
  const actions = (
    <Row>
      {/* One button for both, so that the keyboard focus survives the change. */}
      <SmallButton
        kind={edit ? 'primary' : 'secondary'}
        label={t(edit ? 'usersGridSave' : 'usersGridEdit')}
        accessibilityLabel={t(edit ? 'usersGridSaveFor' : 'usersGridEditFor', { name })}
        loading={row.saving}
        onPress={edit ? row.save : row.start}
      />
      {edit && <SmallButton label={t('usersGridCancel')} disabled={row.saving} onPress={row.cancel} />}
      <EnrolmentButton user={user} onPress={() => onIssue(user)} />
    </Row>
  );
  const editor = edit && <GridEditor user={user} row={row} edit={edit} places={places} cadres={cadres} />;
  // Does not depend on `edit`, so an error or a note can be shown with the editor closed as well.
  // The text of a note is its key, so the notes of one row must differ from each other.
  const messages = (row.error !== '' || row.notes.length > 0) && (
    <View>
      <ErrorLine>{row.error}</ErrorLine>
      {row.notes.map((note) => (
        <Text key={note} role="alert" style={styles.muted}>
          {note}
        </Text>
      ))}
    </View>
  );

  // In a card the editor comes before the buttons, so "Save" follows the fields it saves.
  if (!wide) {
    return (
      <Card testID="grid-card">
        {identity}
        {placeLabel}
        {boxes}
        {status}
        {elsewhere}
        {editor}
        {actions}
        {messages}
      </Card>
    );
  }
  // The cells must follow the column order in `GrantGrid`. The grants held elsewhere share the
  // cell of the place, and the buttons share that of the status. The editor needs more room than a
  // cell and goes below the row; `below` is empty when there is neither an editor nor a message.
  return (
    <TableRow
      testID="grid-row"
      cells={[
        identity,
        <Stack key="unit">
          {placeLabel}
          {elsewhere}
        </Stack>,
        boxes,
        <Stack key="status">
          {status}
          {actions}
        </Stack>,
      ]}
      below={
        (editor || messages) && (
          <Stack>
            {/* Right below the "Save" button: the end of the editor can be out of sight. */}
            {messages}
            {editor}
          </Stack>
        )
      }
    />
  );
}

/**
 * Writes the place beside the role, because these grants, unlike the checkboxes, need not belong
 * to the place shown in the row.
 */
export const GrantView = ({ grant }: { grant: UserGrant }) => (
  <RoleChips>
    <RoleChip role={grant.role} />
    <Note>{grantPlace(grant)}</Note>
  </RoleChips>
);

interface RoleBoxProps {
  role: GridRole;
  name: string;
  checked: boolean;
  editable: boolean;
  onToggle: () => void;
}

/**
 * The spoken label joins the role with the account's name, since every row repeats the same set of
 * boxes. `editable` has to reach the press handling, the accessibility state and the drawn box
 * alike, or they would disagree.
 */
function RoleBox({ role, name, checked, editable, onToggle }: RoleBoxProps) {
  const label = t(ROLE_KEYS[role]);
  return (
    <Touchable
      testID={`grid-role-${role}`}
      accessibilityRole="checkbox"
      accessibilityLabel={t('usersGridRoleFor', { role: label, name })}
      accessibilityState={{ checked, disabled: !editable }}
      disabled={!editable}
      onPress={onToggle}
      style={sheet.box}
    >
      <CheckboxBox checked={checked} disabled={!editable} />
      {/* Faded where it is not held, so that the held roles of a whole page can be read at a glance. */}
      <View style={!checked && !editable && sheet.faded}>
        <RoleChip role={role} label={label} />
      </View>
    </Touchable>
  );
}

/**
 * Picks its types from the row's props, so a change there carries over to the editor.
 */
interface GridEditorProps extends Pick<GridRowProps, 'user' | 'places' | 'cadres'> {
  row: GridRowState;
  edit: GridEdit;
}

/**
 * Keeps no draft of its own: the fields read from `edit` and send small patches through `change`,
 * for example `{ phone }`. The place is not part of `edit` and goes through `choosePlace`, so that
 * the row's checkboxes and its list of other grants move with it. The email is shown as text
 * because it cannot be changed here.
 */
function GridEditor({ user, row: { place, change, choosePlace }, edit, places, cadres }: GridEditorProps) {
  const { ui } = useTheme();
  // Only narrows the chips on offer and is never saved. It is local state, so closing the editor
  // clears it.
  const [search, setSearch] = useState('');
  // The search box appears only with more than `MAX_PLACE_CHIPS` places. The cadre group needs an
  // organization unit as the place and at least one cadre; its empty key stands for keeping the
  // present one. The status chips work with strings while `edit.active` is a boolean, so the value
  // is converted in both directions, and any key but `'active'` counts as inactive.
  return (
    <View testID="grid-editor" style={[sheet.editor, { borderColor: ui.primary }]}>
      <View style={sheet.fields}>
        <Group label={t('usersGridName')} style={sheet.field}>
          <Input
            accessibilityLabel={t('usersGridName')}
            maxLength={128}
            value={edit.name}
            onChangeText={(name) => change({ name })}
          />
        </Group>
        <Group label={t('usersGridPhone')} style={sheet.field}>
          <Input
            accessibilityLabel={t('usersGridPhone')}
            inputMode="tel"
            maxLength={15}
            value={edit.phone}
            onChangeText={(phone) => change({ phone })}
          />
        </Group>
        <Group label={t('usersGridEmailReadOnly')} style={sheet.field}>
          <Line>{user.email}</Line>
        </Group>
      </View>
      <Group label={t('usersFilterUnit')}>
        {places.length > MAX_PLACE_CHIPS && <UnitSearch value={search} onChange={setSearch} />}
        <ChipGroup
          options={offeredPlaces(places, place, search, ({ label }) => label)}
          value={place}
          onChange={choosePlace}
          a11yLabel={filterChipLabel}
        />
      </Group>
      {isOrgUnit(place) && cadres.length > 0 && (
        <Group label={t('usersGridCadre')}>
          <ChipGroup
            options={[
              ...choices(['', 'usersGridCadreKeep']),
              ...cadres.map(({ cadre_id, cadre_name }) => ({ key: cadre_id, label: cadre_name })),
            ]}
            value={edit.cadre}
            onChange={(cadre) => change({ cadre })}
            a11yLabel={filterChipLabel}
          />
        </Group>
      )}
      <Group label={t('usersFilterStatus')}>
        <ChipGroup
          options={choices(['active', 'usersActive'], ['inactive', 'usersInactive'])}
          value={edit.active ? 'active' : 'inactive'}
          onChange={(key) => change({ active: key === 'active' })}
          a11yLabel={(label) => t('usersGridRoleFor', { role: label, name: user.name })}
        />
      </Group>
    </View>
  );
}

/**
 * A role box asks for a third of the width but at least 124 pixels. In 400 pixels a third is 132
 * and three boxes fit on a line; in 300 it would be 99, so the minimum applies and only two fit.
 * The editor's fields start at 220 pixels, then grow to fill their line or wrap.
 */
const sheet = StyleSheet.create({
  boxes: { flexDirection: 'row', flexWrap: 'wrap' },
  box: { flexDirection: 'row', alignItems: 'center', gap: 6, minHeight: 36, minWidth: 124, flexBasis: '33%' },
  faded: { opacity: 0.45 },
  editor: { gap: spacing.sm, padding: spacing.sm, borderWidth: 1, borderRadius: radius.lg },
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  field: { flexGrow: 1, flexShrink: 1, flexBasis: 220 },
});
