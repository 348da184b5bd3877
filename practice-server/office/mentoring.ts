/*
 * Serves the pages on which an institution manages its staff and follows the coders of one fixed
 * district. Units of that district decide who counts as a coder and which cases belong here, and
 * nearly every request goes through the mentor check first. Figures are computed from the practice
 * state on each request; the only things stored are users and notes. A mentor writes a note on a
 * case, and the feedback paths at the end hand it to whoever signed the case's final coding.
 */
import type { Context } from 'hono';
import { PRACTICE } from '../accounts';
import { anyText, count, fields, list, oneOf, optional, text, WrongRequest } from '../checks';
import type { Signed } from '../coding/caseWork';
import { mayTake, placeOf, projectOfCase } from '../coding/rights';
import { withTitle } from '../coding/terms';
import { countingCases, finalCause, queueOf, reviewOutcome } from '../coding/workflow';
import { atWork, bodyOf, covers, mayAct, newId, Refused, type Routes, type Who } from '../practice';
import { newUser } from '../seed';
import type { Interview, MentorNote, Project, Role, User } from '../state';
import { emailOf, latest, ownerOf, readPhone, sessionsOf } from './accountRecords';

// A mentoring institution looks after the coders of a district: its staff, its coders' work, and notes on their cases.

const LANGUAGES = [
  { language_code: 'english', language_name: 'English' },
  { language_code: 'hindi', language_name: 'Hindi' },
];
/**
 * 'all' makes the start of the period minus infinity, so every valid date lies after it.
 */
const DAYS = { '30d': 30, '90d': 90, '12m': 365, all: Number.POSITIVE_INFINITY };
/**
 * The number of cases in one reply.
 */
const PAGE = 20;
/** The district that the practice institute looks after. */
const DISTRICT = {
  district_id: 'H-NORTH',
  name: 'North district',
  path: 'h.north',
  project_id: PRACTICE.projects.tree.projectId,
  project_name: PRACTICE.projects.tree.name,
};

/**
 * The empty string stands for a case without a final coding. The stamps are compared as text when
 * cases are sorted.
 */
const codedAt = ({ work }: Interview) => work.coder.final?.created_at ?? '';

