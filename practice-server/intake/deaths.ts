/*
 * Takes in registrations, corrections, identifiers, contacts and planned visits for deaths, and
 * lists what a user may see. A request that names a death goes through deathOf or caseOf, its body
 * through a field check, and the result through the rules below; only then is the death in the
 * practice state written, so a refused request leaves it as it was. The replies come from the
 * builders in cases, run after the change. Each write to a death moves updated_at, which a client
 * can send back as if_updated_at to learn that somebody else changed the death in between.
 */
import {
  anyText,
  type Check,
  count,
  fields,
  finite,
  isDay,
  isRecord,
  type Json,
  list,
  nullable,
  oneOf,
  optional,
  text,
  time,
  uuid,
  WrongRequest,
} from '../checks';
import {
  ACTIVE_STATES,
  atWork,
  bodyOf,
  isTraining,
  newId,
  nextUniqueId,
  notify,
  type Practice,
  projectOf,
  queryOf,
  Refused,
  type Routes,
  type Who,
} from '../practice';
import type { Attempt, Death, DeathState, Fix, Project } from '../state';
import { withdrawalOf } from '../supervision/oversight';
import { caseDetail, caseItem, caseOf, deathOf, may, OVERSEES, pageOf, registeredDeath } from './cases';
import { COVERED_FIELDS, checkConsent, consentEnvelope } from './notices';

// Registering deaths, correcting them, and following the families up until the interview.

export const REGISTRATION_FIELDS = [
  'deceased_name',
  'deceased_sex',
  'date_of_death',
  'date_of_birth',
  'date_of_birth_partial',
  'age_years',
  'abha_number',
  'abha_address',
  'place_of_death',
  'address',
  'address_house_street',
  'address_village_ward',
  'address_landmark',
  'informant_name',
  'informant_phone',
  'informant_phone_2',
  'father_name',
  'mother_name',
  'remarks',
] as const;

const deathState = oneOf(...ACTIVE_STATES, 'submitted', 'completed', 'closed', 'duplicate', 'cancelled');
const DEMO_DEATHS = 20;
/**
 * The fixed page size for registered deaths and the default one for cases; CASE_PAGE is the most
 * that a request for cases may ask for.
 */
const PAGE = 50;
const CASE_PAGE = 200;

/**
 * Makes one optional check for each registration field, so registration and correction share the
 * list of names and differ only in the check passed in. The cast restores the names that
 * Object.fromEntries loses from the type.
 */
const each = <T>(check: Check<T>) =>
  Object.fromEntries(REGISTRATION_FIELDS.map((name) => [name, optional(check)])) as Record<
    (typeof REGISTRATION_FIELDS)[number],
    Check<T | undefined>
  >;
/**
 * Null is accepted as a value because it is how a sender takes an identifier away;
 * filledIdentifiers drops it later.
 */
const identifierMap: Check<Record<string, string | null>> = (value, name) => {
  if (!isRecord(value) || !Object.values(value).every((item) => item === null || typeof item === 'string')) {
    throw new WrongRequest(`${name} must map codes to texts`);
  }
  return value as Record<string, string | null>;
};
const position = { accuracy_m: optional(nullable(finite)) };

const registration = fields({
  client_death_id: optional(uuid),
  project_id: text(),
  site_id: text(),
  org_unit_id: optional(text()),
  ...each(text()),
  identifiers: optional(identifierMap),
  latitude: optional(finite),
  longitude: optional(finite),
  ...position,
  consent: optional(consentEnvelope),
});
/**
 * Unlike a registration, a correction may send null coordinates, which remove the stored fix.
 */
const correction = fields({
  ...each(anyText),
  identifiers: optional(identifierMap),
  latitude: optional(nullable(finite)),
  longitude: optional(nullable(finite)),
  ...position,
  consent: optional(consentEnvelope),
  if_updated_at: optional(text()),
});

const invalid = (names: string[], error: string) => new Refused(422, 'invalid_registration', { error, fields: names });

/**
 * Expects the complete set of fields, so a correction merges the kept and the changed ones before
 * calling it. The steps build on each other: the date comparisons at the end rely on the earlier
 * checks for presence and form.
 */
