import type { Href } from 'expo-router';
import {
  TRAINING_CODING_CASE_ROUTE,
  TRAINING_INTERVIEW_CASE_ROUTE,
  TRAINING_INTERVIEW_FORM_ROUTE,
  TRAINING_REPORTING_ROUTE,
} from '../../server/training';

const REAL = { interview: '/interview', registration: '/death-registration', case: '/case', coding: '/workspace' };
const TRAINING: typeof REAL = {
  interview: TRAINING_INTERVIEW_FORM_ROUTE,
  registration: TRAINING_REPORTING_ROUTE,
  case: TRAINING_INTERVIEW_CASE_ROUTE,
  coding: TRAINING_CODING_CASE_ROUTE,
};

/** The address of a page that the case lists lead to; parameters without a value are left out. */
export const intakeHref = (
  page: keyof typeof REAL,
  training: boolean,
  params: Record<string, string | false | null | undefined> = {},
) =>
  ({
    pathname: (training ? TRAINING : REAL)[page],
    params: Object.fromEntries(Object.entries(params).filter(([, value]) => value)),
  }) as Href;
