import { type ValidationResult, WhoVaForm } from '@corvelle/quellform/native';
import {
  ENGLISH_UI_MESSAGE_TEMPLATES,
  WHO_VA_BUILT_IN_UI_TRANSLATIONS,
  type WhoVaDraftStore,
} from '@corvelle/quellform/surface';
import { type ReactNode, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Covered } from '../../kit/phone/Covered';
import { Screen } from '../../kit/phone/ui';
import { useShell } from '../../kit/shellContext';
import { useWhoFormTheme } from '../../kit/theme/formTheme';
import { useToastClearance } from '../../kit/toasts';
import { t } from '../../language/i18n';
import type { Answers } from '../../model/draft';
import { formUiTranslations, useFormPackRevision } from '../../server/uiPacks';
import { type FormMenuItem, FormTopBar, type SaveState } from '../FormTopBar';
import type { DisplayInstrument } from '../loading/useDisplayInstrument';
import { isPartialOutcome } from './revisionReasons';
import { filesOnServer } from './revisionRules';
import type { RevisionFormHandle } from './useRevisionForm';

/** Of the form's own bar at the bottom. */
const FOOTER_HEIGHT = 56;

interface RevisionFormProps {
  form: RevisionFormHandle;
  title: string;
  /** Of the deceased; it takes the title's place in the bar, under `label`. */
  name: string | null;
  label: string;
  draftId: string;
  display: DisplayInstrument;
  store: WhoVaDraftStore;
  initialData: Answers;
  lockedQuestionNames?: readonly string[] | undefined;
  saveState: SaveState;
  busy: boolean;
  /** Follow "Finish as incomplete". */
  menuItems: readonly FormMenuItem[];
  onBack: () => void;
  onComplete: (result: ValidationResult) => void;
  /** Between the bar and the questions. */
  children?: ReactNode;
}

/** The questionnaire of a submitted interview. */
export function RevisionForm(props: RevisionFormProps) {
  const { form, title, name, draftId, display, lockedQuestionNames, busy, onComplete } = props;
  const { controller, session } = form;
  const insets = useSafeAreaInsets();
  const { tabs } = useShell();
  useToastClearance(FOOTER_HEIGHT + insets.bottom + (tabs ? FOOTER_HEIGHT : 0));
  const theme = useWhoFormTheme();
  const packRevision = useFormPackRevision();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts change with the packs
  const uiTranslations = useMemo(
    () => formUiTranslations(WHO_VA_BUILT_IN_UI_TRANSLATIONS, ENGLISH_UI_MESSAGE_TEMPLATES),
    [packRevision],
  );
  const [platform] = useState(filesOnServer);
  const [problemCount, setProblemCount] = useState(0);
  const [isFinishing, setFinishing] = useState(false);

  /** Who has recorded that the interview ended early is asked whether that is all, not for every open answer. */
  function offerToFinish(_: unknown, atEnd: boolean): boolean {
    const endedEarly = atEnd && isPartialOutcome(session.current?.data.interview_outcome);
    if (endedEarly) setFinishing(true);
    return endedEarly;
  }

  return (
    <Screen variant="immersive" title={title}>
      <FormTopBar
        title={name ?? title}
        label={name ? props.label : undefined}
        saveState={props.saveState}
        disabled={busy}
        onBack={props.onBack}
        menuItems={[
          { key: 'finish', label: t('finishIncomplete'), onPress: () => setFinishing(true) },
          ...props.menuItems,
        ]}
        problemCount={problemCount}
        onProblems={() => controller.current?.showProblems()}
      />
      {props.children}
      {/* An answer changed while the revision is being sent would not be in it. */}
      <View testID="revision-form-area" style={[sheet.form, busy && sheet.busy]}>
        <Covered covered={busy}>
          <WhoVaForm
            key={`${draftId}:${display.locale}`}
            theme={theme}
            instrument={display.instrument}
            locale={display.locale}
            uiTranslations={uiTranslations}
            showEnglish={display.locale !== 'en'}
            platform={platform}
            draftId={draftId}
            draftStore={props.store}
            initialData={props.initialData}
            lockedQuestionNames={lockedQuestionNames}
            condensePrompts
            compactFooter
            autoSaveDraftOnChange
            safeInsets={{ top: insets.top, bottom: insets.bottom }}
            onProblemsChange={setProblemCount}
            onValidation={offerToFinish}
            onComplete={onComplete}
            {...form.callbacks}
          />
        </Covered>
      </View>
      {isFinishing && (
        <ConfirmDialog
          title={t('finishIncompleteTitle')}
          message={t('finishIncompleteMessage')}
          confirmLabel={t('finishIncomplete')}
          cancelLabel={t('stay')}
          onConfirm={() => {
            setFinishing(false);
            if (session.current) onComplete(session.current.validate());
          }}
          onCancel={() => setFinishing(false)}
        />
      )}
    </Screen>
  );
}

export const previewItem = ({ controller }: RevisionFormHandle): FormMenuItem => ({
  key: 'preview',
  label: t('formPreviewAnswers'),
  onPress: () => controller.current?.openPreview(),
});

const sheet = StyleSheet.create({ form: { flex: 1 }, busy: { opacity: 0.5 } });
