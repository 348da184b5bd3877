/*
 * Lets the browser change, discard and read the files of a draft that lives on the server. Each
 * route starts with ownDraft, which finds the draft and makes sure that it is the user's. A change
 * names the updated_at that it was based on; if the draft has moved on since, it is refused and
 * the reply says what happened. Otherwise merged combines the new sections with the stored
 * answers, and the draft object in the shared state is updated in place.
 */
import type { Context } from 'hono';
import { anyRecord, type Check, fields, type Json, oneOf, optional, text } from '../checks';
import { atWork, bodyOf, notify, type Practice, projectOf, Refused, type Routes, sha256 } from '../practice';
import type { Draft } from '../state';
import { checkPin, checkRefusal, envelope, formFields, isRefusalOnly, lastChangeOf, sectionsSaved } from './drafts';

// The browser keeps no interview of its own: it saves the sections that changed into the server's draft.

export const DRAFT_PATH = '/api/v1/intake/drafts/:id';

/** The draft of the path, for the user whose it is. */
export function ownDraft(c: Context, practice: Practice) {
  // A missing draft and another user's give the same 404. The death may be undefined, as a draft
  // need not belong to one.
  const who = atWork(c, practice);
  const draft = practice.state.drafts.get(c.req.param('id') ?? '');
  if (draft?.user_id !== who.user.user_id) throw new Refused(404, 'not_found');
  const death = practice.state.deaths.get(draft.death_id ?? '');
  return { who, draft, death, project: projectOf(c, practice, who, draft.project_id) };
}

/**
 * Sends the present updated_at along, which a client must name in its next attempt for the change
 * to be accepted.
 */
export const staleDraft = (practice: Practice, draft: Draft) =>
  new Refused(409, 'draft_stale', {
    error: 'This interview was changed somewhere else.',
    updated_at: draft.updated_at,
    last_change: lastChangeOf(practice, draft),
  });

/**
 * Turns the object into pairs and checks that each section is itself an object. The name in the
 * error includes the section.
 */
const sectionList: Check<[section: string, answers: Json][]> = (value, name) =>
  Object.entries(anyRecord(value, name)).map(([section, answers]) => [
    section,
    anyRecord(answers, `${name}.${section}`),
  ]);

/**
 * The current section arrives beside meta under another name, so it is taken out here and put back
 * when the form is written.
 */
const { currentSection: _, ...metaFields } = formFields;
const change = fields({
  sections: sectionList,
  current_section: optional(text()),
  if_updated_at: text(),
  overwrite: optional(oneOf(true)),
  resume_refused: optional(oneOf(true)),
  meta: optional(fields(metaFields)),
});

/** A section replaces the answers that it wrote before, and null deletes. An overwrite replaces everything. */
function merged(draft: Draft, sent: ReturnType<typeof change>) {
  // An overwrite starts from nothing, so answers from sections that were not sent are lost as
  // well.
  const answers = new Map(sent.overwrite ? [] : Object.entries<unknown>(JSON.parse(draft.answers_json)));
  const owners = new Map(sent.overwrite ? [] : Object.entries(draft.answer_sections ?? {}));
  // First removes what the sent sections wrote earlier. If a section once saved x and y and now
  // sends only x, y disappears, though nobody sent null for it. Answers of other sections stay.
  // Deleting from a Map while looping over it is allowed.
  for (const [name, owner] of owners) {
    if (!sent.sections.some(([section]) => section === owner)) continue;
    answers.delete(name);
    owners.delete(name);
  }
  // Runs after the removal, or it would lose the new values. If two sections name the same answer,
  // the later one wins and owns it.
  for (const [section, given] of sent.sections) {
    for (const [name, value] of Object.entries(given)) {
      if (value === null) answers.delete(name);
      else answers.set(name, value);
      // Resuming writes the consent question from outside its section; a later save must not take it away.
      if (value !== null && !sent.resume_refused) owners.set(name, section);
    }
  }
  return { answers: Object.fromEntries(answers), answer_sections: Object.fromEntries(owners) };
}

export function deleteFiles({ state: { attachments } }: Practice, { draft_id }: Draft): void {
  // Goes by the draft and not by the answers, so files that no answer names are removed too.
  for (const [id, file] of attachments) if (file.draft_id === draft_id) attachments.delete(id);
}

export const addBrowserDrafts: Routes = (app, practice) => {
  app.patch(DRAFT_PATH, async (c) => {
    const { who, draft, project } = ownDraft(c, practice);
    const sent = await bodyOf(c, change);
    if (sent.meta) await checkPin(project, sent.meta);
    // The last await of this route. From here to the writing of the draft nothing else can run, so
    // two requests with the same updated_at cannot both pass the comparison below.
    const { id: _id, data: _data, ...form } = await envelope(practice, draft);

    if (draft.status === 'submitted') throw new Refused(409, 'draft_submitted');
    if (sent.if_updated_at !== draft.updated_at) throw staleDraft(practice, draft);
    const { answers, answer_sections } = merged(draft, sent);
    // Checks the merged answers while the draft is still untouched, so a refusal leaves it as it
    // was.
    checkRefusal(draft, sent, answers);
    // Taken once, so that the draft and the reply carry the same time; the browser names it in its
    // next save.
    const at = practice.stamp();
    const answers_json = JSON.stringify(answers);
    // Through JSON, so that what was left out stays as it is.
    const given: Json = JSON.parse(JSON.stringify({ ...sent.meta, currentSection: sent.current_section }));
    Object.assign(draft, {
      form: { ...form, ...given },
      answers_json,
      answers_sha256: sha256(answers_json),
      answer_sections,
      updated_at: at,
      saved_at: at,
      saved_by: 'browser',
    });
    // Once the answers hold only a refusal, the files collected before it go as well.
    if (isRefusalOnly(answers)) deleteFiles(practice, draft);
    notify(practice, who, 'draft_changed', { project_id: draft.project_id, draft_id: draft.draft_id }, draft.user_id);
    return c.json({
      saved_sections: sent.sections.length,
      draft: { draft_id: draft.draft_id, updated_at: at, sections_saved: sectionsSaved(draft) },
    });
  });

  app.post(`${DRAFT_PATH}/discard`, (c) => {
    const { draft, death } = ownDraft(c, practice);
    if (draft.status === 'submitted') throw new Refused(409, 'draft_submitted');
    const { drafts } = practice.state;
    // The draft must be gone before the search below, or it would find itself and the death would
    // stay in progress.
    drafts.delete(draft.draft_id);
    deleteFiles(practice, draft);
    // Another open draft for the same death keeps it in progress. Only when there is none does the
    // death return to registered.
    const isHeld = [...drafts.values()].some((other) => other.death_id === draft.death_id && other.status === 'draft');
    if (death?.state === 'in_progress' && !isHeld) {
      Object.assign(death, { state: 'registered', updated_at: practice.stamp() });
    }
    return c.json({ discarded: true });
  });

  app.get(`${DRAFT_PATH}/attachments/:attachment`, (c) => {
    const { draft } = ownDraft(c, practice);
    // Uploads are stored under lower-case ids, so the path is converted before the lookup.
    const file = practice.state.attachments.get(c.req.param('attachment').toLowerCase());
    // The file must belong to this very draft; owning another draft with the file is not enough.
    if (file?.draft_id !== draft.draft_id) throw new Refused(404, 'not_found');
    return c.body(Buffer.from(file.base64, 'base64'), 200, { 'Content-Type': file.mime_type });
  });
};
