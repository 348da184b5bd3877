// One registered death in the browser: its record, and what an interviewer does about it.
import { type Href, useRouter } from 'expo-router';
import { useState } from 'react';
import { otherDraftWarning } from '../../cases/caseCardTexts';
import { type ActionForm, actionContent } from '../../cases/detail/caseActionRules';
import { browserErrorText } from '../../kit/browserErrorText';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { parseTime } from '../../lib/dates';
import { isFilledText, isRecord, isText } from '../../lib/guards';
import { useLatest } from '../../lib/useLatest';
import { useLoad } from '../../lib/useLoad';
import type { CaseDetail } from '../../model/cases';
import { ApiError } from '../../model/errors';
import type { CaseIdentifierEntry } from '../../model/identifiers';
import {
  type ClientBootstrap,
  getCaseDetail,
  logContactAttempt,
  setCaseVisit,
} from '../../server/browser/intakeRequests';
import { canFollowUpDeath, canStartDeathInterview } from '../../store/cases/deathActions';
import { localToday } from '../../store/cases/registrationRules';
import { useWebWorkspaceApi } from '../deaths/useWebWorkspaceApi';
import { startDraftAt } from '../interview/draftStart';
import { useAppState } from '../session/appState';
import { caseRoutes } from './caseRoutes';

type Text = string | null | undefined;

/** As the server sends it: any part may be missing. */
export interface BrowserCase extends Partial<Omit<CaseDetail, 'death_id'>> {
  death_id: string;
  status?: Text;
  deceased_name?: Text;
  deceased_sex?: Text;
  age_years?: number | null;
  date_of_death?: Text;
  va_sid?: Text;
  identifiers?: CaseIdentifierEntry[];
  can_edit_identifiers?: boolean;
  submission?: unknown;
  can_view_answers?: unknown;
  can_revise?: unknown;
}

/**
 * In these states the user's own draft is not offered for resuming, even if the record still names
 * one.
 */
const CLOSED_STATES = ['completed', 'submitted', 'cancelled', 'closed', 'duplicate', 'not_codeable'];

/**
 * A null or missing `state` falls back to `status`. With neither, the result is '', which is in no
 * list of states here.
 */
export const stateOf = (found: BrowserCase): string => found.state ?? found.status ?? '';

/** What the interview button does: resume the user's own draft, start one, or nothing. */
export function interviewStep(found: BrowserCase): { draftId: string } | 'start' | undefined {
  // The own draft goes first, so a case that could also be started is resumed instead of getting a
  // second draft.
  if (found.my_draft_id && !CLOSED_STATES.includes(stateOf(found))) return { draftId: found.my_draft_id };
  return found.prefill && canStartDeathInterview(stateOf(found)) ? 'start' : undefined;
}

/**
 * Gives a result only when there is something to do with the interview, viewing or correcting. The
 * permissions must be exactly `true`, since the server's values are untyped here.
 */
export function submittedInterview({ submission, can_view_answers, can_revise, project_id, site_id }: BrowserCase) {
  if (!isRecord(submission) || !isFilledText(submission.va_sid)) return undefined;
  const { va_sid: vaSid, draft_id: draftId, submitted_at } = submission;
  // A correction needs its draft, project and site together. With `can_revise` true but no
  // `site_id` there is none, and the interview is then shown only if its answers can be viewed.
  const correction =
    can_revise === true && isFilledText(draftId) && project_id && site_id
      ? { revisionDraftId: draftId, revisionProjectId: project_id, revisionSiteId: site_id, revisionVaSid: vaSid }
      : undefined;
  const canView = can_view_answers === true;
  const submittedAt = isText(submitted_at) ? submitted_at : undefined;
  return canView || correction ? { vaSid, submittedAt, canView, correction } : undefined;
}

/** The day here: far in the east, a visit at 09:00 is still the day before by universal time. */
function visitDay(time: Text): string {
  const at = parseTime(time);
  // A missing or unreadable time gives today.
  return Number.isNaN(at) ? localToday() : localToday(new Date(at));
}

export type CasePage = ReturnType<typeof useCaseDetail>;

/**
 * Holds the loaded case and the follow-up form being filled in. Starting an interview and saving a
 * follow-up both run through `attempt`, and so share one busy flag, one message line and the same
 * handling of conflicts.
 */
