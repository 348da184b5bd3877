// The drafts, interviews and files of the made-up cases.
import type { AnswerMap } from '@corvelle/quellform/surface';
import { DAY_MS, MINUTE_MS } from '../../src/lib/dates';
import { noWork } from '../coding/caseWork';
import { move, stateOnArrival } from '../coding/workflow';
import { type Practice, sha256 } from '../practice';
import type { Draft, Interview, Place, Project } from '../state';
import { answersOf } from './answers';
import { type MediaKind, mediaFile } from './media';
import type { Story } from './stories';

/** The questionnaire of every project. */
export const INSTRUMENT_VERSION = '2026081401';

const WOMEN = ['Kamala', 'Mary', 'Zubeida', 'Rukmini', 'Devi', 'Sarla'];
const MEN = ['Suresh', 'Hari', 'Mohan', 'Thomas', 'Iqbal'];
const FAMILY = ['Namuna', 'Misal', 'Udaharan', 'Nidarshan'];

/**
 * Goes round the list: number 7 in a list of 5 gives the entry at 2. The list must not be empty
 * and the number not negative, or the result is undefined in spite of its type.
 */
export const pick = <T>(from: readonly T[], number: number): T => from[number % from.length] as T;
/** Below `range` and the same in every run, but unrelated from one `what` to another. */
export const scatter = (what: string, number: number, range: number): number =>
  Number.parseInt(sha256(`${what} ${number}`).slice(0, 8), 16) % range;

/**
 * Puts each story into the draw as often as its share says. The shares add up to 71, so the story
 * with share 17 holds 17 of 71 lots. The same number draws the same story as long as the list and
 * the shares stay as they are.
 */
export function pickByShare(stories: readonly Story[], number: number): Story {
  const lots = stories.flatMap((story) => Array<Story>(story.share).fill(story));
  return pick(lots, scatter('story', number, lots.length));
}

/** The blocks of the project with a tree, the larger ones more often. */
const BLOCKS = ['H-NORTH-1', 'H-NORTH-1', 'H-NORTH-1', 'H-NORTH-2', 'H-SOUTH-1', 'H-SOUTH-1'];
/**
 * Tied to the number alone, so a case keeps its block in every run. Three of the six entries are
 * H-NORTH-1, which gives it about half of the cases.
 */
export const blockOf = (number: number) => pick(BLOCKS, scatter('block', number, BLOCKS.length));

/**
 * The shift drops the lowest bit, which seedWholeInterview uses for the sex of the respondent. Two
 * neighbouring numbers share a first name: 1000000 and 1000001 both give 500000, which is Zubeida
 * among the women and Suresh among the men.
 */
export const givenName = (isMale: boolean, number: number) => pick(isMale ? MEN : WOMEN, number >> 1);
export const familyName = (number: number) => pick(FAMILY, number >> 2);
/**
 * Only from twelve years on does the age vary, because a small child's story depends on the exact
 * age. 58 becomes 61 for a number ending in 3, while 2 stays 2.
 */
export const ageIn = ({ years }: Story, number: number) => (years >= 12 ? years + (number % 5) : years);

