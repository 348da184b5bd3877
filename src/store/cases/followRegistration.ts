// An unfinished interview begins with what the registration says of the deceased. When that is corrected, on this phone or
// on the server, the interview follows, unless something else was answered in it.
import type { Answers, AnswerValue, DraftEnvelope, InterviewPrefill, RegisteredDeceased } from '../../model/draft';
import type { StoreHandle } from '../../model/storeHandle';
import { holdsMoreThanRefusal } from '../consent/consentAnswers';
import { initialDataFromPrefill } from '../drafts/prefill';
import { prefillFromRegistration } from './registrationPrefill';

const BIRTH_KNOWN = 'Id10020';
const BIRTH = /^(Id10020|Id10021|dob_.*|age_.*)$/;
const DEATH = /^(Id10022|Id10023_a|Id10023_b|Id10024)$/;
/** That no part of the date of birth is known. */
const NO_PART = 'neither';

const text = (value: AnswerValue) => JSON.stringify(value ?? '');

const answersFrom = (registered: RegisteredDeceased): Answers =>
  initialDataFromPrefill(prefillFromRegistration(registered)) ?? {};

/** The same object when nothing changes. */
export function withCorrection(answers: Answers, before: RegisteredDeceased, now: RegisteredDeceased): Answers {
  const [old, next] = [answersFrom(before), answersFrom(now)];
  const isCorrected = (name: string) => text(old[name]) !== text(next[name]);
  const names = Object.keys({ ...old, ...next, ...answers });
  const [birth, death] = [names.filter((name) => BIRTH.test(name)), names.filter((name) => DEATH.test(name))];
  /** Not every project's questionnaire asks for a part of the date of birth. */
  const isUnasked = (name: string) => name.startsWith('dob_') && answers[name] === undefined;
  const isNewBirthDate = birth.some((name) => !name.startsWith('age_') && !isUnasked(name) && isCorrected(name));
  /** An age that was answered to another date of birth, mostly by the form itself, is asked again. */
  const isDerived = (name: string) => isNewBirthDate && old[name] === undefined && name.startsWith('age_');
  const isAnswered = (name: string) =>
    text(answers[name]) !== text(old[name]) &&
    !isUnasked(name) &&
    !isDerived(name) &&
    !(old[name] === undefined && answers[name] === NO_PART);

  // The date of death is asked by another question when the date of birth is known.
  const dates = isCorrected(BIRTH_KNOWN) ? [[...birth, ...death]] : [birth, death];
  const followed = [['Id10017'], ['Id10018'], ['Id10019'], ...dates]
    .filter((part) => part.some(isCorrected) && !part.some(isAnswered))
    .flat();
  if (followed.length === 0) return answers;

  const isLeft = (name: string) => !followed.includes(name) || (old[name] === undefined && !isDerived(name));
  return {
    ...Object.fromEntries(Object.entries(answers).filter(([name]) => isLeft(name))),
    ...Object.fromEntries(Object.entries(next).filter(([name]) => followed.includes(name))),
  };
}

/** Whether an answer says something else of the deceased than the registration, and than `earlier` answers that agreed. */
export function isContradicted(answers: Answers, registered: RegisteredDeceased, earlier?: Answers): boolean {
  if (!registered.deceased_name) return false;
  const known = Object.entries(answersFrom(registered));
  const agreed = earlier ? known.filter(([name, value]) => text(earlier[name]) === text(value)) : known;
  return agreed.some(([name, value]) => answers[name] !== undefined && text(answers[name]) !== text(value));
}

async function readInterview(db: StoreHandle, draftId: string, completed: 0 | 1) {
  const row = await db.getFirstAsync<{ envelope: string; prefill: string | null }>(
    'SELECT envelope, prefill FROM drafts WHERE id = ? AND completed = ?',
    [draftId, completed],
  );
  const prefill: InterviewPrefill | null = row?.prefill ? JSON.parse(row.prefill) : null;
  if (!row || !prefill) return undefined;
  const { registered } = prefill;
  return {
    text: row.envelope,
    envelope: JSON.parse(row.envelope) as DraftEnvelope,
    prefill,
    /** Missing where the interview was begun on another device. */
    before: registered?.deceased_name ? registered : undefined,
  };
}

interface Followed {
  /** With what the interview starts from now on. */
  prefill: InterviewPrefill;
  /** It was begun elsewhere, so that nobody can tell a correction from an answer. */
  isUnclear: boolean;
}

/**
 * Undefined for an interview without a registered death, and for a finished one: its answers were checked as they are, and
 * follow once it is reopened. `updated_at` stays, so that a copy with newer answers still wins on the server.
 */
export async function followRegistration(
  db: StoreHandle,
  draftId: string,
  registered: RegisteredDeceased | undefined,
): Promise<Followed | undefined> {
  const found = await readInterview(db, draftId, 0);
  if (!found || !registered?.deceased_name) return undefined;
  const { text: stored, envelope, prefill, before } = found;
  if (JSON.stringify(before) === JSON.stringify(registered)) return { prefill, isUnclear: false };

  const data = before ? withCorrection(envelope.data, before, registered) : envelope.data;
  const { deceased, answers } = prefillFromRegistration(registered);
  const others = Object.entries(prefill.answers ?? {}).filter(([name]) => !BIRTH.test(name));
  const followed: InterviewPrefill = {
    ...prefill,
    ...(before && deceased && { deceased, answers: { ...Object.fromEntries(others), ...answers } }),
    registered,
  };
  const { changes } = await db.runAsync(
    `UPDATE drafts SET envelope = ?, prefill = ?, draft_sync_dirty = CASE WHEN ? THEN 1 ELSE draft_sync_dirty END
    WHERE id = ? AND envelope = ?`,
    [JSON.stringify({ ...envelope, data }), JSON.stringify(followed), Number(data !== envelope.data), draftId, stored],
  );
  if (changes === 0) return undefined; // changed meanwhile; the next time is soon enough
  const isUnclear = !before && holdsMoreThanRefusal(envelope.data) && isContradicted(envelope.data, registered);
  return { prefill: followed, isUnclear };
}

/** Whether a finished interview would have to be reopened to follow. */
export async function isLeftBehind(db: StoreHandle, draftId: string, registered: RegisteredDeceased): Promise<boolean> {
  const found = await readInterview(db, draftId, 1);
  if (!found?.before || !registered.deceased_name) return false;
  const { data } = found.envelope;
  return withCorrection(data, found.before, registered) !== data;
}
