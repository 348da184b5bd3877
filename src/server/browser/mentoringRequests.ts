/** The browser front end's requests for a local station's configuration and for mentoring. */
import type { CsrfContext } from '../../model/errors';
import { type JsonObject, requestClientJson, requestJson } from '../api';

type Body = Promise<JsonObject | undefined>;

const STATION = '/api/v1/station';
const MENTOR = '/api/v1/mentor';
const segment = encodeURIComponent;
const staffPath = (instituteCode: string) => `/admin/api/mentor-institutes/${segment(instituteCode)}/staff`;

const get = async (path: string, csrf?: CsrfContext, base = '', token?: string) =>
  (await requestJson(base, path, { csrf, token })).body;
const post = async (path: string, csrf?: CsrfContext, json?: unknown, base = '') =>
  (await requestJson(base, path, { method: 'POST', csrf, json })).body;

export const fetchStationEnrolmentFile = (csrf?: CsrfContext): Body =>
  requestClientJson(`${STATION}/enrolment-file`, { csrf });
export const fetchStationFacility = (csrf?: CsrfContext): Body => requestClientJson(`${STATION}/facility`, { csrf });
export const saveStationFacility = (json: object, csrf?: CsrfContext): Body =>
  requestClientJson(`${STATION}/facility`, { method: 'PUT', json, csrf });
export const fetchStationSettings = (csrf?: CsrfContext): Body => requestClientJson(`${STATION}/settings`, { csrf });
export const saveStationSettings = (json: object, csrf?: CsrfContext): Body =>
  requestClientJson(`${STATION}/settings`, { method: 'PUT', json, csrf });

export const getMentoringSummary = (csrf?: CsrfContext, base?: string, token?: string): Body =>
  get('/api/v1/me/mentoring', csrf, base, token);

export const listMentorInstituteStaff = (instituteCode: string, csrf?: CsrfContext, base?: string): Body =>
  get(staffPath(instituteCode), csrf, base);
export const createMentorInstituteStaff = (
  instituteCode: string,
  body: object,
  csrf?: CsrfContext,
  base?: string,
): Body => post(staffPath(instituteCode), csrf, body, base);
export const removeMentorInstituteStaff = (
  instituteCode: string,
  userId: string,
  csrf?: CsrfContext,
  base?: string,
): Body => post(`${staffPath(instituteCode)}/${segment(userId)}/remove`, csrf, undefined, base);

export const getMentorDistricts = (csrf?: CsrfContext): Body => get(`${MENTOR}/districts`, csrf);

/** `period` is one of the mentor view's own keys, such as "30d" or "all". */
export const getMentorCoders = (district: string, period: string, csrf?: CsrfContext): Body =>
  get(`${MENTOR}/coders?district=${segment(district)}&period=${period}`, csrf);

export function getMentorCoderCases(
  district: string,
  coderId: string,
  period: string,
  after?: string | null,
  csrf?: CsrfContext,
): Body {
  const page = after ? `&after=${segment(after)}` : '';
  return get(`${MENTOR}/coders/${segment(coderId)}/cases?district=${segment(district)}&period=${period}${page}`, csrf);
}

export const createMentorNote = (caseId: string, text: string, csrf?: CsrfContext): Body =>
  post(`${MENTOR}/cases/${segment(caseId)}/notes`, csrf, { body: text });
export async function retractMentorNote(noteId: string, csrf?: CsrfContext): Promise<void> {
  await post(`${MENTOR}/notes/${segment(noteId)}/retract`, csrf);
}

export const getMyMentorFeedback = (csrf?: CsrfContext): Body => get(`${MENTOR}/feedback/mine`, csrf);
export async function markMentorFeedbackRead(feedbackId: string, csrf?: CsrfContext): Promise<void> {
  await post(`${MENTOR}/feedback/${segment(feedbackId)}/read`, csrf);
}