function checkFields(practice: Practice, given: Record<string, string>): void {
  const empty = ['deceased_name', 'deceased_sex', 'date_of_death'].filter((name) => !given[name]);
  if (empty.length > 0) throw invalid(empty, 'The name, sex and date of death are needed.');
  // Any one of the three is enough, and the error points at date_of_birth for them together.
  if (!given.date_of_birth && !given.date_of_birth_partial && !given.age_years) {
    throw invalid(['date_of_birth'], 'The date of birth or the age is needed.');
  }
  // Tested only where a value is given. As age '7' and '104' pass but '7.5' does not; a partial
  // date of birth is a year, or a year and a month from 01 to 12; the ABHA number is 14 digits,
  // plain or grouped 2-4-4-4 with hyphens.
  const formats: Record<string, RegExp> = {
    deceased_sex: /^(male|female|undetermined|unknown)$/,
    date_of_birth_partial: /^\d{4}(-(0[1-9]|1[0-2]))?$/,
    age_years: /^\d{1,3}$/,
    informant_phone: /^\d{10}$/,
    informant_phone_2: /^\d{10}$/,
    abha_number: /^(\d{14}|\d{2}(-\d{4}){3})$/,
  };
  const wrong = [
    ...Object.keys(formats).filter((name) => given[name] && !formats[name]?.test(given[name])),
    ...['date_of_death', 'date_of_birth'].filter((name) => given[name] && !isDay(given[name])),
  ];
  if (wrong.length > 0) throw invalid(wrong, 'These details are not in the right form.');
  // The phone's day may have begun before the server's.
  const tomorrow = new Date(practice.now() + 86_400_000).toISOString().slice(0, 10);
  // Compares texts, which works because year, month and day stand in that order with fixed widths.
  // If the server's UTC day is the 10th, the 11th still passes and the 12th is refused.
  if ((given.date_of_death ?? '') > tomorrow) throw invalid(['date_of_death'], 'The date of death lies in the future.');
  // Birth and death on the same day are accepted, as only a later birth is refused.
  if (given.date_of_birth && given.date_of_birth > (given.date_of_death ?? '')) {
    throw invalid(['date_of_birth'], 'The date of birth lies after the date of death.');
  }
}

/**
 * Keyed by the char_type of an identifier type. Each pattern covers the whole value, and small
 * letters fit none of them.
 */
const CLASSES = {
  digits: /^\d+$/,
  letters: /^[A-Z]+$/,
  letters_digits: /^[A-Z\d]+$/,
  letters_digits_hyphen_slash: /^[A-Z\d/-]+$/,
};

/**
 * A missing identifier is an error only for a new registration of a type that requires it; with
 * isNew false, a correction may leave it empty. A code the project does not have is refused in
 * both cases.
 */
function checkIdentifiers(project: Project, identifiers: Record<string, string>, isNew: boolean): void {
  const unknown = Object.keys(identifiers).filter(
    (code) => !project.identifier_types.some((type) => type.code === code),
  );
  const wrong = project.identifier_types.filter((type) => {
    const value = identifiers[type.code];
    if (!value) return isNew && type.required_at_report;
    // Spreading counts code points, so a character outside the basic plane counts as one and not
    // as two.
    const length = [...value].length;
    const fits = length >= type.min_length && length <= type.max_length && CLASSES[type.char_type].test(value);
    // The group makes the project's pattern match the whole value even when it has alternatives:
    // A|B becomes ^(?:A|B)$, whereas ^A|B$ would also accept 'AX'.
    return !fits || (type.pattern !== null && !new RegExp(`^(?:${type.pattern})$`, 'u').test(value));
  });
  const named = [...unknown, ...wrong.map((type) => type.code)].map((code) => `identifiers.${code}`);
  // Only the first ill-fitting type is explained, though the reply names them all. With nothing
  // but unknown codes there is no example, and the general text is used.
  const example = wrong[0] && `${wrong[0].label} must look like ${wrong[0].example}.`;
  if (named.length > 0)
    throw new Refused(422, 'invalid_identifier', { error: example ?? 'Unknown identifier.', fields: named });
}

/**
 * A shared identifier never blocks the change; it is only reported with the reply. Deaths of the
 * same project are compared whatever their state, and each identifier names at most one other
 * death, the first found.
 */
function warningsFor(practice: Practice, death: Death) {
  const others = [...practice.state.deaths.values()].filter(
    (other) => other.project_id === death.project_id && other.death_id !== death.death_id,
  );
  return Object.entries(death.identifiers).flatMap(([code, value]) => {
    const other = others.find((candidate) => candidate.identifiers[code] === value);
    const message = `${value} also belongs to ${other?.unique_id}.`;
    return other ? [{ code: 'identifier_in_use', field: `identifiers.${code}`, message }] : [];
  });
}

