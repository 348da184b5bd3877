import { officeDataTexts } from './officeData';
import { officeHomeTexts } from './officeHome';
import { officeInterviewTexts } from './officeInterviews';
import { officeOrganisationTexts } from './officeOrganisation';
import { officeStatisticsTexts } from './officeStatistics';
import { officeTrainingTexts } from './officeTraining';
import { officeUserTexts } from './officeUsers';
import type { Texts } from './types';

/** The browser's screens: home, interviews, statistics, data management, organisation, users, training. */
export const officeTexts = {
  ...officeDataTexts,
  ...officeHomeTexts,
  ...officeInterviewTexts,
  ...officeOrganisationTexts,
  ...officeStatisticsTexts,
  ...officeTrainingTexts,
  ...officeUserTexts,
} as const satisfies Texts;