/** The same id in every run. */
export const seededId = (kind: string, number: number): string => {
  // The fixed 4 and 8 take the places of two hash characters and give the text the form of a
  // version 4 UUID.
  const hex = sha256(`${kind} ${number}`);
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`;
};

export interface Visit extends Place {
  /** Different for every seeded case. */
  number: number;
  /**
   * Null for an interview without a registered death.
   */
  death_id: string | null;
  unique_id: string;
  user_id: string;
  at: string;
}

/**
 * Number and time are split off so that the spread carries only the fields that a draft has. The
 * answers are turned into text once, so that the stored text and its hash belong together.
 */
export function seedDraft(practice: Practice, { number, at, ...visit }: Visit, answers: AnswerMap): Draft {
  const answers_json = JSON.stringify(answers);
  const draft: Draft = {
    draft_id: seededId('draft', number),
    client_draft_id: seededId('phone draft', number),
    ...visit,
    status: 'draft',
    created_at: at,
    updated_at: at,
    saved_at: at,
    saved_by: null,
    form: {
      schemaVersion: 1,
      formVersion: '2022',
      instrumentId: 'va_who_2022',
      instrumentVersion: INSTRUMENT_VERSION,
      createdAt: at,
      updatedAt: at,
      currentSection: 'info_on_deceased',
    },
    answers_json,
    answers_sha256: sha256(answers_json),
    consent: null,
  };
  practice.state.drafts.set(draft.draft_id, draft);
  return draft;
}

/**
 * Stores the draft and the interview made from it. The va_sid counts the interviews present, so it
 * depends on the order of seeding, unlike the ids from seededId.
 */
export function seedInterview(practice: Practice, visit: Visit, answers: AnswerMap, outcome: string): Interview {
  const { interviews } = practice.state;
  const { number, at, user_id, project_id, death_id, unique_id } = visit;
  // Object.assign changes the very object that seedDraft put into the map, so the stored draft
  // becomes 'submitted' too.
  const draft = Object.assign(seedDraft(practice, visit, answers), { status: 'submitted' });
  const answers_sha256 = draft.answers_sha256 ?? '';
  const interview: Interview = {
    va_sid: `${project_id}/${String(interviews.size + 1).padStart(6, '0')}`,
    draft_id: draft.draft_id,
    client_draft_id: draft.client_draft_id ?? draft.draft_id,
    user_id,
    project_id,
    death_id,
    unique_id,
    completed_at: at,
    answers_json: draft.answers_json,
    answers_sha256,
    completion: { valid: outcome !== 'partially_completed', issues: [] },
    outcome,
    workflow_state: 'history',
    work: noWork(),
    superseded: false,
    versions: [{ payload_version_id: seededId('version', number), answers_sha256, reason_code: null, at }],
    coding: null,
    standalone: null,
  };
  // The interview begins at 'history' only to be complete as an object; its real first state
  // follows from the outcome.
  move(interview, 'interview_submitted', stateOnArrival(outcome), { at, user_id, role: 'interviewer' });
  interviews.set(interview.va_sid, interview);
  return interview;
}

/**
 * Stores the attachments and returns the answers that point to them. The id is made from the
 * question and the number, so the several photos of one case stay apart.
 */
function seedFiles(practice: Practice, project: Project, { number, user_id }: Visit): AnswerMap {
  const file = (kind: MediaKind, question: string) => {
    const { stored, answer } = mediaFile(kind, seededId(question, number));
    // The draft doesn't exist yet at this point. Its id can be worked out beforehand because
    // seedDraft calls seededId with the same two values.
    const owner = { draft_id: seededId('draft', number), user_id, project_id: project.project_id };
    practice.state.attachments.set(stored.attachment_id, { ...stored, ...owner });
    return { [question]: answer };
  };
  const has = (extension: string) => project.extensions.includes(extension);
  return {
    ...file('wav', 'Id10476_audio'),
    ...file('pdf', 'custom_medical_certificate_upload'),
    Id10462: 'yes',
    Id10463: 'yes',
    Id10464: 'Cardiorespiratory arrest',
    ...(has('narration_language') && file('jpg', 'imagenarr')),
    ...(has('medical_records') && {
      md_available: 'yes',
      md_count: 2,
      ...file('jpg', 'md_im1'),
      ...file('jpg', 'md_im2'),
    }),
  };
}

/**
 * Fills the story with one person's particulars and hands the result to seedInterview. Files come
 * first, since their answers must be part of the text that is stored and hashed.
 */
export function seedWholeInterview(
  practice: Practice,
  visit: Visit,
  story: Story,
  { diedOn, withFiles, fullName }: { diedOn?: string | undefined; withFiles: boolean; fullName?: string | undefined },
): Interview {
  const { number, at, user_id } = visit;
  const project = practice.state.projects.get(visit.project_id) as Project;
  const before = (ms: number) => new Date(Date.parse(at) - ms).toISOString();
  // The first two words of a given name are used and further ones dropped. A missing word, or no
  // name at all, falls back to the made-up names.
  const [name = givenName(story.sex === 'male', number), surname = familyName(number)] = fullName?.split(' ') ?? [];
  // Without diedOn the death lies 20 to 59 days before the interview: number 1000001 gives 20 + 1
  // = 21 days.
  const particulars = {
    Id10010: practice.state.users.get(user_id)?.name,
    Id10010c: user_id,
    Id10007: `${givenName(number % 2 === 0, number + 3)} ${familyName(number)}`,
    Id10007a: number % 2 ? 'female' : 'male',
    Id10011: before(40 * MINUTE_MS),
    Id10012: at.slice(0, 10),
    Id10481: at,
    Id10017: name,
    Id10018: surname,
    Id10023_b: diedOn ?? before((20 + (number % 40)) * DAY_MS).slice(0, 10),
    ...(story.years >= 12 && { age_adult: ageIn(story, number) }),
    Id10476: story.narrative.replaceAll('NAME', name),
  };
  const additions = { interview_outcome: 'completed', ...(withFiles && seedFiles(practice, project, visit)) };
  return seedInterview(practice, visit, answersOf(project, story, particulars, additions), 'completed');
}
