import { officeDataTexts } from './officeData';
import { officeHomeTexts } from './officeHome';
import { officeInterviewTexts } from './officeInterviews';
import { officeOrganisationTexts } from './officeOrganisation';
import { officeStatisticsTexts } from './officeStatistics';
import { officeTrainingTexts } from './officeTraining';
import { officeUserTexts } from './officeUsers';

export const officeTexts = {
  ...officeDataTexts,
  ...officeHomeTexts,
  ...officeInterviewTexts,
  ...officeOrganisationTexts,
  ...officeStatisticsTexts,
  ...officeTrainingTexts,
  ...officeUserTexts,
};