/** Nothing about the informant is kept unless the informant agreed. */
function checkInformant(who: Who, project: Project, given: Record<string, string>, consent: Death['consent']): void {
  // A consent that was sent is checked even where the project does not require one or no covered
  // field is filled.
  if (consent) checkConsent(project, consent);
  if (!project.consent_required || !COVERED_FIELDS.some((name) => given[name])) return;
  // The phone and the browser get different codes for the same gap.
  if (!consent) throw new Refused(422, who.via === 'browser' ? 'consent_required_for_informant' : 'consent_required');
  if (consent.decision === 'refused') throw new Refused(422, 'consent_conflict');
}

/**
 * Leaves out empty values and turns the rest into text, so a stored field is never an empty
 * string.
 */
const fieldsIn = (sent: Json) =>
  Object.fromEntries(REGISTRATION_FIELDS.flatMap((name) => (sent[name] ? [[name, String(sent[name])]] : [])));
/**
 * Drops null and empty values; the type predicate tells the compiler that only texts remain.
 */
const filledIdentifiers = (map: Record<string, string | null> = {}) =>
  Object.fromEntries(Object.entries(map).filter((entry): entry is [string, string] => !!entry[1]));
/**
 * Needs both coordinates, and tests their type instead of their truth so that a latitude or
 * longitude of 0 still counts. A lone coordinate gives no fix.
 */
const fixIn = (sent: {
  latitude?: number | null | undefined;
  longitude?: number | null | undefined;
  accuracy_m?: number | null | undefined;
}): Fix | null =>
  typeof sent.latitude === 'number' && typeof sent.longitude === 'number'
    ? { latitude: sent.latitude, longitude: sent.longitude, accuracy_m: sent.accuracy_m ?? null }
    : null;

/** The site must be the project's, and a project with units needs the unit too. */
export function checkPlace(project: Project, siteId: string, orgUnitId: string | null): void {
  // In a project with units the unit must exist and be selectable; in one without units it must be
  // null, so a stray unit id is refused as well.
  const unit = project.units.find((candidate) => candidate.org_unit_id === orgUnitId);
  const hasUnit = project.units.length > 0 ? !!unit?.selectable : orgUnitId === null;
  if (!hasUnit || !project.sites.some((site) => site.site_id === siteId)) {
    throw new WrongRequest(`${project.project_id} has no place ${siteId} with the unit ${orgUnitId}`);
  }
}

/** A contact says where the case stands, unless an interview or a refusal already says more. */
function stateAfter(death: Death, attempt: Pick<Attempt, 'outcome' | 'next_visit_at'>): DeathState {
  // The first rule that fits wins. A refusal overrides everything, and an interview in progress
  // stays so after a 'no_answer'. For a registered death, 'no_answer' with a next visit gives
  // 'scheduled', and without one 'not_reachable'.
  if (attempt.outcome === 'refused') return 'refused';
  if (['in_progress', 'refused'].includes(death.state)) return death.state;
  if (attempt.next_visit_at) return 'scheduled';
  return attempt.outcome === 'reached' ? 'registered' : 'not_reachable';
}

function noteEdit(practice: Practice, who: Who, death: Death): void {
  // One stamp serves both the death and the note of its edit, so the two times agree. The older
  // oversight entries are carried over by the spread.
  death.updated_at = practice.stamp();
  death.oversight = { ...death.oversight, edited: { user_id: who.user.user_id, at: death.updated_at } };
  notify(practice, who, 'case_changed', death);
}

