import { type ReactNode, useEffect, useRef, useState } from 'react';
import { type HostInstance, View } from 'react-native';
import { putKeyboardAway } from '../../kit/phone/keyboard';
import { Button, ErrorText, FieldHint } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { useScrollIntoView } from '../../kit/scrollIntoView';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { DRAFT_RESTORED, useKeptState, useNotCodeableReason } from '../keptEntries';
import { NextStepFailure, useAwaitsNextStep } from '../LoadFailure';
import { Lockable } from '../Lockable';
import { SelectedIcdCodesModal, VaDefinitionsModal } from '../reference/referenceWindows';
import { ConditionPicker } from './ConditionPicker';
import { IcdCodeField } from './IcdCodeField';
import { NotCodeablePanel } from './NotCodeablePanel';
import { Headline, LongTextField, Notice, SummaryCard } from './parts';
import { canSave, conditionList, formKind, joinedConditions } from './simpleCodForm';
import { type SimpleCod, type SimpleCodPanelProps, useSimpleCod } from './useSimpleCod';

const SCROLL_DELAY_MS = 150;

type CodeName = 'immediate' | 'antecedent' | 'conclusive';

interface StepProps extends SimpleCodPanelProps {
  cod: SimpleCod;
  codeField: (name: CodeName, label: string, hint?: string) => ReactNode;
}

/** The cause-of-death entry of a project that codes without DORIS. */
export function SimpleCodPanel(props: SimpleCodPanelProps) {
  const { workspace, identity, api, smartva } = props;
  const styles = useUiStyles();
  const cod = useSimpleCod(props);
  const awaitsNextStep = useAwaitsNextStep(cod.taken);
  const { value: reporting, change: changeReporting } = useKeptState('reporting', false);
  const { reason, other, ...reported } = useNotCodeableReason();
  const [reference, setReference] = useState<'causes' | 'definitions'>();
  const kind = formKind(workspace);
  const classification = workspace.case.icd_classification;
  const smartVaBlock = useSmartVaAfterStep1(kind);
  const report = useRef<HostInstance>(null);
  const scrollIntoView = useScrollIntoView();

  // The report is opened at the foot of the assessment, and its note is at its top.
  useEffect(() => {
    if (reporting) scrollIntoView(report.current);
  }, [reporting, scrollIntoView]);

  if (workspace.case.project_mode.endsWith('_doris')) return <FieldHint>DORIS coding editor unavailable.</FieldHint>;
  if (!kind) return null;

  function showReport(shown: boolean) {
    cod.clearError();
    changeReporting(() => shown);
  }

  if (reporting) {
    return (
      <View ref={report} style={styles.card}>
        {reported.restored && <FieldHint>{DRAFT_RESTORED}</FieldHint>}
        <NotCodeablePanel
          reason={reason}
          other={other}
          sending={cod.busy}
          onReason={reported.setReason}
          onOther={reported.setOther}
          onReport={() => void cod.report(reason, other)}
        />
        <ErrorText text={cod.error} />
        <Button kind="secondary" label="Back to assessment" disabled={cod.busy} onPress={() => showReport(false)} />
      </View>
    );
  }

  const codeField: StepProps['codeField'] = (name, label, hint) => (
    <IcdCodeField
      label={label}
      hint={hint}
      value={cod.form[name]}
      title={workspace.code_titles?.[cod.form[name]]}
      api={api}
      identity={identity}
      classification={classification}
      onShowSelectedCodes={() => setReference('causes')}
      onShowDefinitions={api.listVaDefinitions && (() => setReference('definitions'))}
      onAllocationLost={props.onAllocationLost}
      onChange={(code) => cod.change({ [name]: code })}
      onChoice={name === 'conclusive' ? (choice) => cod.change({ choice }) : undefined}
    />
  );
  const step = { ...props, cod, codeField };

  return (
    <View style={{ gap: spacing.sm }}>
      {kind !== 'maskedFinal' && smartva}
      <View key={cod.source} testID="simple-cod-panel" style={[styles.card, { gap: spacing.md }]}>
        {cod.restored && <FieldHint>{DRAFT_RESTORED}</FieldHint>}
        <Lockable locked={cod.busy || awaitsNextStep} spacing={spacing.md}>
          {kind === 'step1' && <Step1 {...step} />}
          {kind === 'unmaskedFinal' && <UnmaskedFinal {...step} />}
          {kind === 'maskedFinal' && (
            <MaskedFinal
              {...step}
              smartva={
                <View ref={smartVaBlock} collapsable={false}>
                  {smartva}
                </View>
              }
            />
          )}
        </Lockable>
        <ErrorText text={cod.error} />
        {cod.taken && !cod.busy && <NextStepFailure />}
        <View style={styles.row}>
          <Button
            label={kind === 'unmaskedFinal' ? 'Save final assessment' : 'Save Assessment'}
            disabled={!canSave(cod.form, kind) || cod.taken}
            loading={cod.busy}
            onPress={() => {
              putKeyboardAway();
              void cod.save(kind);
            }}
          />
          {identity.mode === 'coding' && (
            <Button kind="danger" label="Not Codeable" disabled={cod.busy} onPress={() => showReport(true)} />
          )}
        </View>
        {classification === 'icd11' && <FieldHint testID="icd11-citation">{t('icd11Citation')}</FieldHint>}
      </View>
      {reference === 'causes' && <SelectedIcdCodesModal onClose={() => setReference(undefined)} />}
      {reference === 'definitions' && <VaDefinitionsModal api={api} onClose={() => setReference(undefined)} />}
    </View>
  );
}

