/** One case, for its coder, its reviewer or a reader. Everything comes through the given API, so any host can show it. */
import { type ReactNode, useMemo, useState } from 'react';
import { Text } from 'react-native';
import { draftContext } from '../coding/browserDraft';
import type { WorkspaceIdentity, WorkspaceRecord } from '../coding/contracts/workspace';
import type { CaseApi } from '../coding/workspaceApi';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Row, Screen, useUiStyles } from '../kit/phone/ui';
import { useShell } from '../kit/shellContext';
import { t } from '../language/i18n';
import { MemoryContext } from './keptEntries';
import { CaseLoadingContext, LoadFailure } from './LoadFailure';
import { WorkspaceLayout } from './layout/WorkspaceLayout';
import type { RenderMedia } from './media/renderMedia';
import { CategoryPanel } from './panels/CategoryPanel';
import { CaseReference, CoderCodReference } from './panels/CodReference';
import { ATTACHMENTS, navEntry } from './panels/categoryLayout';
import { PrivateNotePanel } from './panels/PrivateNotePanel';
import { QualityPanels } from './panels/QualityPanels';
import { WorkflowHistory } from './panels/WorkflowHistory';
import { SmartVaReference } from './reference/SmartVaReference';
import { SimpleCodPanel } from './simple-cod/SimpleCodPanel';
import { type CaseWorkspaceInput, useCaseWorkspace } from './useCaseWorkspace';
import { type EditorAccess, useEditorAccess } from './useEditorAccess';
import { useWorkflowHistory } from './useWorkflowHistory';

const COD_CATEGORY = 'vacodassessment';
/** The certificate sets its fields side by side where there is room. */
const CERTIFICATE_WIDTH = 1040;
const SOCIAL_AUTOPSY_CATEGORY = 'social_autopsy';

/** `onSaved` reloads the case; its message is shown under the category. */
export type RenderDoris = (
  workspace: WorkspaceRecord,
  onSaved: (message?: string) => Promise<void>,
  onDone: () => void,
  api: CaseApi,
) => ReactNode;

export interface CaseWorkspaceScreenProps extends CaseWorkspaceInput {
  renderDoris?: RenderDoris | undefined;
  renderMedia?: RenderMedia | undefined;
  /** When exactly false, an ICD-11 case opens only for reading. */
  icd11DorisEnabled?: boolean | undefined;
  onIcd11DorisOpenSettings?: (() => void) | undefined;
  /** Throws when ICD-11 coding is switched off. When given, it guards each request of the editors. */
  assertIcd11DorisEnabled?: (() => void | Promise<void>) | undefined;
  /** Stands above the saved causes in mode "view". */
  viewAction?: ReactNode;
  /** Stands below the private note. */
  noteHint?: string | undefined;
  /** Stands in the page's header, beside the way back. */
  help?: ReactNode;
}

export const CaseWorkspaceScreen = (props: CaseWorkspaceScreenProps) => (
  <OpenCase key={`${props.identity.mode}:${props.identity.vaSid}`} {...props} />
);

function blockText(blocker: string): string {
  if (blocker === 'narrative_qa') return 'Complete the Narrative Quality Assessment before proceeding.';
  if (blocker === 'social_autopsy') return 'Save the Social Autopsy Analysis before proceeding to the next category.';
  return `Complete the required assessment (${blocker}) before proceeding.`;
}

