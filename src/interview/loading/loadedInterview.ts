// What passes between the interview screen and the loaders that prepare an interview for it.
import type { ImperativeRouter } from 'expo-router';
import type { ResolvedDefinition } from '../../definitions/formDefinitionRuntime';
import type { AccountRecord } from '../../model/account';
import type { Answers, DefinitionPin, DraftBinding, InterviewPrefill } from '../../model/draft';
import type { ReferenceProject } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import type { InterviewerRecall } from '../../store/drafts/interviewerRecall';
import type { DraftConfig } from './draftConfig';

export interface LoadedInterview {
  db: StoreHandle;
  project: ReferenceProject;
  config: DraftConfig;
  definition: ResolvedDefinition;
  /** The pin under which the draft is saved, where it is not the definition's own. */
  draftPin?: DefinitionPin | undefined;
  /** The app's lock counter when the load began; an interview from before a lock must not be written any more. */
  accessVersion: number;
  hasStartedSection: boolean;
  /** What the interviewer answered about themselves the last time. */
  recall?: InterviewerRecall | undefined;
  profileAnswers?: Answers | undefined;
  accountName?: string | undefined;
  projectId: string;
  siteId: string;
  orgUnitId?: string | undefined;
  binding: DraftBinding;
  prefill?: InterviewPrefill | null | undefined;
  standalone?: true | undefined;
  /** Another device had changed this interview too: of the two copies, the newer one is here. */
  changedElsewhere?: boolean | undefined;
  /** It was begun elsewhere, and says something else of the deceased than the registration does now. */
  differsFromRegistration?: boolean | undefined;
  /** The server takes no more changes of it before it is sent. */
  closedOnServer?: boolean | undefined;
  /** The server no longer asks for it. */
  caseGone?: boolean | undefined;
  /** Answers of a draft on another version of the questionnaire, which can only be read. */
  readOnlyData?: Answers | undefined;
}

/** Route parameters of the interview screen. */
export interface InterviewParams {
  userId?: string | undefined;
  draftId?: string | undefined;
  projectId?: string | undefined;
  siteId?: string | undefined;
  orgUnitId?: string | undefined;
  deathId?: string | undefined;
  clientDeathId?: string | undefined;
}

type InterviewRouter = Pick<ImperativeRouter, 'back' | 'replace'>;

export interface InterviewLoadContext {
  db: StoreHandle;
  account: Pick<AccountRecord, 'user_id' | 'name' | 'standalone'>;
  draftId: string;
  params: InterviewParams;
  lockVersion: number;
  router: InterviewRouter;
  setLoaded(interview: LoadedInterview): void;
  setLocale(code: string): void;
  setTrainingDraft(training: boolean): void;
  /** From here on no copy from the server may take the place of the stored draft. */
  holdDraft(projectId: string): void;
  /** False once the screen has started another load or closed. */
  isCurrent(): boolean;
  /** For a message that is read on the screen before. */
  tell(message: string): void;
  /** Puts the message in place of the interview. */
  block(message: string): void;
}