/** Once Step 1 is saved, what is new to the coder is SmartVA's result. */
function useSmartVaAfterStep1(kind: ReturnType<typeof formKind>) {
  const block = useRef<HostInstance>(null);
  const shownKind = useRef(kind);
  const scrollIntoView = useScrollIntoView();
  useEffect(() => {
    const arrived = shownKind.current === 'step1' && kind === 'maskedFinal';
    shownKind.current = kind;
    if (!arrived) return;
    const timer = setTimeout(() => scrollIntoView(block.current), SCROLL_DELAY_MS);
    return () => clearTimeout(timer);
  }, [kind, scrollIntoView]);
  return block;
}

function Step1({ workspace, cod, codeField }: StepProps) {
  return (
    <>
      <Headline>Cause of Death Ascertainment - Step 1</Headline>
      <Notice
        title="Important:"
        items={[
          'Please choose the most likely antecendent and immediate causes of death.',
          'You will have an opportunity to change the cause of death in second step.',
        ]}
      />
      {codeField(
        'immediate',
        'Immediate Cause of Death',
        'State the disease, injury or complication which caused death, not the mode of dying such as heart failure, asthenia.',
      )}
      {codeField(
        'antecedent',
        'Antecedent Cause of Death',
        'Underlying condition giving rise to the above cause, copy the Immediate cause if no underlying cause of death can be identified.',
      )}
      <ConditionPicker
        label="Other significant conditions (if any)"
        hint="Please select other underlying conditions, if any."
        options={workspace.other_conditions_options ?? []}
        selected={cod.form.otherConditions}
        onChange={(otherConditions) => cod.change({ otherConditions })}
        search={cod.form.conditionSearch}
        onSearch={(conditionSearch) => cod.change({ conditionSearch })}
      />
    </>
  );
}

function UnmaskedFinal({ cod, codeField }: StepProps) {
  const [conditions, setConditions] = useState(() => joinedConditions(cod.form.otherConditions));
  return (
    <>
      <Headline>Final Cause of Death Assessment</Headline>
      <Notice
        items={[
          'Enter the immediate and underlying causes in one final assessment. Associated conditions are optional.',
        ]}
      />
      {codeField('immediate', 'Immediate cause')}
      {codeField('conclusive', 'Underlying cause')}
      <LongTextField
        label="Associated conditions (optional)"
        value={conditions}
        onChangeText={(text) => {
          setConditions(text);
          cod.change({ otherConditions: conditionList(text) });
        }}
      />
      <LongTextField label="Remarks" value={cod.form.remark} onChangeText={(remark) => cod.change({ remark })} />
    </>
  );
}

function MaskedFinal({ workspace: { assessments, code_titles }, identity, smartva, cod, codeField }: StepProps) {
  const step1 = identity.mode === 'reviewing' ? assessments.reviewer_initial : assessments.initial;
  const previous = identity.mode === 'coding' && assessments.final?.conclusive_cod;
  const titled = (code: string | null | undefined) => [code, code && code_titles?.[code]].filter(Boolean).join(' ');
  return (
    <>
      <Headline>Cause of Death Ascertainment - Step 2</Headline>
      <Notice
        title="Instructions:"
        items={[
          'Kindly review the SMART VA analysis presented below.',
          'Based on your interpretation and after reviewing SMART VA recommendations, assign your final underlying cause of death.',
        ]}
      />
      <SummaryCard
        title="Your Step 1 Assigned Causes:"
        rows={[
          ['Immediate COD:', titled(step1?.immediate_cod)],
          ['Antecedent COD:', titled(step1?.antecedent_cod)],
          ['Other Underlying Conditions (if any):', conditionList(step1?.other_conditions).join(', ')],
        ]}
      />
      {smartva}
      {previous ? (
        <SummaryCard
          title="Previous Final COD (Before This Recode):"
          rows={[['Final Underlying / Antecedent COD:', titled(previous)]]}
        />
      ) : null}
      {codeField('conclusive', 'Final Underlying / Antecedent Cause of Death')}
      <LongTextField
        label="Remarks (if any)"
        placeholder="Please enter the additional details here, if any."
        value={cod.form.remark}
        onChangeText={(remark) => cod.change({ remark })}
      />
    </>
  );
}
