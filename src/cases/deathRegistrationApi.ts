// What the phone asks the server about registered deaths right away, as opposed to what it queues.
import { refreshAccessSummaryForAction } from '../accounts/accessRefresh';
import { type AuthedRequestOptions, authedRequest } from '../accounts/authedRequest';
import { isRecord, isText } from '../lib/guards';
import type { AccessSummary, RegisteredDeathPage } from '../model/access';
import { malformedReply } from '../model/errors';
import { parseRegisteredDeathPage } from '../server/accessSummary';
import { INTAKE_API } from '../server/api';
import { registeredWithoutCase } from '../store/cases/cases';

/** A registered death as its correction reads it. Members that are not named here pass unchecked. */
export interface RegistrationCase extends Record<string, unknown> {
  death_id: string;
  project_id: string;
  site_id: string;
  state: string;
  updated_at: string;
  org_unit_id?: string | null | undefined;
}

interface RegisteredDeathIds {
  death_id: string;
  unique_id: string;
}

const DEATHS = `${INTAKE_API}/deaths`;
const PAGE_SIZE = '50';

const isOptionalText = (value: unknown) => value === undefined || value === null || isText(value);
const hasTexts = (record: unknown, names: readonly string[]): boolean =>
  isRecord(record) && names.every((name) => isOptionalText(record[name]));

function isRegistrationCase(value: unknown): value is RegistrationCase {
  if (!isRecord(value)) return false;
  const { deceased, household_address, informant, links } = value;
  if (!isRecord(deceased) || !isRecord(links)) return false;
  const age = deceased.age_years ?? 0;
  const isReduced = isText(links.update) && Object.keys(links).length === 1;
  return (
    ['death_id', 'project_id', 'site_id', 'state', 'updated_at'].every((name) => isText(value[name]) && value[name]) &&
    isOptionalText(value.org_unit_id) &&
    hasTexts(deceased, ['name', 'sex', 'date_of_death', 'date_of_birth', 'date_of_birth_partial', 'place_of_death']) &&
    Number.isFinite(age) &&
    hasTexts(household_address, ['address', 'house_street', 'village_ward', 'landmark']) &&
    hasTexts(informant, ['name', 'phone', 'phone_2']) &&
    hasTexts(value, ['remarks', 'abha_number', 'abha_address', 'father_name', 'mother_name']) &&
    (isReduced || ['self', 'attempts', 'visit'].every((name) => isText(links[name])))
  );
}

function caseIn(body: unknown, deathId: string): RegistrationCase {
  const found = isRecord(body) ? body.case : undefined;
  if (!isRegistrationCase(found) || found.death_id !== deathId) throw malformedReply();
  return found;
}

/** What the account may do now; undefined when the network does not let the phone ask. */
export async function getDeathRegistrationAccess(userId: string): Promise<AccessSummary | undefined> {
  try {
    return await refreshAccessSummaryForAction(userId);
  } catch (error) {
    if (error instanceof TypeError) return undefined;
    throw error;
  }
}

/** One page of the registered deaths; with `mine`, only of those that this user registered. */
export async function getNativeRegisteredDeaths(
  userId: string,
  mine: boolean,
  cursor?: string | null,
  projectId?: string,
): Promise<RegisteredDeathPage> {
  const query = new URLSearchParams({ limit: PAGE_SIZE });
  if (mine) query.append('registered', 'mine');
  if (cursor) query.append('cursor', cursor);
  return parseRegisteredDeathPage((await authedRequest(userId, `${DEATHS}?${query}`, { projectId })).body);
}

/** Registers a death where the account does not interview. The server knows a repeated one by its `client_death_id`. */
export async function postNativeDeathRegistration(
  userId: string,
  registration: { project_id: string } & Record<string, unknown>,
): Promise<RegisteredDeathIds> {
  const options: AuthedRequestOptions = {
    method: 'POST',
    projectId: registration.project_id,
    body: registration,
  };
  const { body } = await authedRequest(userId, DEATHS, options);
  const registered = registeredWithoutCase(body?.case);
  if (!registered) throw malformedReply();
  return registered;
}

export async function getNativeRegistrationCase(
  userId: string,
  deathId: string,
  projectId?: string,
): Promise<RegistrationCase> {
  const { body } = await authedRequest(userId, `${INTAKE_API}/cases/${encodeURIComponent(deathId)}`, { projectId });
  return caseIn(body, deathId);
}

const patch = (
  userId: string,
  deathId: string,
  changes: object,
  updatedAt: string | null | undefined,
  projectId?: string,
) =>
  authedRequest(userId, `${DEATHS}/${encodeURIComponent(deathId)}`, {
    method: 'PATCH',
    projectId,
    body: { ...changes, ...(updatedAt && { if_updated_at: updatedAt }) },
  });

/** Corrects a registered death, unless it was changed since `updatedAt`. */
export async function patchNativeDeathRegistration(
  userId: string,
  deathId: string,
  changes: object,
  updatedAt?: string | null,
  projectId?: string,
): Promise<RegistrationCase> {
  return caseIn((await patch(userId, deathId, changes, updatedAt, projectId)).body, deathId);
}

/** A supervisor's correction. The server may warn of identifiers that other cases have too. */
export async function patchSupervisedDeath(
  userId: string,
  deathId: string,
  changes: object,
  updatedAt?: string | null,
): Promise<{ warnings?: unknown }> {
  const { body } = await patch(userId, deathId, changes, updatedAt);
  const corrected = isRecord(body) ? body.case : undefined;
  if (!isRecord(corrected) || corrected.death_id !== deathId) throw malformedReply();
  return body?.warnings ? { warnings: body.warnings } : {};
}
