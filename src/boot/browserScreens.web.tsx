// The browser front end's screens, under the names by which the route files ask for them.
import { deferred } from '../browser/shell/DeferredScreen';
import { inTraining } from '../browser/training/inTraining';
import { TRAINING_REPORTING_ROUTE, TRAINING_ROUTES } from '../server/training';
import { RedirectWithParams } from './routeViews';

const loadInterview = async () => (await import('../browser/interview/InterviewScreen')).InterviewScreen;
const loadRegistration = async () => (await import('../browser/cases/DeathRegistrationScreen')).DeathRegistrationScreen;
const loadCaseDetail = async () => (await import('../browser/cases/CaseDetailScreen')).NewCaseDetailScreen;

export const WorkspaceScreen = deferred(async () => (await import('../browser/home/WorkspaceScreen')).WorkspaceScreen);
export const CollectionScreen = deferred(
  async () => (await import('../browser/collection/CollectionScreen')).CollectionScreen,
);
export const DeathRegistrationScreen = deferred(loadRegistration);
export const InterviewScreen = deferred(loadInterview);
export const OrganizationScreen = deferred(
  async () => (await import('../admin/organization/OrganizationScreen')).OrganizationScreen,
);
export const CaseDetailScreen = deferred(loadCaseDetail);
export const DataScreen = deferred(async () => (await import('../reports/data/DataScreen')).DataScreen);
export const MentorViewScreen = deferred(
  async () => (await import('../admin/mentoring/MentorViewScreen')).MentorViewScreen,
);
export const MentoringScreen = deferred(
  async () => (await import('../admin/mentoring/MentoringScreen')).MentoringScreen,
);
export const StatisticsScreen = deferred(
  async () => (await import('../reports/statistics/StatisticsScreen')).StatisticsScreen,
);
export const UsersScreen = deferred(async () => (await import('../admin/users/UsersScreen')).UsersScreen);
export const WithdrawnCasesScreen = deferred(
  async () => (await import('../browser/supervision/WithdrawnCasesScreen')).WithdrawnCasesScreen,
);
export const TrainingScreen = deferred(
  async () => (await import('../browser/training/TrainingOverviewScreen')).TrainingOverviewScreen,
);
export const TrainingInterviewScreen = inTraining(
  deferred(async () => (await import('../browser/training/TrainingInterview')).TrainingInterview),
);
export const TrainingInterviewCaseScreen = inTraining(CaseDetailScreen);
export const TrainingInterviewFormScreen = inTraining(InterviewScreen);
export const ToTrainingReporting = () => <RedirectWithParams pathname={TRAINING_REPORTING_ROUTE} />;
export const TrainingRegisterScreen = inTraining(DeathRegistrationScreen);
export const ToTrainingReview = () => <RedirectWithParams pathname={TRAINING_ROUTES.review} />;
export const TrainingReviewScreen = deferred(
  async () => (await import('../browser/home/WorkspaceScreen')).TrainingReviewScreen,
);
