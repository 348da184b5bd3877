// What an interviewer does with the one interview of a server, as the requests of the browser front end, for tests in which
// that interview is on a phone too.
import { createWhoVaSession } from '@corvelle/quellform/surface';
import type { PRACTICE } from '../../practice-server/accounts';
import type { PracticeServer } from '../../practice-server/server';
import { send } from '../../practice-server/testPhone';
import { builtInQuestionnaire } from '../definitions/builtInQuestionnaire';
import type { ConsentDecision, ConsentEnvelope } from '../model/consent';
import type { Answers } from '../model/draft';
import type { SubmittedDraftSummary } from '../model/revision';
import { sha256HexSync } from '../platform/crypto';
import { canStartDeathInterview } from '../store/cases/deathActions';
import { holdsMoreThanRefusal, refusalAnswers } from '../store/consent/consentAnswers';
import { initialDataFromPrefill } from '../store/drafts/prefill';
import { browserCookie } from './testBrowser';

const COMPLETE = { valid: true, issues: [] };

/** An interview as the page shows it: one in progress, or one that was submitted and can be corrected. */
interface BrowserInterview {
  answers: Answers;
  save(answers: Answers): Promise<void>;
  submit?(): Promise<void>;
  /** The respondent takes everything back. */
  refuse?(): Promise<void>;
  /** The same on the notice, after which the page is left before the refusal is submitted. */
  refuseOnNotice?(): Promise<void>;
}

/** What a phone's form holds when an interview is opened for the first time. */
export async function openedForm(initialData: Answers = {}): Promise<Answers> {
  return createWhoVaSession(await builtInQuestionnaire([]), { initialData }).data;
}

/** `askConsent`: records what the respondent says to the project's notice. */
export async function workInBrowser(
  server: PracticeServer,
  person: typeof PRACTICE.interviewer,
  askConsent: (decision: ConsentDecision) => Promise<ConsentEnvelope>,
) {
  const cookie = await browserCookie(server, person);
  const access = await send(server, 'GET', '/api/v1/me/access', undefined, { cookie });
  const headers = { cookie, 'X-CSRFToken': access.headers.get('x-csrftoken') ?? '' };
  async function ask(method: string, path: string, body?: unknown) {
    const { status, body: reply } = await send(server, method, `/api/v1/intake${path}`, body, headers);
    if (status >= 300) throw new Error(`${method} ${path}: ${status} ${reply.code}`);
    return reply;
  }
  async function answersOf(draftId: string): Promise<Answers> {
    const { interview_outcome: _, ...answers } = (await ask('GET', `/drafts/${draftId}`)).envelope.data;
    return answers;
  }
  /** One without answers starts with what is known beforehand. */
  async function answersInForm(draftId: string): Promise<Answers> {
    const answers = await answersOf(draftId);
    if (holdsMoreThanRefusal(answers)) return answers;
    const { prefill } = await ask('GET', `/drafts/${draftId}`);
    return { ...initialDataFromPrefill(prefill), Id10013: 'yes' };
  }

  async function openSubmitted({ va_sid, draft_id }: SubmittedDraftSummary): Promise<BrowserInterview> {
    const { envelope } = await ask('GET', `/drafts/${draft_id}`);
    const { instrumentVersion, definitionSha256, definitionExtensions } = envelope;
    return {
      answers: await answersOf(draft_id),
      async save(answers) {
        const answers_json = JSON.stringify(answers);
        const now = new Date().toISOString();
        await ask('POST', `/submissions/${encodeURIComponent(va_sid)}/revisions`, {
          reason_code: 'more_information',
          answers_json,
          answers_sha256: sha256HexSync(answers_json),
          completion: COMPLETE,
          draft: { instrumentVersion, definitionSha256, definitionExtensions, completedAt: now, deviceClockAt: now },
        });
      },
    };
  }

  async function openDraft(draftId: string): Promise<BrowserInterview> {
    const path = `/drafts/${draftId}`;
    const decide = async (decision: ConsentDecision) =>
      void (await ask('POST', `${path}/consent`, { consent: await askConsent(decision) }));
    const { decision } = await ask('GET', `${path}/consent`);
    if (decision !== 'granted') await decide('granted');
    const save = async (answers: Answers, more = {}) => {
      const { updated_at } = (await ask('GET', path)).draft;
      // Only null clears an answer that came from a phone.
      const all = Object.fromEntries(Object.entries(answers).map(([name, answer]) => [name, answer ?? null]));
      await ask('PATCH', path, { sections: { all }, if_updated_at: updated_at, ...more });
    };
    const submit = async () =>
      void (await ask('POST', `${path}/submit`, { completion: { ...COMPLETE, data: await answersOf(draftId) } }));
    return {
      answers: await answersInForm(draftId),
      save: (answers) => save(answers, { resume_refused: true }),
      submit,
      async refuse() {
        await save({ Id10013: 'no' }, { overwrite: true });
        await submit();
      },
      async refuseOnNotice() {
        const held = (await ask('GET', path)).envelope.data;
        if (holdsMoreThanRefusal(held)) await save(refusalAnswers(held), { overwrite: true });
        await decide('refused');
      },
    };
  }

  return {
    /** The interview of the death, or one that was submitted without any; undefined where the page offers none. */
    async open(deathId: string | undefined): Promise<BrowserInterview | undefined> {
      const [sent] = (await ask('GET', '/drafts?status=submitted')).drafts;
      if (!deathId) return sent && openSubmitted(sent);
      const { state, my_draft_id: begun, project_id, site_id } = (await ask('GET', `/cases/${deathId}`)).case;
      if (state === 'submitted') return openSubmitted(sent);
      if (!canStartDeathInterview(state)) return undefined;
      const start = async () =>
        (await ask('POST', '/drafts', { project_id, site_id, death_id: deathId })).draft.draft_id;
      return openDraft(begun ?? (await start()));
    },
  };
}
