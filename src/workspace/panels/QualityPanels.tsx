/** The two panels in which a coder judges the interview: the quality of its narrative, and the delays in seeking care. */
import { type ReactNode, useLayoutEffect } from 'react';
import { Text, View } from 'react-native';
import type { NarrativeQa, SocialAutopsy } from '../../coding/contracts/quality';
import { CardInput } from '../../kit/phone/CardInput';
import { Button, FieldHint } from '../../kit/phone/phoneControls';
import { Card } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { useAction } from '../../kit/useAction';
import { useStableCallback } from '../../lib/useStableCallback';
import type { QualityPanel } from '../../store/drafts/caseEntries';
import { DRAFT_RESTORED, useCaseMemory, useKeptState } from '../keptEntries';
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

const MAX_REMARK_LENGTH = 4000;
const CANNOT_GRADE = { value: 'cannot_grade', label: 'Cannot grade' };

/**
 * Resolves when the save and the reload after it have ended; the host reports failures. Without a body it waits for the
 * save that is under way.
 */
type Save = (body?: object) => Promise<void>;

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

/**
 * State that starts anew when the record's content changes, as with every save: meanwhile the panel is locked. A reload in
 * the background brings an equal record.
 */
function useAnswersTo<Answers>(name: string, record: object, saved: Answers) {
  const { value, restored, change } = useKeptState(name, saved, JSON.stringify(record));
  return {
    answers: value,
    restored,
    change: (changes: Partial<Answers>) => change((before) => ({ ...before, ...changes })),
  };
}

/** A panel that is back on screen before the reply to its save stays locked until then. */
function useSaving(panel: QualityPanel, onSave: Save) {
  const saving = useAction();
  const memory = useCaseMemory();
  const takeUp = useStableCallback(() => {
    if (memory.requests[panel]) void saving.run(() => onSave());
  });
  useLayoutEffect(takeUp, [takeUp]);
  return saving;
}

const Question = ({ title, children }: { title: string; children: ReactNode }) => (
  <View style={{ gap: spacing.xs }}>
    <PanelHeading level={3}>{title}</PanelHeading>
    {children}
  </View>
);

function NarrativePanel({ data, onSave }: { data: NarrativeQa; onSave: Save }) {
  const styles = useUiStyles();
  const saving = useSaving('narrative', onSave);
  const { values = {}, cannot_grade = false } = data.saved ?? {};
  const { answers, restored, change } = useAnswersTo<NarrativeAnswers>('narrative', data, { values, cannot_grade });
  const { score, grade } = gradeNarrative(data.fields, answers);
  return (
    <Card>
      <PanelHeading>Narrative quality</PanelHeading>
      {restored && <FieldHint>{DRAFT_RESTORED}</FieldHint>}
      <Lockable locked={saving.busy} spacing={spacing.sm}>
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
      <Button
        label="Save narrative quality"
        disabled={score === undefined}
        loading={saving.busy}
        onPress={() => void saving.run(() => onSave(narrativeBody(answers)))}
      />
    </Card>
  );
}

function SocialAutopsyPanel({ data, onSave }: { data: SocialAutopsy; onSave: Save }) {
  const saving = useSaving('socialAutopsy', onSave);
  const { answers, restored, change } = useAnswersTo('social autopsy', data, {
    chosen: selectedMap(data.saved),
    remark: data.saved?.remark ?? '',
  });
  const { chosen, remark } = answers;
  const codesOf = (level: string) => chosen.get(level) ?? [];
  const save = () => onSave({ selected_options: selectedOptions(data.questions, chosen), remark });
  return (
    <Card>
      <PanelHeading>Social autopsy</PanelHeading>
      {restored && <FieldHint>{DRAFT_RESTORED}</FieldHint>}
      <Lockable locked={saving.busy} spacing={spacing.sm}>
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
        loading={saving.busy}
        onPress={() => void saving.run(save)}
      />
    </Card>
  );
}
