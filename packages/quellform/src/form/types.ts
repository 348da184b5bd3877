/** What a host hands to the questionnaire form and what it gets back. Types only. */
import type { ComponentType } from 'react';
import type { ScrollViewProps, StyleProp, ViewStyle } from 'react-native';
import type { QuestionControlPrimitives, SvgPathElementProps } from '../controls/types';
import type { WhoVaDraft, WhoVaDraftStore } from '../engine/drafts';
import type { UiTranslations } from '../engine/messages';
import type { GoToQuestionResult, SessionSnapshot, UniversalWhoVaSession } from '../engine/session';
import type { AnswerMap, InstrumentDefinition, ValidationIssue, ValidationResult } from '../engine/types';
import type { PlatformServices } from '../platformServices';
import type { FormTheme } from '../theme/theme';

export type FormView = 'form' | 'preview';

/** The position of a form in the host's history. */
export interface FormNavigationState {
  instrumentId: string;
  draftId: string;
  currentSection: string;
  view: FormView;
  /** Always offered by the form; a host may drop the answers, which then come from the draft store. */
  data?: AnswerMap | undefined;
}

/** Keeps the form's position in the history of the host. */
export interface FormNavigation {
  read(): FormNavigationState | undefined;
  replace(state: FormNavigationState): void;
  push(state: FormNavigationState): void;
  back(): void;
  /** Calls the listener whenever the user moves through the history; the result ends that. */
  subscribe(listener: (state: FormNavigationState | undefined) => void): () => void;
}

/** What the form calls on a host's scroll view; a browser element may have only some of it. */
export interface ScrollViewHandle {
  scrollTo?(target: { x?: number; y?: number; animated?: boolean }): void;
  getInnerViewRef?(): unknown;
}

export type ScrollViewElementProps = Omit<ScrollViewProps, 'ref'> & {
  ref?: ((view: ScrollViewHandle | null) => void) | undefined;
};

export interface SvgCircleElementProps extends Omit<SvgPathElementProps, 'd'> {
  cx: number;
  cy: number;
  r: number;
}

/** A host's elements and habits. The vector elements are used only where all three are given. */
export interface FormHost extends Omit<QuestionControlPrimitives, 'RichText'> {
  ScrollView: ComponentType<ScrollViewElementProps>;
  SvgCircle?: ComponentType<SvgCircleElementProps> | undefined;
  navigation?: FormNavigation | undefined;
  /** Serves where the form's props give none. */
  draftStore?: WhoVaDraftStore | undefined;
  /** `position` is the row's last known distance from the top of the scroll view's content. */
  scrollToQuestion?: ((row: unknown, scrollView: ScrollViewHandle | null, position: number) => void) | undefined;
  /** Moves the screen reader to an element that is no browser element. */
  focusNode?: ((node: unknown) => void) | undefined;
}

export interface ServerProblem {
  question?: string | undefined;
  message: string;
}

export type RestoreStatus = 'restored' | 'empty' | 'error';

/** The host's hand on a mounted form. */
export interface DraftController {
  readonly draftId: string;
  /** Never rejects: a failed write is reported through `onDraftError`. */
  saveDraft(): Promise<void>;
  /** Moves at once; a host that may interrupt a recording calls `finishRecordings` first. */
  goToQuestion(name: string): GoToQuestionResult;
  openPreview(): void;
  /** Back to the questions; false when they are what shows already. */
  closePreview(): boolean;
  showProblems(): void;
}

export interface SafeInsets {
  top: number;
  bottom: number;
}

export interface WhoVaFormProps {
  theme?: FormTheme | undefined;
  /** Without it the host's default questionnaire is loaded. */
  instrument?: InstrumentDefinition | undefined;
  onInstrumentError?: ((error: Error) => void) | undefined;
  /** A session that the caller owns; cannot be combined with `initialData`. */
  session?: UniversalWhoVaSession | undefined;
  initialData?: AnswerMap | undefined;
  draftId?: string | undefined;
  draftStore?: WhoVaDraftStore | undefined;
  locale?: string | undefined;
  uiTranslations?: UiTranslations | undefined;
  /** Questions that cannot be changed while they have an answer. */
  lockedQuestionNames?: readonly string[] | undefined;
  /** False or nothing above 0 turns the timed save off. */
  autoSaveDraftIntervalMs?: number | false | undefined;
  autoSaveDraftOnChange?: boolean | undefined;
  serverProblems?: readonly ServerProblem[] | undefined;
  onProblemsChange?: ((count: number) => void) | undefined;
  /** The phone's footer and cards. */
  compactFooter?: boolean | undefined;
  /** Shows a prompt that several questions in a row share only once. */
  condensePrompts?: boolean | undefined;
  showEnglish?: boolean | undefined;
  showSourceGuidance?: boolean | undefined;
  showQuestionCodes?: boolean | undefined;
  platform?: PlatformServices | undefined;
  portalThemeStyle?: StyleProp<ViewStyle> | undefined;
  safeInsets?: SafeInsets | undefined;
  onReady?: ((session: UniversalWhoVaSession) => void) | undefined;
  onChange?: ((data: AnswerMap, snapshot: SessionSnapshot) => void) | undefined;
  /** Called without a controller when the last one has ended. */
  onDraftController?: ((controller?: DraftController) => void) | undefined;
  onDraftRestored?: ((outcome: { status: RestoreStatus }) => void) | undefined;
  onDraftSaved?: ((draft: WhoVaDraft) => void) | undefined;
  onDraftError?: ((error: Error) => void) | undefined;
  /**
   * The issues for which a step forward was refused, at the interview's end those of all sections. With the answer true
   * the host itself leads on from there; otherwise the form shows what is to be mended.
   */
  onValidation?: ((issues: ValidationIssue[], atEnd: boolean) => unknown) | undefined;
  /** The result lacks the answers of hidden questions. The session keeps them until the host ends it with `complete`. */
  onComplete?: ((result: ValidationResult) => void) | undefined;
}

export type WhoVaFormElement = ComponentType<WhoVaFormProps>;
