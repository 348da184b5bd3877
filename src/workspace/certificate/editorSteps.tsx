/** The two faces of the DORIS editor: the certificate, and the final step of a masked project. */
import { useEffect, useRef, useState } from 'react';
import { type HostInstance, StyleSheet, View } from 'react-native';
import type { DorisWorkspaceState } from '../../coding/contracts/workspace';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Alert, Button, gap, Label, Muted, SectionTitle, Separator, Textarea, useUi } from '../../kit/desk/formKit';
import { putKeyboardAway } from '../../kit/phone/keyboard';
import { useScrollIntoView } from '../../kit/scrollIntoView';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import { CertificateForm } from '../certificate-form/CertificateForm';
import { DRAFT_RESTORED } from '../keptEntries';
import { NextStepFailure, useAwaitsNextStep } from '../LoadFailure';
import { Lockable } from '../Lockable';
import { SmartVaReference } from '../reference/SmartVaReference';
import type { DorisPanelProps, Editor } from './editor';
import { type EditorState, isLocked, savedFinal } from './editorState';
import { FinalCausePicker } from './FinalCausePicker';
import { ProcessingSummary } from './ProcessingSummary';
import { maskedFinalChoices, type QuickChoice, withTitle } from './results';
import { CertificateReference, CodeWithTitle, Step1AssignedCard, Step1DorisCard } from './step1Cards';
import { useSuggestion } from './useCodeTitles';

export interface StepProps extends DorisPanelProps {
  doris: DorisWorkspaceState;
  editor: Editor;
  state: EditorState;
  onDetails: (code: string) => void;
}

/** What the cause is called that this step asks for; `final` words the final step's. */
export const causeLabel = ({ direct, workspace }: DorisPanelProps, final: string): string =>
  direct ? t('dorisDirectConfirmCause') : workspace.step === 'initial' ? 'Confirm Step 1 underlying cause' : final;

function useLocked(state: EditorState): boolean {
  const awaitsNextStep = useAwaitsNextStep(state.saved);
  return isLocked(state) || awaitsNextStep;
}

export function CertificateStep(props: StepProps) {
  const { workspace, identity, api, demo, direct, offline, doris, editor, state } = props;
  const { processing, selectedCause, busy } = state;
  const { phone } = useUi();
  const locked = useLocked(state);
  const [resetting, setResetting] = useState(false);
  const source = { api, vaSid: identity.vaSid };
  const first = workspace.step === 'initial';
  const { codes, title } = useSuggestion(source, processing, state.certificate);
  const quick = codes[0] ? [{ key: 'doris', label: `Use DORIS result: ${withTitle(codes[0], title)}`, codes }] : [];
  const { results, onFormFocus } = useRevealedResults(state);

  return (
    <>
      <EditorHeading title="DORIS" subtitle={direct ? undefined : first ? 'Step 1' : 'Final cause'} />
      <View aria-live="polite" style={sheet.notice}>
        {state.restored && <Muted>{DRAFT_RESTORED}</Muted>}
        {state.notice ? <Muted>{state.notice}</Muted> : null}
      </View>
      {doris.saved_processing && <ProcessingSummary processing={doris.saved_processing} {...source} />}
      <View onFocus={onFormFocus}>
        <Lockable key={state.resets} locked={locked} spacing={gap.md}>
          <CertificateForm
            certificate={state.certificate}
            doris={doris}
            reportedDeathDate={workspace.case.reported_date_of_death}
            showAdministrative={state.adminSeen || demo === true}
            searching={state.search !== null}
            onSearch={editor.openSearch}
            onEdit={editor.edit}
          />
        </Lockable>
      </View>
      {processing && (
        <View ref={results} tabIndex={-1} collapsable={false}>
          <ProcessingSummary processing={processing} {...source} />
        </View>
      )}
      {(processing || selectedCause) && <CauseChoice {...props} quick={quick} />}
      {state.reconfirm && !selectedCause && (
        <Alert variant="destructive">
          Fresh processing replaced the previous result; confirm your final cause again.
        </Alert>
      )}
      {(!first || offline) && <Remark {...props} />}
      {state.causesOnly && !state.saved && <Alert variant="warning">{t('dorisOnlyCausesRestored')}</Alert>}
      <Outcome {...props} />
      <View style={phone ? sheet.actions : sheet.actionRow}>
        <Button
          variant="outline"
          label={demo ? t('dorisDemoReset') : 'Reset DORIS from interview'}
          disabled={busy !== null || locked}
          onPress={() => setResetting(true)}
          style={!phone && sheet.apart}
        />
        <Button
          variant={processing ? 'secondary' : 'default'}
          label="Process current certificate"
          disabled={busy !== null || locked}
          loading={busy === 'process'}
          onPress={() => {
            putKeyboardAway();
            void editor.process();
          }}
        />
        {!demo && (
          <SaveButton
            {...props}
            label={direct ? t('dorisSaveCauseOfDeath') : first ? 'Save Step 1' : 'Save final COD'}
            ready={processing !== null}
          />
        )}
      </View>
      {resetting && (
        <ConfirmDialog
          destructive
          title="Reset DORIS?"
          message={
            demo
              ? 'This restores the loaded example.'
              : 'This clears the causes you entered and reloads the interview data. Remarks, notes and SmartVA results are kept.'
          }
          confirmLabel="Reset"
          onCancel={() => setResetting(false)}
          onConfirm={() => {
            setResetting(false);
            editor.reset();
          }}
        />
      )}
    </>
  );
}