export const addDeaths: Routes = (app, practice) => {
  const intake = '/api/v1/intake';

  app.post(`${intake}/deaths`, async (c) => {
    const who = atWork(c, practice);
    const sent = await bodyOf(c, registration);
    // The phone must name its registration itself, so that sending it again finds the same death
    // instead of making another.
    if (who.via === 'phone' && !sent.client_death_id) throw new WrongRequest('client_death_id is needed');
    const project = projectOf(c, practice, who, sent.project_id);
    const place = { project_id: sent.project_id, site_id: sent.site_id, org_unit_id: sent.org_unit_id ?? null };
    checkPlace(project, place.site_id, place.org_unit_id);
    if (!['death_register', 'both'].includes(project.web_intake_mode)) throw new Refused(403, 'project_intake_off');
    if (!may(who.user, project, place, 'interviewer', 'death_reporter')) throw new Refused(403, 'project_forbidden');

    const { deaths } = practice.state;
    const known = [...deaths.values()].find(
      (death) => !!sent.client_death_id && death.client_death_id === sent.client_death_id,
    );
    // The same client id from a different user is a conflict, checked before anything about the
    // known death is returned.
    if (known && known.registered_by !== who.user.user_id) throw new Refused(409, 'conflict');
    const received = JSON.stringify(sent);
    let death = known;
    // An identical repeat skips the checks and the writing, and so leaves corrections made in the
    // meantime untouched. The same client id with different content goes through the full checks
    // and rewrites the known death.
    if (known?.received !== received) {
      const given = fieldsIn(sent);
      const identifiers = filledIdentifiers(sent.identifiers);
      checkFields(practice, given);
      checkIdentifiers(project, identifiers, true);
      checkInformant(who, project, given, sent.consent ?? null);
      // Only a rewrite is stopped by a case that has moved on; the identical repeat above never
      // gets here.
      if (known && !ACTIVE_STATES.includes(known.state)) throw new Refused(409, 'case_completed');
      const mine = [...deaths.values()].filter((other) => other.registered_by === who.user.user_id);
      // A demo user may register 20 deaths and is refused the 21st; rewriting a known one stays
      // possible at the limit.
      if (!known && who.user.host === 'demo' && mine.length >= DEMO_DEATHS) throw new Refused(429, 'demo_limit');
      const at = practice.stamp();
      // The order of the spreads decides what survives a rewrite. Members above known are defaults
      // for a new death and give way to the known id, state and registration time; those below
      // replace what was stored. The unique id is drawn only when there is no known death, so a
      // rewrite does not ask for another.
      death = {
        death_id: newId(),
        client_death_id: sent.client_death_id ?? null,
        unique_id: known?.unique_id ?? nextUniqueId(practice, project.project_id),
        state: 'registered',
        registered_by: who.user.user_id,
        registered_at: at,
        last_contact_at: null,
        next_visit_at: null,
        ...known,
        ...place,
        updated_at: at,
        fields: given,
        identifiers,
        fix: fixIn(sent),
        consent: sent.consent ?? null,
        received,
      };
      deaths.set(death.death_id, death);
      notify(practice, who, 'case_changed', { project_id: project.project_id, death_id: death.death_id });
    }
    if (!death) throw new Error('a registration is either known or made');
    const full = caseDetail(practice, who, project, death);
    const { death_id, unique_id } = death;
    // A user without the interviewer role at this place gets only the ids and the links. The
    // prefill member is what tells the two kinds of reply apart.
    const reply = 'prefill' in full ? full : { death_id, unique_id, links: full.links };
    return c.json({ case: reply, warnings: warningsFor(practice, death) }, known ? 200 : 201);
  });

  app.get(`${intake}/deaths`, (c) => {
    const who = atWork(c, practice);
    const { deaths, projects } = practice.state;
    const { registered, cursor } = queryOf(c, {
      limit: optional(oneOf(String(PAGE))),
      registered: optional(oneOf('mine')),
      cursor: optional(text()),
    });
    // A grant in the project is needed even for one's own registrations, but beyond that one's own
    // need no particular role. With registered=mine the list stops there and leaves out other
    // people's deaths.
    const isWanted = (death: Death) => {
      const project = projects.get(death.project_id);
      const isMember = who.user.grants.some((grant) => grant.project_id === death.project_id);
      if (!project || project.training !== isTraining(c) || !isMember || withdrawalOf(death)) return false;
      if (death.registered_by === who.user.user_id) return true;
      return !registered && may(who.user, project, death, 'interviewer', 'death_reporter', ...OVERSEES);
    };
    const { page, next_cursor } = pageOf([...deaths.values()], cursor, PAGE, isWanted);
    const rows = page.flatMap((death) => {
      const project = projects.get(death.project_id);
      return project ? registeredDeath(practice, who, project, death, REGISTRATION_FIELDS) : [];
    });
    return c.json({ deaths: rows, next_cursor });
  });

  app.patch(`${intake}/deaths/:id`, async (c) => {
    const { who, death, project } = deathOf(c, practice, c.req.param('id'));
    const { if_updated_at, consent, ...changes } = await bodyOf(c, correction);
    // Two codes keep apart a case whose interview has come in and one that ended in another way.
    if (['submitted', 'completed'].includes(death.state)) throw new Refused(409, 'case_completed');
    if (!ACTIVE_STATES.includes(death.state)) throw new Refused(409, 'case_closed');
    if (if_updated_at && if_updated_at !== death.updated_at) throw new Refused(409, 'death_stale');
    // A field counts as changed when it was sent at all, even if its new value is empty.
    const changed = REGISTRATION_FIELDS.filter((name) => changes[name] !== undefined);
    const kept = Object.entries(death.fields).filter(([name]) => !changed.some((other) => other === name));
    // A changed field is taken out of the kept ones and comes back only if its new value is not
    // empty. So an emptied remark disappears, while a remark that was not sent stays.
    const given = { ...Object.fromEntries(kept), ...fieldsIn(changes) };
    // Codes that were not sent keep their value; a code sent as null overrides the old value and
    // is then dropped.
    const identifiers = filledIdentifiers({ ...death.identifiers, ...changes.identifiers });
    checkFields(practice, given);
    checkIdentifiers(project, identifiers, false);
    // Consent is looked at again only when a covered field receives a value, and the stored
    // consent serves if none is sent. Clearing such a field needs none.
    if (changed.some((name) => COVERED_FIELDS.includes(name) && changes[name])) {
      checkInformant(who, project, given, consent ?? death.consent);
    }
    // A latitude that was not sent keeps the old fix; null clears it, and so does a latitude sent
    // without a longitude.
    Object.assign(death, {
      fields: given,
      identifiers,
      fix: changes.latitude === undefined ? death.fix : fixIn(changes),
      consent: consent ?? death.consent,
    });
    noteEdit(practice, who, death);
    return c.json({ case: caseDetail(practice, who, project, death), warnings: warningsFor(practice, death) });
  });

  app.put(`${intake}/cases/:id/identifiers`, async (c) => {
    const { who, death, project } = deathOf(c, practice, c.req.param('id'));
    const sent = await bodyOf(c, fields({ identifiers: identifierMap, if_updated_at: optional(text()) }));
    if (!ACTIVE_STATES.includes(death.state)) throw new Refused(409, 'case_closed');
    if (sent.if_updated_at && sent.if_updated_at !== death.updated_at) throw new Refused(409, 'death_stale');
    // Merged over the stored identifiers, so this route too changes only the codes it is sent, and
    // null removes one.
    const identifiers = filledIdentifiers({ ...death.identifiers, ...sent.identifiers });
    checkIdentifiers(project, identifiers, false);
    death.identifiers = identifiers;
    noteEdit(practice, who, death);
    return c.json({ case: caseDetail(practice, who, project, death), warnings: warningsFor(practice, death) });
  });

  app.get(`${intake}/cases`, (c) => {
    const who = atWork(c, practice);
    const { deaths, projects } = practice.state;
    const asked = queryOf(c, {
      project_id: optional(text()),
      limit: optional(text()),
      state: optional(text()),
      mine: optional(oneOf('true', 'false')),
      cursor: optional(text()),
    });
    const projectId = asked.project_id;
    if (projectId) projectOf(c, practice, who, projectId);
    const limit = count(Number(asked.limit ?? PAGE), 'limit');
    if (limit < 1 || limit > CASE_PAGE) throw new WrongRequest(`limit must be from 1 to ${CASE_PAGE}`);
    const states = asked.state?.split(',').map((state) => deathState(state, 'state'));
    // A death is also the user's own through a draft for it, whatever that draft's status.
    const isMine = (death: Death) =>
      death.registered_by === who.user.user_id ||
      [...practice.state.drafts.values()].some(
        (draft) => draft.death_id === death.death_id && draft.user_id === who.user.user_id,
      );
    // Without a project_id, the list holds only projects that match the request's training mode;
    // with one, that project alone decides.
    const isVisible = (death: Death) => {
      const project = projects.get(death.project_id);
      return (
        !!project &&
        !withdrawalOf(death) &&
        (projectId ? death.project_id === projectId : project.training === isTraining(c)) &&
        may(who.user, project, death, 'interviewer', 'death_reporter', ...OVERSEES)
      );
    };
    const visible = [...deaths.values()].filter(isVisible);
    // Counted before the filters for state and mine, so the totals stay put while the user
    // filters. With 3 registered and 1 scheduled, asking for scheduled returns one case but still
    // both counts.
    const counts = Object.fromEntries(
      [...Map.groupBy(visible, (death) => death.state)].map(([state, group]) => [state, group.length]),
    );
    const isWanted = (death: Death) =>
      (!states || states.includes(death.state)) && (asked.mine !== 'true' || isMine(death));
    // The cursor is searched among the visible deaths, so it stays usable when its case has left
    // the chosen state but not when it is no longer visible.
    const { page, next_cursor } = pageOf(visible, asked.cursor, limit, isWanted);
    const cases = page.flatMap((death) => {
      const project = projects.get(death.project_id);
      return project ? caseItem(practice, who, project, death) : [];
    });
    return c.json({ cases, counts, next_cursor });
  });

  app.get(`${intake}/cases/:id`, (c) => {
    const { who, death, project } = deathOf(c, practice, c.req.param('id'));
    return c.json({ case: caseDetail(practice, who, project, death) });
  });

  app.post(`${intake}/cases/:id/attempts`, async (c) => {
    const { who, death, project } = caseOf(c, practice, c.req.param('id'));
    const sent = await bodyOf(
      c,
      fields({
        client_attempt_id: optional(uuid),
        outcome: oneOf('reached', 'no_answer', 'wrong_number', 'moved', 'refused'),
        next_visit_at: optional(time),
      }),
    );
    if (who.via === 'phone' && !sent.client_attempt_id) throw new WrongRequest('client_attempt_id is needed');
    if (sent.outcome === 'refused' && sent.next_visit_at) throw new WrongRequest('A refusal has no next visit');
    // The client's id becomes the key of the attempt, so a repeat meets its earlier self. The
    // check below refuses an id that already belongs to another death.
    const attempt_id = sent.client_attempt_id ?? newId();
    const known = practice.state.attempts.get(attempt_id);
    if (known && known.death_id !== death.death_id) throw new Refused(409, 'conflict');
    const next_visit_at = sent.next_visit_at ?? null;
    // An unchanged repeat is answered without any write, even after the case has closed. A
    // different outcome or next visit under the same id replaces the attempt and is applied to the
    // death again.
    if (!known || known.outcome !== sent.outcome || known.next_visit_at !== next_visit_at) {
      if (!ACTIVE_STATES.includes(death.state)) throw new Refused(409, 'case_closed');
      const at = practice.stamp();
      const attempt = {
        attempt_id,
        death_id: death.death_id,
        user_id: who.user.user_id,
        outcome: sent.outcome,
        next_visit_at,
        at,
      };
      practice.state.attempts.set(attempt_id, attempt);
      // The next visit is overwritten even with null, so a contact without a new appointment
      // cancels the planned one.
      Object.assign(death, { state: stateAfter(death, attempt), last_contact_at: at, next_visit_at, updated_at: at });
      notify(practice, who, 'case_changed', death);
    }
    return c.json({ case: caseDetail(practice, who, project, death) });
  });

  app.post(`${intake}/cases/:id/visit`, async (c) => {
    const { who, death, project } = caseOf(c, practice, c.req.param('id'));
    const { next_visit_at } = await bodyOf(c, fields({ next_visit_at: nullable(time) }));
    if (!ACTIVE_STATES.includes(death.state)) throw new Refused(409, 'case_closed');
    // Sending the date that is already stored changes nothing and leaves updated_at alone, so
    // other clients' copies do not become stale.
    if (death.next_visit_at !== next_visit_at) {
      const planned = next_visit_at && !['in_progress', 'refused'].includes(death.state);
      // A date turns a registered or unreachable case into 'scheduled', and removing it takes
      // 'scheduled' back to 'registered'. Cases in progress or refused keep their state and only
      // the date moves.
      const state = planned ? 'scheduled' : death.state === 'scheduled' ? 'registered' : death.state;
      Object.assign(death, { state, next_visit_at, updated_at: practice.stamp() });
    }
    return c.json({ case: caseDetail(practice, who, project, death) });
  });

  app.post(`${intake}/outstanding`, async (c) => {
    const { session } = atWork(c, practice);
    const ids = list(uuid, 100_000);
    const sent = await bodyOf(
      c,
      fields({ count, unique_ids: list(text(), 100_000), client_draft_ids: ids, client_death_ids: ids }),
    );
    // A session without a known device has nowhere to keep the count, yet gets the same reply.
    const device = practice.state.devices.get(session.device_id ?? '');
    if (device) device.unsent_count = sent.count;
    return c.json({ received: true });
  });
};
