/** Starts an interview that has no registered death behind it. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { unitsOfProject } from '../../cases/filters/areaFilter';
import { type OrgUnitChoice, OrgUnitSelect } from '../../cases/filters/OrgUnitSelect';
import { Button } from '../../kit/phone/phoneControls';
import { Select, type SelectProps } from '../../kit/Select';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import type { IntakeContext } from '../../model/access';
import { projectOptionsOf } from '../deaths/deathRows';
import type { DirectInterviewTarget } from './directInterviewTargets';

/**
 * The user picks a project and then a place, and the matching target is handed to `onStart`. State
 * holds only the raw choices; the project, its places and the target are worked out from them on
 * each render, so a choice that is no longer on offer drops out by itself. Where there is a single
 * option it counts as chosen without being touched. Places are shown as organisation units if all
 * of them have one, and otherwise as a plain list.
 */
function Labelled({ label, children }: { label: string; children: ReactNode }) {
  const { colors, typography } = useTheme();
  return (
    <View style={sheet.field}>
      <Text style={[typography.subhead, sheet.label, { color: colors.text }]}>{label}</Text>
      {children}
    </View>
  );
}

type SelectFieldProps = Pick<SelectProps, 'label' | 'placeholder' | 'options'> & {
  value: string | undefined;
  onSelect: (value: string) => void;
};

/**
 * An open choice arrives as undefined and is passed on as an empty string, so the select has a
 * value from the start.
 */
export const SelectField = ({ value = '', onSelect, ...select }: SelectFieldProps) => (
  <Labelled label={select.label}>
    <Select {...select} value={value} onChange={onSelect} />
  </Labelled>
);

/**
 * Gives undefined for none as well as for several, so nothing is preselected when there is a real
 * choice.
 */
const only = <Item,>(items: readonly Item[]) => (items.length === 1 ? items[0] : undefined);

/**
 * The value is the target's key and not the unit's id, because one unit can be on offer at several
 * sites. Targets without a unit are left out here.
 */
const unitChoices = (targets: readonly DirectInterviewTarget[]): OrgUnitChoice[] =>
  targets.flatMap(({ key, orgUnitId, siteId, siteName }) => {
    // If unit U is offered at sites A and B, both entries get their site's name as a suffix. A
    // unit found at one site alone gets none.
    const elsewhereToo = targets.some((other) => other.orgUnitId === orgUnitId && other.siteId !== siteId);
    return orgUnitId ? { value: key, org_unit_id: orgUnitId, suffix: elsewhereToo ? siteName : undefined } : [];
  });

export interface DirectInterviewPanelProps {
  targets: readonly DirectInterviewTarget[];
  /** Names the units above those on offer. */
  context?: readonly IntakeContext[] | undefined;
  onStart: (target: DirectInterviewTarget) => void;
  /**
   * Hides the project field only. The project is still derived from the targets, so these should
   * all belong to one project: with several, none would be chosen and no place could be picked.
   */
  projectFixed?: boolean | undefined;
}

export function DirectInterviewPanel({ targets, context = [], onStart, projectFixed }: DirectInterviewPanelProps) {
  const [chosen, setChosen] = useState<{ project?: string; key?: string }>({});
  const projects = projectOptionsOf(
    targets.map(({ projectId, projectName }) => ({ project_id: projectId, project_name: projectName })),
  );
  // Falls back to the single project if the chosen one is missing or gone from the targets.
  const project = (projects.find(({ value }) => value === chosen.project) ?? only(projects))?.value;
  const places = targets.filter(({ projectId }) => projectId === project);
  const target = places.find(({ key }) => key === chosen.key) ?? only(places);
  const texts = { label: t('interviewPlace'), placeholder: t('choosePlace') };
  // Keeps the project beside the new key. Choosing a project, by contrast, replaces the whole
  // object, so a place from the previous project is forgotten.
  const choosePlace = (key: string) => setChosen({ ...chosen, key });

  // A single place without a unit switches the whole field to the plain list, since `unitChoices`
  // would drop that place. The button stays disabled until a target is settled.
  return (
    <View style={sheet.panel}>
      {!projectFixed && (
        <SelectField
          label={t('interviewProject')}
          placeholder={t('chooseProject')}
          options={projects}
          value={project}
          onSelect={(id) => setChosen({ project: id })}
        />
      )}
      {project &&
        (places.every(({ orgUnitId }) => orgUnitId) ? (
          <Labelled label={texts.label}>
            <OrgUnitSelect
              {...texts}
              units={unitsOfProject(context, project)}
              choices={unitChoices(places)}
              value={target?.key ?? ''}
              onChange={choosePlace}
            />
          </Labelled>
        ) : (
          <SelectField
            {...texts}
            options={places.map(({ key, label }) => ({ value: key, label }))}
            value={target?.key}
            onSelect={choosePlace}
          />
        ))}
      <Button label={t('startInterview')} disabled={!target} onPress={() => target && onStart(target)} />
    </View>
  );
}

const sheet = StyleSheet.create({
  panel: { gap: spacing.sm },
  field: { gap: spacing.xxs },
  label: { fontWeight: '600' },
});