export const addMentoring: Routes = (app, practice) => {
  const { project_id, project_name, district_id, name } = DISTRICT;
  // A function and not a value, as are units and coders, so that each request sees the current
  // state and not that of the start.
  const project = () => practice.state.projects.get(project_id) as Project;
  const units = () => project().units.filter((unit) => covers(DISTRICT, unit));
  // The right to act in a single unit of the district is enough.
  const worksHere = (user: User, role: Role) =>
    units().some(({ org_unit_id }) => mayAct(user, project(), [role], PRACTICE.projects.tree.siteId, org_unit_id));
  // The project is compared first, so that the place of a case in another project need not be
  // looked up.
  const isHere = (interview: Interview) =>
    interview.project_id === project_id &&
    units().some(({ org_unit_id }) => org_unit_id === placeOf(practice.state, interview).org_unit_id);
  // Lets in staff of an institute, administrators and data managers of the district; anybody else
  // gets 403. It returns the signed-in user, so handlers that need to know who is asking call it
  // once.
  const mentor = (c: Context): Who => {
    const who = atWork(c, practice);
    const { user } = who;
    if (!user.mentor_institute && !user.is_admin && !worksHere(user, 'data_manager'))
      throw new Refused(403, 'forbidden');
    return who;
  };

  // Needs no mentor right: a person without an institute gets an empty list and not a refusal.
  app.get('/api/v1/me/mentoring', (c) => {
    const { user } = atWork(c, practice);
    const district = { org_unit_id: district_id, unit_name: name, unit_code: DISTRICT.path, project_id, project_name };
    const institute = {
      institute_code: user.mentor_institute,
      institute_name: PRACTICE.mentorInstitute.name,
      is_admin: !!user.mentor_admin,
      districts: [district],
    };
    return c.json({ institutes: user.mentor_institute ? [institute] : [], languages: LANGUAGES });
  });

  // Somebody counts as invited until the account has a password.
  const staffOf = (code: string) =>
    [...practice.state.users.values()]
      .filter((user) => user.mentor_institute === code)
      .map((user) => ({
        user_id: user.user_id,
        name: user.name,
        email: emailOf(user),
        job_title: user.job_title ?? null,
        is_admin: !!user.mentor_admin,
        account_status: user.password ? 'active' : 'invited',
      }));
  const staffPath = '/admin/api/mentor-institutes/:code/staff';
  // Stricter than mentor alone: staff lists are open to administrators for any code, and to an
  // institute's own administrator for that institute only. It returns the code so that a handler
  // cannot use it unchecked.
  const ofInstitute = (c: Context): string => {
    const { user } = mentor(c);
    const code = c.req.param('code') ?? '';
    if (!user.is_admin && !(user.mentor_admin && user.mentor_institute === code)) throw new Refused(403, 'forbidden');
    return code;
  };
  app.get(staffPath, (c) => c.json({ staff: staffOf(ofInstitute(c)) }));
  app.post(staffPath, async (c) => {
    const code = ofInstitute(c);
    const sent = await bodyOf(
      c,
      fields({
        name: text(),
        email: text(/^\S+@\S+$/, 'an e-mail address'),
        email_confirm: text(),
        languages: list(text()),
        job_title: optional(anyText),
        phone: optional(text(/^\d{10}$/, 'ten digits')),
      }),
    );
    if (sent.email !== sent.email_confirm) throw new WrongRequest('email_confirm differs');
    const phone = readPhone(sent.phone ?? '');
    // Both the address and the number must be free. The number is looked up in the form that
    // readPhone returns, not as it was typed. This comes before the user is created, so a conflict
    // leaves nothing behind.
    if (ownerOf(practice, sent.email) || (phone && ownerOf(practice, phone))) {
      throw new Refused(409, 'conflict', { error: 'This e-mail address or number already has an account.' });
    }
    const userId = newId();
    const member = newUser({ userId, name: sent.name, email: sent.email, ...(phone && { phone }) }, null, [], {
      mentor_institute: code,
      job_title: sent.job_title ?? null,
      coding_languages: sent.languages,
      email_unverified: true,
      created_at: practice.stamp(),
    });
    practice.state.users.set(userId, member);
    // Looks the new member up through staffOf so that the reply has the same shape as an entry of
    // the list.
    return c.json({ staff: staffOf(code).find(({ user_id }) => user_id === userId) }, 201);
  });
  app.post(`${staffPath}/:user/remove`, (c) => {
    const code = ofInstitute(c);
    const user = practice.state.users.get(c.req.param('user'));
    // An unknown user gives undefined here, which differs from the code too, so both cases answer
    // 404.
    if (user?.mentor_institute !== code) throw new Refused(404, 'not_found');
    // An institute's administrator can remove neither a fellow administrator nor themselves.
    if (user.mentor_admin && !mentor(c).user.is_admin) throw new Refused(403, 'forbidden');
    const inDistrict = units().map(({ org_unit_id }) => org_unit_id);
    // Takes away the grants in this district's units only. A grant without a unit becomes the
    // empty string in the comparison and stays. The account itself is kept.
    user.grants = user.grants.filter(({ org_unit_id }) => !inDistrict.includes(org_unit_id ?? ''));
    Object.assign(user, { mentor_institute: null, mentor_admin: false });
    return c.json({ removed: true });
  });

  // Builds the reply for one reader: can_retract is true for the author alone. If the author's
  // record is gone, the name is empty.
  const noteReply = (note: MentorNote, reader: Who) => ({
    note_id: note.note_id,
    va_sid: note.va_sid,
    body: note.body,
    author_name: practice.state.users.get(note.author_id)?.name ?? '',
    institute_name: PRACTICE.mentorInstitute.name,
    created_at: note.created_at,
    can_retract: note.author_id === reader.user.user_id,
    read: note.read,
  });
  // Reads district and period from the query and prepares what the coder table and the case list
  // share, so that both count by the same rule.
  const districtCases = (c: Context) => {
    if (c.req.query('district') !== district_id) throw new Refused(404, 'not_found');
    const period = oneOf('30d', '90d', '12m', 'all')(c.req.query('period'), 'period');
    // For '30d' this is the present moment minus 30 times 24 hours, not the start of a day.
    const since = practice.now() - DAYS[period] * 86_400_000;
    const cases = countingCases(practice.state).filter(isHere);
    // A missing signature has no user id and so never matches. One dated exactly at the start of
    // the period still counts.
    const isBy = (userId: string, signed: Signed | null) =>
      signed?.user_id === userId && Date.parse(signed.created_at) >= since;
    // The newest coding comes first, because b is compared with a.
    const codedBy = (userId: string) =>
      cases.filter(({ work }) => isBy(userId, work.coder.final)).sort((a, b) => codedAt(b).localeCompare(codedAt(a)));
    return { cases, isBy, codedBy };
  };
  const coders = () => [...practice.state.users.values()].filter((user) => worksHere(user, 'coder'));

  app.get('/api/v1/mentor/districts', (c) => {
    mentor(c);
    return c.json({ districts: [{ district_id, name, project_name }] });
  });
  app.get('/api/v1/mentor/coders', (c) => {
    mentor(c);
    const { cases, isBy, codedBy } = districtCases(c);
    // The queue as it stands now. The period does not limit it, so ready stays the same whichever
    // period is chosen.
    const waiting = queueOf(practice.state, 'coder').filter(isHere);
    const rows = coders().map((user) => {
      const coded = codedBy(user.user_id);
      // Counts among the cases this coder coded in the period, whenever the review itself took
      // place.
      const reviewed = (outcome: string) => coded.filter((interview) => reviewOutcome(interview) === outcome).length;
      const lastSeen = latest(sessionsOf(practice, user).map((session) => session.last_seen_at));
      // not_codeable and recodes are taken from all cases of the district, since the coder's mark
      // may sit on a case that has no final coding of theirs. A recode is dated by the assessment
      // that was replaced, not by the one that followed.
      return {
        coder_id: user.user_id,
        label: user.name,
        ready: waiting.filter((interview) => mayTake(practice.state, user, interview, 'coder')).length,
        coded: coded.length,
        reviewed_agreed: reviewed('agreed'),
        reviewed_changed: reviewed('changed'),
        not_codeable: cases.filter(({ work }) => isBy(user.user_id, work.not_codeable)).length,
        recodes: cases
          .flatMap(({ work }) => work.replaced)
          .filter(({ assessment, why }) => why === 'recoded' && isBy(user.user_id, assessment)).length,
        last_active: lastSeen?.slice(0, 10),
      };
    });
    return c.json({ coders: rows, names_visible: true, truncated: false });
  });
  app.get('/api/v1/mentor/coders/:id/cases', (c) => {
    const who = mentor(c);
    // The number of cases to skip, 0 when absent. With 45 cases the replies start at 0, 20 and 40;
    // the first two name '20' and '40' as next, the last null.
    const from = count(Number(c.req.query('after') ?? 0), 'after');
    const cases = districtCases(c).codedBy(c.req.param('id'));
    const notes = [...practice.state.mentorNotes.values()];
    return c.json({
      cases: cases.slice(from, from + PAGE).map((interview) => ({
        va_sid: interview.va_sid,
        coded_at: codedAt(interview),
        final_cod: withTitle(
          projectOfCase(practice.state, interview).coding.icd_classification,
          finalCause(interview) ?? '',
        ),
        review_outcome: reviewOutcome(interview),
        notes: notes.filter((note) => note.va_sid === interview.va_sid).map((note) => noteReply(note, who)),
      })),
      next: cases.length > from + PAGE ? String(from + PAGE) : null,
    });
  });

  app.post('/api/v1/mentor/cases/:sid/notes', async (c) => {
    const who = mentor(c);
    // The lookahead demands at least one character that is not white space. The s flag lets the
    // dot match line breaks, so a note may have several lines.
    const { body } = await bodyOf(
      c,
      fields({ body: text(/^(?=.*\S).{1,2000}$/s, 'a text of at most 2000 characters') }),
    );
    const va_sid = c.req.param('sid');
    const interview = practice.state.interviews.get(va_sid);
    // A case of another district answers like one that does not exist.
    if (!interview || !isHere(interview)) throw new Refused(404, 'not_found');
    const note = {
      note_id: newId(),
      va_sid,
      author_id: who.user.user_id,
      body,
      created_at: practice.stamp(),
      read: false,
    };
    practice.state.mentorNotes.set(note.note_id, note);
    return c.json(noteReply(note, who), 201);
  });
  app.post('/api/v1/mentor/notes/:id/retract', (c) => {
    const who = mentor(c);
    const note = practice.state.mentorNotes.get(c.req.param('id'));
    // A missing note and one by another author get the same 404, so the reply does not reveal that
    // the note exists. After this line the note is known to be there.
    if (note?.author_id !== who.user.user_id) throw new Refused(404, 'not_found');
    practice.state.mentorNotes.delete(note.note_id);
    return c.json({ retracted: true });
  });

  // The recipient is not stored in the note but read from the case's present final coding. If
  // somebody else's coding replaces it, the note goes to them, and while there is none it reaches
  // nobody.
  const isFor = ({ user }: Who, note: MentorNote) =>
    practice.state.interviews.get(note.va_sid)?.work.coder.final?.user_id === user.user_id;
  app.get('/api/v1/mentor/feedback/mine', (c) => {
    // atWork and not mentor, because coders have no mentor right.
    const who = atWork(c, practice);
    const notes = [...practice.state.mentorNotes.values()].filter((note) => isFor(who, note));
    return c.json({ notes: notes.map((note) => noteReply(note, who)) });
  });
  app.post('/api/v1/mentor/feedback/:id/read', (c) => {
    const who = atWork(c, practice);
    const note = practice.state.mentorNotes.get(c.req.param('id'));
    if (!note || !isFor(who, note)) throw new Refused(404, 'not_found');
    // Changes the stored note, so the mentor's case list shows it as read from the next request
    // on.
    note.read = true;
    return c.json({ read: true });
  });
};
