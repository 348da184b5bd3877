/*
 * Loads the identifier types of a project and saves the identifiers of a case.
 * `loadIdentifierTypes` keeps one promise per project in a module-wide map, so its callers share a
 * request and its result until the cache is cleared.
 */
import type { CsrfContext } from '../../model/errors';
import type { IdentifierType } from '../../model/identifiers';
import { INTAKE_API, type JsonObject, requestClientJson } from '../api';

export async function getIdentifierTypes(projectId: string, csrf?: CsrfContext): Promise<IdentifierType[]> {
  const path = `${INTAKE_API}/identifier-types?project_id=${encodeURIComponent(projectId)}`;
  const types = (await requestClientJson(path, { csrf }))?.identifier_types;
  // A reply without a list counts as an empty one and is cached like any other; the entries
  // themselves are not checked.
  return Array.isArray(types) ? (types as IdentifierType[]) : [];
}

const typesByProject = new Map<string, Promise<IdentifierType[]>>();

/** The project's identifiers, asked for once and shared by everybody who needs them. */
export function loadIdentifierTypes(projectId: string, csrf?: CsrfContext): Promise<IdentifierType[]> {
  if (!projectId) return Promise.resolve([]);
  const known = typesByProject.get(projectId);
  if (known !== undefined) return known;
  const request = getIdentifierTypes(projectId, csrf).catch((error: unknown) => {
    // A failed request is forgotten so that the next call asks again. The comparison spares a
    // newer request, stored after the cache was cleared while this one was still running.
    if (typesByProject.get(projectId) === request) typesByProject.delete(projectId);
    throw error;
  });
  // Stored before it settles, so that calls made meanwhile find it.
  typesByProject.set(projectId, request);
  return request;
}

export function clearIdentifierTypeCache(): void {
  typesByProject.clear();
}

/** Saves changes as `identifierChanges` gives them; `ifUpdatedAt` refuses them when the case changed meanwhile. */
export function putCaseIdentifiers(
  casesUrl: string,
  caseId: string,
  identifiers: Record<string, string | null>,
  ifUpdatedAt?: string | null,
  csrf?: CsrfContext,
): Promise<JsonObject | undefined> {
  return requestClientJson(`${casesUrl.replace(/\/+$/, '')}/${encodeURIComponent(caseId)}/identifiers`, {
    method: 'PUT',
    json: { identifiers, ...(ifUpdatedAt && { if_updated_at: ifUpdatedAt }) },
    csrf,
  });
}
