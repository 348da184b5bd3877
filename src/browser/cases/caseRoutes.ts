/*
 * Gives each kind of page about a death its path, from one of two tables with the same keys.
 */
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import {
  TRAINING_CODING_CASE_ROUTE,
  TRAINING_INTERVIEW_FORM_ROUTE,
  TRAINING_INTERVIEW_HOME,
  TRAINING_REPORTING_ROUTE,
  TRAINING_ROUTES,
} from '../../server/training';

/**
 * The type of this table is the result type of `caseRoutes`, so a key added here must be added to
 * `TRAINING` as well.
 */
const NORMAL = {
  registration: '/death-registration',
  interviewHome: '/collection',
  interviewForm: '/interview',
  codingHome: '/workspace',
  codingCase: '/workspace',
  supervision: '/supervision',
};

/**
 * Supervision shares the interview home here.
 */
const TRAINING = {
  registration: TRAINING_REPORTING_ROUTE,
  interviewHome: TRAINING_INTERVIEW_HOME,
  interviewForm: TRAINING_INTERVIEW_FORM_ROUTE,
  codingHome: TRAINING_ROUTES.coding,
  codingCase: TRAINING_CODING_CASE_ROUTE,
  supervision: TRAINING_INTERVIEW_HOME,
};

/** Where the pages about a death lead; a training session stays among the training routes. */
export const caseRoutes = ({ scope }: Pick<ClientBootstrap, 'scope'>): typeof NORMAL =>
  scope === 'training' ? TRAINING : NORMAL;
