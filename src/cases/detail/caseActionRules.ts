// What may be done about a registered death in its present state, and what a contact or a planned visit must say.
import { DAY_MS } from '../../lib/dates';
import type { ActionContent, CaseAction, CaseDetail, ContactOutcome, RegistrationRecord } from '../../model/cases';
import type { DraftRow } from '../../model/draft';
import { canFollowUpDeath, canStartDeathInterview } from '../../store/cases/deathActions';
import { localToday, visitAt } from '../../store/cases/registrationRules';

/** What the phone has of one death: the server's case, or a registration that still waits to be sent. */
export interface CaseRecords {
  found?: CaseDetail | undefined;
  registration?: RegistrationRecord | undefined;
  draft?: DraftRow | null | undefined;
  /** The server holds a submitted interview of the death. */
  submittedElsewhere?: boolean | undefined;
}

const LATEST_VISIT_MS = 366 * DAY_MS;
const CLOSED_STATES: readonly string[] = ['submitted', 'completed', 'closed', 'duplicate', 'cancelled'];

export const canFollowUp = ({ found, registration }: CaseRecords): boolean =>
  found ? canFollowUpDeath(found.state) : registration?.state === 'pending';

/** The server still calls the death refused, although an interview of it has arrived. */
export const countsAsSent = ({ found, submittedElsewhere }: CaseRecords): boolean =>
  found?.state === 'refused' && (found.other_complete_interview === true || submittedElsewhere === true);

export function canStart(records: CaseRecords): boolean {
  const { found, registration, draft } = records;
  if (!found) return registration?.state === 'pending';
  if (CLOSED_STATES.includes(found.state) || countsAsSent(records)) return false;
  return Boolean(draft) || (found.prefill !== undefined && canStartDeathInterview(found.state));
}

/** The interview was begun on another device and could not be fetched yet. */
export const isBegunElsewhere = ({ found, draft }: CaseRecords): boolean => Boolean(found?.my_draft_id) && !draft;

/** The form for a contact attempt or a planned visit. */
export interface ActionForm {
  kind: CaseAction['kind'];
  /** The queued action that is being corrected. */
  editingId?: string | undefined;
  outcome?: ContactOutcome | undefined;
  /** YYYY-MM-DD, as typed. */
  date: string;
}

/** The form as it opens: empty, or with what a queued action says. */
export function formFor(kind: CaseAction['kind'], action?: CaseAction): ActionForm {
  const next = action?.body.next_visit_at;
  return {
    kind,
    editingId: action?.client_id,
    outcome: action?.kind === 'attempt' ? action.body.outcome : undefined,
    // The day here: far in the east it is still the day before by universal time.
    date: next ? localToday(new Date(next)) : '',
  };
}

/** What is queued, or the text key of what is wrong with it. */
export function actionContent({ kind, outcome, date }: ActionForm, now: number = Date.now()): ActionContent | string {
  const day = date.trim();
  const next = day ? visitAt(day) : null;
  const inMs = next === null ? 0 : Date.parse(next) - now;
  const isWrong = next === null ? day !== '' || kind === 'visit' : inMs < -DAY_MS || inMs > LATEST_VISIT_MS;
  if (isWrong) return 'errVisitDate';
  if (kind === 'visit') return { kind, body: { next_visit_at: next } };
  if (!outcome) return 'errRequired';
  return { kind, body: { outcome, ...(next && outcome !== 'refused' && { next_visit_at: next }) } };
}