/**
 * New results appear above the button that asked for them, out of sight and behind the keyboard's focus. A coder who went
 * on with the certificate while they were on their way isn't taken to them.
 */
function useRevealedResults({ processing, busy, search }: EditorState) {
  const results = useRef<HostInstance>(null);
  const restored = useRef(processing);
  const backInForm = useRef(false);
  const scrollIntoView = useScrollIntoView();
  const reveal = useStableCallback(() => {
    if (search || backInForm.current) return;
    results.current?.focus();
    scrollIntoView(results.current);
  });
  useEffect(() => {
    if (busy) backInForm.current = false;
  }, [busy]);
  useEffect(() => {
    if (processing && processing !== restored.current) reveal();
  }, [processing, reveal]);
  const onFormFocus = () => {
    backInForm.current = true;
  };
  return { results, onFormFocus };
}

export function MaskedFinalStep(props: StepProps) {
  const { workspace, identity, api, doris, state, onDetails } = props;
  const { assessments, smartva } = workspace;
  const source = { api, vaSid: identity.vaSid };
  const initial = identity.mode === 'reviewing' ? assessments.reviewer_initial : assessments.initial;
  const previous = savedFinal(workspace, identity.mode)?.conclusive_cod;
  return (
    <>
      <EditorHeading title="Final underlying cause" />
      {state.restored && <Muted>{DRAFT_RESTORED}</Muted>}
      <CertificateReference certificate={doris.step1_certificate} />
      <Step1DorisCard
        {...source}
        saved={doris.step1_processing}
        certificate={doris.step1_certificate}
        chosenCode={state.selectedCause?.code}
        onDetails={onDetails}
      />
      <Step1AssignedCard initial={initial} {...source} />
      {smartva !== null && <SmartVaReference value={smartva} />}
      {previous ? <CodeWithTitle label="Previously saved final: " value={previous} {...source} /> : null}
      <CauseChoice {...props} quick={maskedFinalChoices(initial, smartva)} />
      <Remark {...props} />
      <Outcome {...props} />
      <SaveButton {...props} label="Save final cause" ready />
    </>
  );
}

function EditorHeading({ title, subtitle }: { title: string; subtitle?: string | undefined }) {
  return (
    <View style={sheet.heading}>
      <Separator style={sheet.rule} />
      <SectionTitle style={sheet.title}>{title}</SectionTitle>
      {subtitle ? <Label>{subtitle}</Label> : null}
    </View>
  );
}

function CauseChoice(props: StepProps & { quick: QuickChoice[] }) {
  const { api, editor, state, quick, onDetails } = props;
  const card = useRevealedFailure(state);
  return (
    <View ref={card} collapsable={false}>
      <Lockable locked={useLocked(state)}>
        <FinalCausePicker
          api={api}
          label={causeLabel(props, 'Choose and confirm the final underlying cause')}
          value={state.selectedCause}
          quick={quick}
          searching={state.search !== null}
          choosing={state.choosing}
          onOpen={(query) => editor.openSearch('final', query)}
          onQuick={(codes) => void editor.chooseCode(codes)}
          onDetails={onDetails}
          onClear={editor.clearCause}
        />
      </Lockable>
    </View>
  );
}

/** Why a quick choice failed is told below its card, which on a phone ends out of sight. */
function useRevealedFailure({ choosing, error }: EditorState) {
  const card = useRef<HostInstance>(null);
  const wasChoosing = useRef(false);
  const scrollIntoView = useScrollIntoView();
  useEffect(() => {
    if (wasChoosing.current && error) scrollIntoView(card.current);
    wasChoosing.current = choosing;
  }, [choosing, error, scrollIntoView]);
  return card;
}

const Remark = ({ editor, state }: StepProps) => (
  <Textarea
    accessibilityLabel="COD remark"
    placeholder="Remark"
    value={state.remark}
    editable={!state.busy}
    onChangeText={editor.setRemark}
  />
);

const Outcome = ({ state: { saved, busy, error, reportFailed } }: StepProps) => (
  <>
    {saved && !busy && (
      <NextStepFailure>
        <Alert role="alert">Saved.</Alert>
      </NextStepFailure>
    )}
    {error && !reportFailed ? <Alert variant="destructive">{error}</Alert> : null}
  </>
);

const SaveButton = ({ editor, state, label, ready }: StepProps & { label: string; ready: boolean }) => (
  <Button
    label={label}
    disabled={!ready || !state.selectedCause || state.saved || state.choosing || state.busy !== null}
    loading={state.busy === 'save'}
    onPress={() => {
      putKeyboardAway();
      void editor.save();
    }}
  />
);

const sheet = StyleSheet.create({
  heading: { alignItems: 'center', gap: 2 },
  rule: { marginBottom: gap.sm },
  title: { fontSize: 20, lineHeight: 28, textAlign: 'center' },
  // The first edit brings a notice, which would push the form away under the coder's finger.
  notice: { minHeight: 20, alignItems: 'center' },
  actions: { gap: gap.sm },
  actionRow: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: gap.sm },
  apart: { marginRight: 'auto' },
});
