/** The causes of death already saved for a case: for its reviewer, and for whoever reads it. */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import type { CodAssessment, WorkspaceRecord } from '../../coding/contracts/workspace';
import type { CaseApi } from '../../coding/workspaceApi';
import { Chevron } from '../../kit/desk/formKit';
import { Card } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { CertificateButton } from '../printing/CertificateButton';
import { SmartVaReference } from '../reference/SmartVaReference';
import { PanelHeading } from './PanelHeading';

interface ArtifactListProps {
  entries: [label: string, assessment: CodAssessment | null | undefined][];
  emptyText?: string | undefined;
}

function assessmentLines(assessment: CodAssessment): string[] {
  const { doris_code, doris_status } = assessment;
  const lines = {
    'Conclusive cause': assessment.conclusive_cod,
    'Immediate cause': assessment.immediate_cod,
    'Antecedent cause': assessment.antecedent_cod,
    'DORIS computed code': doris_status ? `${doris_code || '-'} (${doris_status})` : doris_code,
    Reason: assessment.reason,
    Other: assessment.other,
    Remark: assessment.remark,
  };
  return Object.entries(lines).flatMap(([name, value]) => (value ? [`${name}: ${value}`] : []));
}

const anySaved = (entries: ArtifactListProps['entries']) => entries.some(([, assessment]) => assessment);

function ArtifactList({ entries, emptyText }: ArtifactListProps) {
  const styles = useUiStyles();
  if (!anySaved(entries)) return emptyText ? <Text style={styles.muted}>{emptyText}</Text> : null;
  return entries.map(
    ([label, assessment]) =>
      assessment && (
        <View key={label}>
          <Text style={styles.muted}>{label}</Text>
          {assessmentLines(assessment).map((line) => (
            <Text key={line} style={styles.text}>
              {line}
            </Text>
          ))}
        </View>
      ),
  );
}

const CodArtifacts = ({ title, ...list }: ArtifactListProps & { title: string }) =>
  anySaved(list.entries) || list.emptyText ? (
    <Card>
      <PanelHeading>{title}</PanelHeading>
      <ArtifactList {...list} />
    </Card>
  ) : null;

export function CaseReference({ workspace, api }: { workspace: WorkspaceRecord; api: CaseApi }) {
  const { final, reviewer_final, coder_initial, not_codeable } = workspace.assessments;
  return (
    <>
      <CodArtifacts
        title="COD reference"
        entries={[
          ['Final COD', final],
          ['Reviewer final', reviewer_final],
          ['Coder initial', coder_initial],
          ['Not codeable', not_codeable],
        ]}
      />
      <CertificateButton workspace={workspace} api={api} />
      {workspace.smartva !== null && <SmartVaReference value={workspace.smartva} />}
    </>
  );
}

export function CoderCodReference({ workspace }: { workspace: WorkspaceRecord }) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  const [expanded, setExpanded] = useState(false);
  const { final, coder_initial, not_codeable } = workspace.assessments;
  const summary = final?.conclusive_cod || final?.immediate_cod || (not_codeable ? 'Not codeable' : 'Not recorded');
  const headline = `Coder's cause of death: ${summary}`;
  return (
    <Card>
      <Touchable
        accessibilityLabel={headline}
        accessibilityHint={expanded ? "Hides the coder's assessments" : "Shows the coder's assessments"}
        accessibilityState={{ expanded }}
        onPress={() => setExpanded(!expanded)}
        style={sheet.toggle}
      >
        <Text {...(!expanded && { numberOfLines: 2 })} style={[styles.headline, sheet.headline]}>
          {headline}
        </Text>
        <Text style={styles.muted}>{expanded ? 'Hide' : 'Details'}</Text>
        <Chevron direction={expanded ? 'up' : 'down'} size={16} color={ui.mutedForeground} />
      </Touchable>
      {expanded && (
        <ArtifactList
          entries={[
            ['Coder final', final],
            ['Coder initial', coder_initial],
            ['Not codeable', not_codeable],
          ]}
          emptyText="The coder has not saved an assessment."
        />
      )}
    </Card>
  );
}

const sheet = StyleSheet.create({
  toggle: { minHeight: controls.minTouchTarget, flexDirection: 'row', alignItems: 'center', gap: spacing.xxs },
  headline: { flex: 1 },
});
