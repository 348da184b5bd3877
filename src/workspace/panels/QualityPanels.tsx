/** The two panels in which a coder judges the interview: the quality of its narrative, and the delays in seeking care. */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import type { NarrativeQa, SocialAutopsy } from '../../coding/contracts/quality';
import { CardInput } from '../../kit/phone/CardInput';
import { Button, FieldHint } from '../../kit/phone/phoneControls';
import { Card } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { DRAFT_RESTORED } from '../keptEntries';
import { Lockable } from '../Lockable';
import { MultipleChoice, SingleChoice } from './choiceControls';
import { PanelHeading } from './PanelHeading';
import {
  gradeNarrative,
  type NarrativeAnswers,
  narrativeBody,
  selectedMap,
  selectedOptions,
  withExclusiveNone,
} from './qualityRules';
import { type Save, useQualityAnswers } from './useQualityAnswers';

const MAX_REMARK_LENGTH = 4000;
const CANNOT_GRADE = { value: 'cannot_grade', label: 'Cannot grade' };

interface QualityPanelsProps {
  narrative?: NarrativeQa | null | undefined;
  socialAutopsy?: SocialAutopsy | null | undefined;
  onSaveNarrative: Save;
  onSaveSocialAutopsy: Save;
}

export const QualityPanels = ({
  narrative,
  socialAutopsy,
  onSaveNarrative,
  onSaveSocialAutopsy,
}: QualityPanelsProps) => (
  <>
    {narrative && <NarrativePanel data={narrative} onSave={onSaveNarrative} />}
    {socialAutopsy && <SocialAutopsyPanel data={socialAutopsy} onSave={onSaveSocialAutopsy} />}
  </>
);

const Question = ({ title, children }: { title: string; children: ReactNode }) => (
  <View style={{ gap: spacing.xs }}>
    <PanelHeading level={3}>{title}</PanelHeading>
    {children}
  </View>
);

function NarrativePanel({ data, onSave }: { data: NarrativeQa; onSave: Save }) {
  const styles = useUiStyles();
  const { values = {}, cannot_grade = false } = data.saved ?? {};
  const { answers, restored, change, saving, save } = useQualityAnswers<NarrativeAnswers>({
    panel: 'narrative',
    data,
    // "Cannot grade" is stored with 0 for every question, which nobody has chosen.
    saved: { values: cannot_grade ? {} : values, cannot_grade },
    bodyOf: narrativeBody,
    onSave,
  });
  const { score, grade } = gradeNarrative(data.fields, answers);
  return (
    <Card>
      <PanelHeading>Narrative quality</PanelHeading>
      {restored && <FieldHint>{DRAFT_RESTORED}</FieldHint>}
      <Lockable locked={saving} spacing={spacing.sm}>
        {data.fields.map(({ key, label, options }) => (
          <Question key={key} title={label}>
            <SingleChoice
              name={`nqa_${key}`}
              label={label}
              choices={options.map((option) => ({ value: String(option.value), label: option.label }))}
              readOnly={answers.cannot_grade}
              value={answers.values[key]?.toString()}
              onChange={(value) =>
                /^-?\d+$/.test(value) && change({ values: { ...answers.values, [key]: Number(value) } })
              }
            />
          </Question>
        ))}
        <Text aria-live="polite" style={styles.fieldLabel}>
          {`Score: ${score ?? '—'} / ${data.max_score} · ${grade}`}
        </Text>
        <MultipleChoice
          name="nqa-cannot_grade"
          label={CANNOT_GRADE.label}
          choices={[CANNOT_GRADE]}
          columns={1}
          value={answers.cannot_grade ? [CANNOT_GRADE.value] : []}
          onChange={(values) => change({ cannot_grade: values.includes(CANNOT_GRADE.value) })}
        />
      </Lockable>
      <Button label="Save narrative quality" disabled={score === undefined} loading={saving} onPress={save} />
    </Card>
  );
}

function SocialAutopsyPanel({ data, onSave }: { data: SocialAutopsy; onSave: Save }) {
  const { answers, restored, change, saving, save } = useQualityAnswers({
    panel: 'socialAutopsy',
    data,
    saved: { chosen: selectedMap(data), remark: data.saved?.remark ?? '' },
    bodyOf: ({ chosen, remark }) => ({ selected_options: selectedOptions(data.questions, chosen), remark }),
    onSave,
  });
  const { chosen, remark } = answers;
  const codesOf = (level: string) => chosen.get(level) ?? [];
  return (
    <Card>
      <PanelHeading>Social autopsy</PanelHeading>
      {restored && <FieldHint>{DRAFT_RESTORED}</FieldHint>}
      <Lockable locked={saving} spacing={spacing.sm}>
        {data.questions.map(({ delay_level: level, title, options }) => (
          <Question key={level} title={title}>
            <MultipleChoice
              name={`social_autopsy_${level}`}
              label={title}
              choices={options.map(({ option_code, label, description }) => ({
                value: option_code,
                label: description ? `${label} — ${description}` : label,
              }))}
              value={codesOf(level)}
              onChange={(codes) =>
                change({ chosen: new Map(chosen).set(level, withExclusiveNone(codesOf(level), codes)) })
              }
            />
          </Question>
        ))}
        <CardInput
          multiline
          placeholder="Remark"
          accessibilityLabel="Social autopsy remark"
          maxLength={MAX_REMARK_LENGTH}
          value={remark}
          onChangeText={(text) => change({ remark: text })}
        />
      </Lockable>
      <Button
        label="Save social autopsy"
        disabled={data.questions.some(({ delay_level }) => codesOf(delay_level).length === 0)}
        loading={saving}
        onPress={save}
      />
    </Card>
  );
}
