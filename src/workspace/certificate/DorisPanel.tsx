import { useEffect, useRef, useState } from 'react';
import { type HostInstance, View } from 'react-native';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { FieldHint, gap, Muted, Separator, useUi } from '../../kit/desk/formKit';
import { useScrollIntoView } from '../../kit/scrollIntoView';
import type { UiTokens } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useStore } from '../../lib/createStore';
import { isFilledText } from '../../lib/guards';
import { lineTitle } from '../certificate-form/CertificateLine';
import { lineShade } from '../certificate-form/controls';
import { EntryErrorContext } from '../certificate-form/entryErrors';
import { IcdPickerModal } from '../icd-picker/IcdPickerModal';
import type { PickerInit } from '../icd-picker/pickerBridge';
import { CodeDetailsSheet } from '../reference/CodeDetailsSheet';
import type { DorisPanelProps } from './editor';
import { type EditorState, isMaskedFinal, savedFinal } from './editorState';
import { CertificateStep, causeLabel, MaskedFinalStep, type StepProps } from './editorSteps';
import { NotCodeableReport } from './NotCodeableReport';
import { dorisResult } from './results';
import { ageQuestionText } from './saveErrors';
import { useEditor } from './useEditor';

/** The cause-of-death editor of a project that codes with DORIS. */
export function DorisPanel(props: DorisPanelProps) {
  const { workspace, identity } = props;
  const { doris, step } = workspace;
  const editor = useEditor(props);
  const state = useStore(editor.store);
  const top = useTopOfNextStep(step);
  if (identity.mode === 'view' || !doris || (step !== 'initial' && step !== 'final') || state.cleared) return null;
  return (
    <View ref={top} testID="doris-panel" style={{ gap: gap.md }}>
      <EntryErrorContext value={editor.reportEntryError}>
        <EditorView key={editor.id} {...props} doris={doris} editor={editor} state={state} />
      </EntryErrorContext>
    </View>
  );
}

/** Step 1 is saved at the foot of the page, and the final step begins at its top. */
function useTopOfNextStep(step: string) {
  const view = useRef<HostInstance>(null);
  const shownStep = useRef(step);
  const scrollIntoView = useScrollIntoView();
  useEffect(() => {
    if (step !== shownStep.current) scrollIntoView(view.current);
    shownStep.current = step;
  }, [step, scrollIntoView]);
  return view;
}

function EditorView(props: Omit<StepProps, 'onDetails'>) {
  const { workspace, identity, api, request, demo, direct, offline, editor, state } = props;
  const { search, ageQuestion, busy } = state;
  const theme = useUi().t;
  const [detailsCode, setDetailsCode] = useState<string>();
  const Step = isMaskedFinal(workspace) ? MaskedFinalStep : CertificateStep;
  return (
    <>
      <Step {...props} onDetails={setDetailsCode} />
      <Separator />
      {identity.mode === 'coding' && !demo && !offline && (
        <NotCodeableReport
          busy={busy !== null}
          sending={busy === 'report'}
          error={state.reportFailed ? state.error : ''}
          onSubmit={editor.reportNotCodeable}
        />
      )}
      {offline && !direct && <Muted>{t('dorisNotCodeableOnline')}</Muted>}
      <FieldHint testID="icd11-citation">{t('icd11Citation')}</FieldHint>
      {search && (
        <IcdPickerModal
          init={pickerInit(props, search, theme)}
          api={api}
          request={request}
          identity={identity}
          revision={state.revision}
          requestGeneration={editor.requestGeneration()}
          onSelect={editor.applyPicked}
          onUncoded={editor.applyUncoded}
          onForbidden={editor.clearAllocation}
          onClose={editor.closeSearch}
        />
      )}
      {ageQuestion && (
        <ConfirmDialog
          title={t('ageRestrictionTitle')}
          message={ageQuestionText(ageQuestion)}
          confirmLabel={t('ageRestrictionConfirm')}
          onConfirm={() => void editor.save(true)}
          onCancel={editor.cancelAgeQuestion}
        />
      )}
      {detailsCode !== undefined && (
        <CodeDetailsSheet api={api} identity={identity} code={detailsCode} onClose={() => setDetailsCode(undefined)} />
      )}
    </>
  );
}

function pickerInit(
  props: DorisPanelProps & { state: EditorState },
  { target, query }: NonNullable<EditorState['search']>,
  theme: UiTokens,
): PickerInit {
  if (target !== 'final') {
    const { bar } = lineShade(theme, target === 'part2' ? 0 : target, target === 'part2');
    return { title: lineTitle(target), accent: bar, allowUncoded: true, query };
  }
  const { workspace, identity, state } = props;
  const { stemCode, code } = dorisResult(state.processing);
  const defaults =
    workspace.step === 'initial' ? [stemCode, code] : [savedFinal(workspace, identity.mode)?.conclusive_cod];
  return {
    title: causeLabel(props, 'Final underlying cause'),
    accent: theme.primary,
    allowUncoded: false,
    query: [query, ...defaults].find(isFilledText),
    finalMode: true,
  };
}
