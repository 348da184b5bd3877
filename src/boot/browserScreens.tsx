// The browser front end's screens, as the phone's route files see them: the phone has only the workspace among them.
import { Workspace } from './screens';

const NativeWebRoute = () => null;

export const WorkspaceScreen = Workspace;
export const CollectionScreen = NativeWebRoute;
export const DeathRegistrationScreen = NativeWebRoute;
export const InterviewScreen = NativeWebRoute;
export const OrganizationScreen = NativeWebRoute;
export const CaseDetailScreen = NativeWebRoute;
export const DataScreen = NativeWebRoute;
export const MentorViewScreen = NativeWebRoute;
export const MentoringScreen = NativeWebRoute;
export const StatisticsScreen = NativeWebRoute;
export const UsersScreen = NativeWebRoute;
export const WithdrawnCasesScreen = NativeWebRoute;
export const TrainingScreen = NativeWebRoute;
export const TrainingInterviewScreen = NativeWebRoute;
export const TrainingInterviewCaseScreen = NativeWebRoute;
export const TrainingInterviewFormScreen = NativeWebRoute;
export const ToTrainingReporting = NativeWebRoute;
export const TrainingRegisterScreen = NativeWebRoute;
export const ToTrainingReview = NativeWebRoute;
export const TrainingReviewScreen = NativeWebRoute;
