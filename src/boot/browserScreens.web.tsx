// The browser front end's screens, under the names by which the route files ask for them.
import { ComingLater } from './ComingLater';

export const WorkspaceScreen = ComingLater;
export const CollectionScreen = ComingLater;
export const DeathRegistrationScreen = ComingLater;
export const InterviewScreen = ComingLater;
export const SettingsScreen = ComingLater;
export const OrganizationScreen = ComingLater;
export const CaseDetailScreen = ComingLater;
export const DataScreen = ComingLater;
export const MentorViewScreen = ComingLater;
export const MentoringScreen = ComingLater;
export const StatisticsScreen = ComingLater;
export const UsersScreen = ComingLater;
export const WithdrawnCasesScreen = ComingLater;
export const TrainingScreen = ComingLater;
export const TrainingInterviewScreen = ComingLater;
export const TrainingCaseScreen = ComingLater;
export const TrainingFormScreen = ComingLater;
export const TrainingRegisterScreen = ComingLater;
export const TrainingReportingScreen = ComingLater;
export const TrainingReviewScreen = ComingLater;
export const TrainingReviewingScreen = ComingLater;
export const TrainingReviewingCaseScreen = ComingLater;