export function useCaseDetail(bootstrap: ClientBootstrap, deathId: string) {
  const { access, csrf, links } = bootstrap;
  const session = useAppState();
  const router = useRouter();
  const routes = caseRoutes(bootstrap);
  const action = useAction();
  const mounted = useLatest();
  const [form, setForm] = useState<ActionForm>();
  const [isSaved, setSaved] = useState(false);
  // Serves the page's own loading and the second look that `startOrResume` takes. The reply is
  // cast, not checked, hence the many optional parts of `BrowserCase`.
  const read = async () => (await getCaseDetail(links.intakeCases, deathId, csrf))?.case as BrowserCase | undefined;
  const record = useLoad(deathId ? [bootstrap, deathId] : null, read, { errorText: browserErrorText });
  const found = record.data;
  const isCoder = access.roles.some((role) => role === 'coder' || role === 'coding_tester');
  // A hook has to be called on each render, so the condition is in its argument. `codeNow` is
  // absent when this gives no api.
  const api = useWebWorkspaceApi(isCoder ? csrf : undefined);
  const open = (pathname: string, params: Record<string, string> = {}) => router.push({ pathname, params } as Href);

  const attempt = (work: (found: BrowserCase, isCurrent: () => boolean) => Promise<unknown>) =>
    action.attempt(async () => {
      setSaved(false);
      try {
        // Does nothing until the case is loaded. The second argument tells the work, after its
        // waits, whether the page is still there.
        if (found) await work(found, mounted.watch());
      } catch (error) {
        // Somebody else was ahead: the page shows what has become of the case, and offers only what is still possible.
        if (error instanceof ApiError && error.status === 409) await record.reload();
        // Passed on after the reload, so that the user also reads why the action failed.
        throw error;
      }
    }, browserErrorText);

  const startOrResume = () =>
    attempt(async (found, isCurrent) => {
      const { project_id, site_id, org_unit_id, death_id } = found;
      const step = interviewStep(found);
      if (typeof step === 'object') return open(routes.interviewForm, step);
      // The checks set a message and return instead of throwing, so no reload follows. A draft
      // can't be created without a project and a site.
      if (!step || !project_id || !site_id) return action.setMessage(t('caseActionsUnavailable'));
      const now = await read();
      // Somebody has begun since the page was loaded: it says so before a second interview starts.
      if (now?.other_draft_active && !found.other_draft_active) {
        // Puts the newer record on the page. Its `other_draft_active` is then set in `found` too,
        // so pressing the button again passes this check and starts the interview in spite of the
        // warning.
        record.update(() => now);
        return action.setMessage(otherDraftWarning(now.other_draft_started_at, now.other_draft_started_by));
      }
      const draftId = await startDraftAt(links.intakeDrafts, { project_id, site_id, org_unit_id, death_id }, csrf);
      // The draft exists by now. If the user has left meanwhile, it is not opened over the page
      // they went to.
      if (isCurrent()) open(routes.interviewForm, { draftId });
    });

  const saveAction = () =>
    attempt(async (found) => {
      if (!form) return;
      if (!canFollowUpDeath(stateOf(found))) return action.setMessage(t('caseActionsUnavailable'));
      // A text is the key of a message about what is wrong with the form; otherwise it is the kind
      // and body to send. A contact attempt without an outcome is stopped before its content is
      // built.
      const content = form.kind === 'attempt' && !form.outcome ? 'errRequired' : actionContent(form);
      if (isText(content)) return action.setMessage(t(content));
      const send = content.kind === 'attempt' ? logContactAttempt : setCaseVisit;
      // If this throws, the lines below are skipped and the form stays filled in for another try.
      await send(links.intakeCases, found.death_id, content.body, csrf);
      setForm(undefined);
      // Also when the reload fails: who is told of nothing but that would record the contact a second time.
      setSaved(true);
      await record.reload();
    });

  return {
    found,
    loading: record.loading,
    busy: action.busy,
    error: action.message || record.error?.text,
    isSaved,
    reload: record.reload,
    form,
    setForm,
    openForm(kind: ActionForm['kind']): void {
      action.setMessage('');
      setSaved(false);
      // A visit starts from the day already planned, or today if there is none. A contact attempt
      // starts without a date.
      setForm({ kind, date: kind === 'visit' ? visitDay(found?.next_visit_at) : '' });
    },
    startOrResume,
    saveAction,
    open,
    routes,
    reportError: (error: unknown) => action.setMessage(browserErrorText(error)),
    codeNow: api && {
      api,
      onOpen: (vaSid: string) => open(routes.codingCase, { vaSid, mode: 'coding' }),
      // The session is reloaded without waiting for it, and the route is replaced, so that going
      // back doesn't lead to this page again.
      onAccessLost() {
        void session.reload();
        router.replace(routes.codingHome as Href);
      },
    },
  };
}
