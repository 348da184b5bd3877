// What the browser's registration page asks of the server.
import { createChecks } from '../../lib/check';
import { isFilledText, type JsonObject } from '../../lib/guards';
import { type CsrfContext, malformedReply } from '../../model/errors';
import { INTAKE_API, requestClientJson } from '../../server/api';
import {
  type ClientBootstrap,
  getCaseDetail,
  getRegisteredDeaths,
  registerDeath,
} from '../../server/browser/intakeRequests';
import { identifierWarnings } from '../../store/cases/identifiers';
import { type EditedRecord, formOfRecord, type RecordSource, type RegistrationForm } from './registrationForm';

const DEATHS = `${INTAKE_API}/deaths`;
/**
 * Bounds the search through the list. A registration that lies beyond the twentieth page counts as
 * not found.
 */
const MAX_PAGES = 20;

const is = createChecks(malformedReply);
const createdCase = is.shape({
  death_id: is.guard(isFilledText),
  links: is.lenient(is.shape({ start_interview: is.lenient(is.string) })),
});
const savedCase = is.shape({ death_id: is.string, updated_at: is.string });

/** The row, and the cursor of the page that it is on. */
export async function findOwnRegistration(csrf: CsrfContext, mine: boolean, deathId: string, training = false) {
  // Undefined asks for the first page.
  let cursor: string | undefined;
  for (let pages = 0; pages < MAX_PAGES; pages += 1) {
    const page = await getRegisteredDeaths(csrf, mine, cursor, training);
    const row = page.deaths.find(({ death_id }) => death_id === deathId);
    // Returned before `cursor` moves on, so it is the one that fetched this very page, and
    // `refreshEditedRegistration` can ask for the same page again. For a row on the first page it
    // is undefined.
    if (row) return { row, cursor };
    if (!page.next_cursor) break;
    cursor = page.next_cursor;
  }
  return undefined;
}

const readCase = async ({ csrf, links }: ClientBootstrap, deathId: string): Promise<JsonObject> =>
  is.record((await getCaseDetail(links.intakeCases, deathId, csrf))?.case, 'case');

/** Nothing when the user's own registrations don't hold it. */
export async function loadRegistration(
  bootstrap: ClientBootstrap,
  deathId: string,
  kind: RecordSource['kind'],
): Promise<RegistrationForm | undefined> {
  const { csrf, capabilities, scope } = bootstrap;
  if (kind === 'case') return formOfRecord(await readCase(bootstrap, deathId), { kind });
  const found = await findOwnRegistration(csrf, capabilities.intake, deathId, scope === 'training');
  // The cursor goes into the form's source, because a row of the own list is read again through
  // its page and not by its id.
  return found && formOfRecord({ ...found.row }, { kind, cursor: found.cursor });
}

/** The registration again, after somebody else has changed it: open for a correction, whatever its state is now. */
export async function refreshEditedRegistration(bootstrap: ClientBootstrap, { deathId, source }: EditedRecord) {
  const { csrf, capabilities, scope } = bootstrap;
  // Without `state` and `status`, `formOfRecord` has no state to lock the form by. Pending details
  // or another complete interview still lock it.
  const reopened = (record: JsonObject) => formOfRecord({ ...record, state: undefined, status: undefined }, source);
  if (source.kind === 'case') return reopened(await readCase(bootstrap, deathId));
  // Reads one page, not the whole list: the result is undefined when the row is no longer on the
  // page where it was found.
  const page = await getRegisteredDeaths(csrf, capabilities.intake, source.cursor, scope === 'training');
  const row = page.deaths.find(({ death_id }) => death_id === deathId);
  return row && reopened({ ...row });
}

export async function createRegistration(body: object, csrf: CsrfContext) {
  const reply = await registerDeath(DEATHS, body, csrf);
  const { death_id: deathId, links } = createdCase(reply?.case, 'case');
  // Whether an interview can start is told by the presence of its link, so a reply without links
  // still counts as a registration, with `canStart` false.
  return { deathId, canStart: links?.start_interview !== undefined, warnings: identifierWarnings(reply) };
}

export async function saveRegistrationChanges(
  { deathId, updatedAt }: EditedRecord,
  changes: JsonObject,
  csrf: CsrfContext,
) {
  // Names the version that the correction was based on, beside the changed fields.
  const json = { ...changes, if_updated_at: updatedAt };
  const reply = await requestClientJson(`${DEATHS}/${encodeURIComponent(deathId)}`, { method: 'PATCH', json, csrf });
  const saved = savedCase(reply?.case, 'case');
  // The new time stamp is taken over only from a reply about the same death.
  if (saved.death_id !== deathId) is.fail('case.death_id');
  return { updatedAt: saved.updated_at, warnings: identifierWarnings(reply) };
}

export async function postRefusal(json: JsonObject & { client_draft_id: string }, csrf: CsrfContext): Promise<void> {
  const reply = await requestClientJson(`${INTAKE_API}/refusals`, { method: 'POST', json, csrf });
  // The receipt has to repeat the draft id that was sent. An empty reply fails here too, so the
  // caller can't take it for a stored refusal.
  if (reply?.client_draft_id !== json.client_draft_id) throw new Error('invalid_refusal_receipt');
}