function OpenCase(props: CaseWorkspaceScreenProps) {
  const { api, onExit } = props;
  const { vaSid, mode } = props.identity;
  const identity = useMemo(() => ({ vaSid, mode }), [vaSid, mode]);
  const state = useCaseWorkspace(props);
  const editor = useEditorAccess(api, state, props.assertIcd11DorisEnabled);
  const history = useWorkflowHistory(api, vaSid, state);
  const { workspace, category, selectedCode } = state;
  const editable = mode !== 'view';

  // A coder's editor stands below its category: it waits for that once, and then stays while the category reloads.
  const atCause = selectedCode === COD_CATEGORY;
  const [causeSeen, setCauseSeen] = useState(false);
  if (atCause && category && !causeSeen) setCauseSeen(true);

  // The phone's header has a way back; a browser's page has no frame around the case.
  const exit = !useShell().header && (
    <Row>
      <Button label={t('back')} kind="secondary" size="sm" onPress={onExit} />
      {props.help}
    </Row>
  );

  const failure = state.failure && <LoadFailure text={state.failure} onRetry={state.retry} />;
  if (!workspace) {
    return (
      <LoadingPage exit={exit}>{state.lossMessage ? <ErrorText text={state.lossMessage} /> : failure}</LoadingPage>
    );
  }
  if (editable && workspace.case.icd_classification === 'icd11' && props.icd11DorisEnabled === false) {
    return <RefusalPage onExit={onExit} onOpenSettings={props.onIcd11DorisOpenSettings ?? onExit} />;
  }

  const causeOfDeath = atCause && (
    <CauseOfDeath
      workspace={workspace}
      identity={identity}
      editor={editor}
      onSaved={state.afterSave}
      renderDoris={props.renderDoris}
    />
  );
  const quality = editable && (
    <>
      <QualityPanels
        key={workspace.step}
        narrative={
          navEntry(selectedCode, workspace.categories)?.render_mode === ATTACHMENTS ? workspace.narrative_qa : null
        }
        socialAutopsy={selectedCode === SOCIAL_AUTOPSY_CATEGORY ? workspace.social_autopsy : null}
        onSaveNarrative={state.saveNarrative}
        onSaveSocialAutopsy={state.saveSocialAutopsy}
      />
      <ErrorText text={state.saveMessage} />
    </>
  );
  const notes = editable && (
    <PrivateNotePanel
      identity={identity}
      api={api}
      onAllocationLost={state.loseCase}
      draftContext={draftContext(workspace, identity)}
      hint={props.noteHint}
    />
  );

  const showsCertificate = editable && selectedCode === COD_CATEGORY && workspace.case.project_mode.endsWith('_doris');

  return (
    <MemoryContext value={state.memory}>
      <CaseLoadingContext value={state.recordLoading}>
        <WorkspaceLayout
          identity={identity}
          workspace={workspace}
          categories={workspace.categories}
          selectedCode={selectedCode}
          categoryLoading={state.categoryLoading}
          onSelectCategory={state.selectCategory}
          headerAction={exit}
          maxWidth={showsCertificate ? CERTIFICATE_WIDTH : undefined}
          notes={notes}
          notesOpen={state.notePending}
          nextBlockedReason={editable ? category?.blocked_by?.map(blockText).join(' ') : undefined}
        >
          {failure}
          {mode === 'reviewing' && (
            <>
              <CoderCodReference workspace={workspace} />
              {causeOfDeath}
            </>
          )}
          {category && (
            <CategoryPanel
              category={category}
              categoryNav={workspace.categories}
              renderMedia={props.renderMedia}
              workspaceIdentity={`${mode}:${vaSid}:${selectedCode}`}
              afterContent={quality}
            />
          )}
          {mode === 'coding' && causeSeen && causeOfDeath}
          {!editable && category && (
            <>
              {props.viewAction}
              <CaseReference workspace={workspace} api={api} />
              {history && <WorkflowHistory {...history} />}
            </>
          )}
        </WorkspaceLayout>
      </CaseLoadingContext>
    </MemoryContext>
  );
}

interface CauseOfDeathProps {
  workspace: WorkspaceRecord;
  identity: WorkspaceIdentity;
  editor: EditorAccess;
  onSaved: (message?: string) => Promise<void>;
  renderDoris: RenderDoris | undefined;
}

function CauseOfDeath({ workspace, identity, editor, onSaved, renderDoris }: CauseOfDeathProps) {
  const styles = useUiStyles();
  const { project_mode } = workspace.case;
  const smartva = workspace.smartva === null ? undefined : <SmartVaReference value={workspace.smartva} />;
  if (!project_mode.endsWith('_doris')) {
    return <SimpleCodPanel {...editor} workspace={workspace} identity={identity} smartva={smartva} onSaved={onSaved} />;
  }
  // At the final step of a masked project the editor shows SmartVA's result itself.
  const shownByEditor = project_mode === 'masked_doris' && workspace.step === 'final';
  return (
    <>
      {!shownByEditor && smartva}
      {renderDoris ? (
        renderDoris(workspace, onSaved, editor.onDone, editor.api)
      ) : (
        <Text style={styles.muted}>DORIS coding editor is not available.</Text>
      )}
    </>
  );
}

function LoadingPage({ exit, children }: { exit: ReactNode; children?: ReactNode }) {
  const styles = useUiStyles();
  return (
    <Screen title="Case workspace" headerAction={exit}>
      {children || <Text style={styles.muted}>Loading case…</Text>}
    </Screen>
  );
}

function RefusalPage({ onExit, onOpenSettings }: { onExit: () => void; onOpenSettings: () => void }) {
  const styles = useUiStyles();
  const goBack = { label: t('icd11DorisGoBack'), kind: 'secondary', onPress: onExit } as const;
  return (
    <Screen title={t('icd11DorisDisabledTitle')} headerAction={<Button {...goBack} size="sm" />}>
      <Text accessibilityRole="alert" style={styles.text}>
        {t('icd11DorisDisabledBody')}
      </Text>
      <Button label={t('icd11DorisOpenSettings')} onPress={onOpenSettings} />
      <Button {...goBack} />
    </Screen>
  );
}
