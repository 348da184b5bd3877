// One interviewer, one death, and every way into its interview: phones with a poor connection, the browser, corrections and
// refusals, in any order. In the end the server has one interview with the family's last word, nothing is left on a phone,
// and whatever was replaced on the way, the interviewer was told of it. Part of `npm run test:faults`.
import { PRACTICE } from '../../practice-server/accounts';
import { canStart } from '../cases/detail/caseActionRules';
import { loadCase } from '../cases/detail/caseLoading';
import { queueRegistration } from '../cases/registration/registrationSaving';
import type { InterviewAction, InterviewItem } from '../cases/worklist/interviewList';
import { buildInterviewItems } from '../cases/worklist/interviewListItems';
import { checkConsent, recordDecision, reopenAfterWhoNo, StaleRefusalError } from '../interview/consent/consentSteps';
import { readStoredAnswers } from '../interview/loading/draftRows';
import type { InterviewParams, LoadedInterview } from '../interview/loading/loadedInterview';
import { startAnswers } from '../interview/loading/resumedPrefill';
import { createInterviewStore } from '../interview/saving/interviewStore';
import type { ConsentDecision } from '../model/consent';
import type { Answers, AnswerValue } from '../model/draft';
import { REVISION_OVERTAKEN, type SubmittedDraftSummary } from '../model/revision';
import type { StoreHandle } from '../model/storeHandle';
import { listCases } from '../store/cases/cases';
import { discardRegistration, getRegistration, listRegistrations } from '../store/cases/registrations';
import { holdsMoreThanRefusal } from '../store/consent/consentAnswers';
import { getConsentConfig } from '../store/consent/consentStore';
import {
  completeRefusal,
  deleteUnsentDraft,
  markCompleted,
  reopenCompletedDraft,
  retryHeldDraft,
} from '../store/drafts/draftLifecycle';
import {
  countUnsentWork,
  draftForCase,
  isClosedOnServer,
  isSentCopy,
  listDraftsNamed,
} from '../store/drafts/draftLists';
import { holdDraftOpen } from '../store/drafts/openDrafts';
import { sendRefusals } from '../store/sendErrors';
import { openedForm, workInBrowser } from '../testing/testBrowserWork';
import { faultSeeds, startFaultRig, withFakeTime } from '../testing/testFaults';
import { AT_WORK, draftOf, openInterview } from '../testing/testLoading';
import { askConsent, DECEASED } from '../testing/testWork';
import {
  beginRevision,
  createRevisionDraftStore,
  discardRevision,
  fetchSubmittedRevisions,
  listLocalRevisions,
  queueRevision,
  renewRevision,
  reopenRevision,
} from './drafts/revisions';
import { syncInterviewer } from './sync';
import { dismissHistoryNotices, historyNotices } from './upload/historyNotices';

const STEPS = 12;
/** How often the interviewer comes back to finish what is left. */
const MOST_ROUNDS = 4;
const PLACE = PRACTICE.projects.flat;
const COMPLETE = { valid: true, issues: [] };

interface Mode {
  phones?: number;
  /** How often a phone has no connection. */
  offline?: number;
  /** The respondent refuses now and then, and agrees again. */
  refuses?: boolean;
  /** A supervisor cancels the death now and then, and opens it again. */
  cancels?: boolean;
  /** Connections break, the server fails, and the app is killed. */
  breaks?: boolean;
  /** The interview begins without a registered death. */
  unregistered?: boolean;
  /** Where the interview is only opened and leafed through, so that nothing from there can replace an answer. */
  looks?: 'browser' | 'phone';
}
const MODES: [name: string, mode: Mode][] = [
  ['a phone and the browser', {}],
  ['a phone that is often offline', { offline: 0.4 }],
  ['a browser in which nothing is answered', { looks: 'browser', offline: 0.4 }],
  ['a phone on which nothing is answered', { looks: 'phone', offline: 0.4 }],
  ['two phones', { phones: 2, offline: 0.4 }],
  ['a respondent who refuses', { refuses: true, offline: 0.2 }],
  ['a death that is cancelled', { cancels: true, offline: 0.2 }],
  ['a connection that breaks', { breaks: true, offline: 0.2 }],
  ['no registered death', { breaks: true, offline: 0.2, unregistered: true }],
];

/** The family's story tells its own history: the number of every change, in which numbers rise with time. */
const STORY = 'Id10476';
const changesIn = (answers: Answers | undefined): number[] =>
  String(answers?.[STORY] ?? '')
    .split(' ')
    .filter(Boolean)
    .map(Number);
const last = (changes: readonly number[]) => changes.at(-1) ?? 0;
/** Most answers have no history: one may be cleared, or become again what it was. Some are known beforehand. */
const PLAIN: Record<string, [answer: string, otherwise?: string]> = {
  Id10147: ['yes'],
  Id10018: ['Devi'],
  Id10053: ['Santal', '-'],
};
const PLAIN_NAMES = Object.keys(PLAIN);
const inShort = (answers: Answers | undefined) =>
  [...changesIn(answers), ...PLAIN_NAMES.map((name) => answers?.[name] ?? '-')].join(' ');

withFakeTime();

describe.each(MODES)('%s', (_, { phones = 1, offline = 0, refuses, cancels, breaks, unregistered, looks }) => {
  test.each(faultSeeds)('seed %i: the last word counts', async (seed) => {
    const rig = await startFaultRig(seed, { phones, refuses: false });
    const { random, server, userId } = rig;
    const everyPhone = Array.from({ length: phones }, (__, index) => index);
    const clientDeathId = random.uuid();
    const account = { user_id: userId, name: PRACTICE.interviewer.name };
    const diary: string[] = [];
    const note = (...words: unknown[]) =>
      void diary.push(words.map((word) => (typeof word === 'string' ? word : JSON.stringify(word))).join(' '));

    let changes = 0;
    /** Changes up to this one may be gone: the interviewer was told, or chose so. */
    let excused = 0;
    /** Changes up to this one must be gone: the respondent has taken them back. */
    let refused = 0;
    const tell = (what: unknown) => {
      note('  told:', what);
      // Nothing was answered elsewhere, so nothing may be gone.
      if (looks) return;
      excused = changes;
      refused = 0;
    };
    const takeBack = () => {
      note('  the respondent refuses');
      refused = changes;
      excused = changes;
    };
    /**
     * Whether phones and server have the same answer. Otherwise one place may put back what another has replaced meanwhile,
     * and nobody could tell that from no change at all.
     */
    async function agreeOn(question: string, here: Answers): Promise<boolean> {
      const copies = everyPhone.map(async (phone) => {
        const db = rig.db(phone);
        const drafts = await listDraftsNamed(db);
        const answers = await Promise.all(drafts.map(({ id }) => readStoredAnswers(db, id)));
        return [...answers, ...(await listLocalRevisions(db)).map(({ envelope }) => envelope.data)];
      });
      const answers = [here, ...onServer(), ...(await Promise.all(copies)).flat()];
      return new Set(answers.map((held) => held?.[question])).size < 2;
    }
    /** Changes that the app was killed over: they may be there or not. */
    const unsaved = new Set<number>();
    /** What was entered by the changes that left the story as it was. */
    const plain = new Map<number, { question: string; answer: AnswerValue }>();
    async function change(
      answers: Answers,
      save: (answers: Answers) => Promise<void>,
      ofPlain = 0.3,
    ): Promise<Answers> {
      vi.advanceTimersByTime(60_000);
      changes += 1;
      const number = changes;
      unsaved.add(number);
      const changed: Answers = { ...answers, Id10013: 'yes', ...(number === 1 && { Id10147: 'yes' }) };
      const question = random.pick(PLAIN_NAMES);
      if (random() < ofPlain && (await agreeOn(question, answers))) {
        const [given, otherwise] = PLAIN[question] ?? [];
        const answer = answers[question] === given ? otherwise : given;
        changed[question] = answer;
        plain.set(number, { question, answer });
      } else changed[STORY] = [...changesIn(answers), number].join(' ');
      await save(changed);
      unsaved.delete(number);
      note('  saves', inShort(changed), `(change ${number})`);
      return changed;
    }

    const death = () => [...server.state.deaths.values()][0];
    /** The interviews that the server has: the open one, and those that count. */
    function onServer(): Answers[] {
      const { drafts, interviews } = server.state;
      return [
        ...[...drafts.values()].filter(({ status }) => status === 'draft'),
        ...[...interviews.values()].filter((sent) => sent.workflow_state !== 'history' && sent.outcome !== 'refused'),
      ].map((held) => JSON.parse(held.answers_json));
    }

    /** Cancels the death, or opens it again. */
    function supervise(): void {
      const found = death();
      if (!found || ['submitted', 'completed'].includes(found.state)) return;
      const reopened = onServer().length > 0 ? 'in_progress' : 'registered';
      const state = found.state === 'cancelled' ? reopened : 'cancelled';
      Object.assign(found, { state, updated_at: new Date().toISOString() });
      note('supervisor:', state);
    }

    const browser = await workInBrowser(server, PRACTICE.interviewer, async (decision) => {
      return (await askConsent(userId, rig.db(), decision)).envelope;
    });
    async function interviewInBrowser(): Promise<void> {
      const interview = await browser.open(death()?.death_id);
      if (!interview) return;
      if (refuses && interview.refuse && random() < 0.2) {
        takeBack();
        return random() < 0.5 ? interview.refuseOnNotice?.() : interview.refuse();
      }
      // A copy that was begun anew after a refusal, without any answer, tells nobody of that refusal.
      if (interview.submit && (looks === 'browser' || (refused === 0 && random() < 0.3))) {
        vi.advanceTimersByTime(60_000);
        const isSaved = random() < 0.7;
        note('browser looks', isSaved ? 'and saves' : '', inShort(interview.answers));
        return isSaved ? interview.save(interview.answers) : undefined;
      }
      if (looks === 'browser') return;
      note('browser opens', inShort(interview.answers));
      await change(interview.answers, interview.save, 0.7);
      if (!interview.submit || random() > 0.2) return;
      await interview.submit();
      note('  submits');
    }

    async function decide(
      db: StoreHandle,
      draftId: string,
      interview: LoadedInterview,
      decision: ConsentDecision,
      resumes = false,
    ) {
      const { envelope } = await askConsent(userId, db, decision, draftId);
      const config = await getConsentConfig(db, PLACE.projectId);
      if (!config) throw new Error('no notice');
      return (await recordDecision(userId, interview, draftId, envelope, config, resumes)).interview;
    }

    /** The respondent agrees, also after a refusal. */
    async function agree(db: StoreHandle, draftId: string, loaded: LoadedInterview): Promise<LoadedInterview> {
      const found = await checkConsent(userId, loaded, draftId);
      const { interview, state, heldRefusal } = found;
      if (found.refusalFetched) tell('refused elsewhere');
      if (found.answers?.Id10013 === 'no') return reopenAfterWhoNo(interview, draftId, []);
      const wasRefused = heldRefusal || (state.kind === 'ready' && state.decision === 'refused');
      return wasRefused || state.kind === 'ask' ? decide(db, draftId, interview, 'granted', wasRefused) : interview;
    }

    async function fillIn(phone: number, draftId: string, loaded: LoadedInterview): Promise<void> {
      const db = rig.db(phone);
      const interview = await agree(db, draftId, loaded);
      const store = createInterviewStore(interview, draftId, AT_WORK);
      const stored = await store.load(draftId);
      let answers = stored?.data ?? (await openedForm(startAnswers(interview, { decision: 'granted' })));
      if (refuses && stored && random() < 0.2) {
        takeBack();
        await decide(db, draftId, interview, 'refused');
        return completeRefusal(db, draftId);
      }
      const save = (data: Answers) =>
        store.save({ ...draftOf(interview, draftId, data), ...stored, data, updatedAt: new Date().toISOString() });
      if (looks === 'phone') return save({ ...answers, narr_language: 'english' });
      for (let more = random.below(4); more > 0; more -= 1) {
        if (random() < 0.8) await (random() < 0.8 ? interviewInBrowser() : synchronise(phone));
        answers = await change(answers, save);
      }
      if (random() > 0.6 || !(await store.load(draftId))) return;
      await markCompleted(db, draftId, COMPLETE);
      note('  completes');
      if (random() < 0.8) await synchronise(phone);
    }

    /** As it is, also one that was refused. */
    async function complete(phone: number, draftId: string, loaded: LoadedInterview): Promise<void> {
      if ((await checkConsent(userId, loaded, draftId)).refusalFetched) tell('refused elsewhere');
      await completeRefusal(rig.db(phone), draftId);
    }

    async function openForm(phone: number, params: InterviewParams, work = fillIn): Promise<void> {
      const db = rig.db(phone);
      const { draftId = random.uuid() } = params;
      const { told, elsewhere, blocked, interview } = await openInterview(db, account, draftId, params);
      expect(blocked).toBeUndefined();
      const { changedElsewhere, closedOnServer, caseGone } = interview ?? {};
      if (told || changedElsewhere || closedOnServer || caseGone) tell(told ?? { changedElsewhere, closedOnServer });
      if (elsewhere) return openForm(phone, { draftId, ...(elsewhere as InterviewParams) }, work);
      if (!interview) return;
      const answers = await readStoredAnswers(db, draftId);
      note(`phone ${phone} opens`, inShort(answers), rig.offline ? 'offline' : '');
      const isRefused = answers !== undefined && !holdsMoreThanRefusal(answers);
      if (!rig.offline && !breaks && !closedOnServer && !isRefused) {
        const newest = Math.max(refused, ...onServer().map((held) => last(changesIn(held))));
        // Who was told of the newer answers may open her own all the same.
        expect(Math.max(refused, excused, last(changesIn(answers)))).toBeGreaterThanOrEqual(newest);
      }
      const close = holdDraftOpen(draftId);
      await work(phone, draftId, interview).finally(close);
    }

    async function openCase(phone: number, route: { deathId?: string; clientDeathId?: string }): Promise<void> {
      const db = rig.db(phone);
      const found = await loadCase(userId, db, route);
      if (found.isConflict) tell('conflict');
      if (found.sentAs) return openCase(phone, { deathId: found.sentAs.death_id });
      if (random() < 0.2) await (random() < 0.5 ? interviewInBrowser() : synchronise(phone));
      const draft = await draftForCase(db, route);
      if (!canStart({ ...found, draft }) || draft?.completed) return;
      await openForm(phone, { ...route, projectId: PLACE.projectId, siteId: PLACE.siteId, draftId: draft?.id });
    }

    async function revise(phone: number, { draft_id: id }: SubmittedDraftSummary): Promise<void> {
      const db = rig.db(phone);
      const { state, refusal_code, original_outcome } = await beginRevision(userId, db, id);
      if (original_outcome === 'refused') return discardRevision(db, id);
      if (refusal_code === REVISION_OVERTAKEN) {
        tell(refusal_code);
        await renewRevision(userId, db, id);
      } else if (state === 'attention') await reopenRevision(db, id);
      const store = createRevisionDraftStore(db, id, PLACE.projectId);
      const draft = await store.load(id);
      if (!draft) throw new Error('no revision');
      note(`phone ${phone} revises`, inShort(draft.data));
      await change(draft.data, (data) => store.save({ ...draft, data, updatedAt: new Date().toISOString() }));
      await queueRevision(db, id, 'more_information', COMPLETE);
    }

    const submitted: SubmittedDraftSummary[][] = [];
    async function interviewsOn(phone: number): Promise<InterviewItem[]> {
      const db = rig.db(phone);
      const [drafts, registrations, cases, revisions, refusals] = await Promise.all([
        listDraftsNamed(db),
        listRegistrations(db),
        listCases(db),
        listLocalRevisions(db),
        sendRefusals(db),
      ]);
      if (!rig.offline) submitted[phone] = await fetchSubmittedRevisions(userId);
      const sources = { registrations, cases, revisions, refusals, submitted: submitted[phone] ?? [], onlineCases: [] };
      return buildInterviewItems({ ...sources, drafts: drafts.filter((draft) => !isSentCopy(draft)) });
    }

    /** The server didn't take it: the interviewer reads why, and sends it all the same or gives it up. */
    async function settle(phone: number, { lines, action, retryDemo: held, deletable }: InterviewItem): Promise<void> {
      const db = rig.db(phone);
      const texts = lines.map(({ text }) => text);
      if (texts.length === 0) return;
      expect(looks === 'browser' ? texts : []).toEqual([]);
      tell(texts);
      if (held && random() < 0.5) await retryHeldDraft(db, held.id);
      else if (deletable) expect(await deleteUnsentDraft(db, deletable.id)).toBe(true);
      else if (action?.type === 'registration') await discardRegistration(db, action.clientDeathId, true);
      else if (action?.type === 'revise') await discardRevision(db, action.source.draft_id);
    }

    async function press(phone: number, action: InterviewAction): Promise<void> {
      note(`phone ${phone}`, action.label);
      const { projectId } = PLACE;
      if (action.type === 'case') return openCase(phone, { deathId: action.deathId });
      if (action.type === 'registration') return openCase(phone, { clientDeathId: action.clientDeathId });
      if (action.type === 'revise') return rig.offline || looks === 'phone' ? undefined : revise(phone, action.source);
      const { id: draftId } = action.draft;
      if (action.type === 'reopen' && (await reopenCompletedDraft(rig.db(phone), userId, draftId)) !== 'reopened')
        return;
      return openForm(phone, { draftId, projectId });
    }

    async function workOnPhone(phone: number): Promise<void> {
      const items = await interviewsOn(phone);
      const held = items.find(({ retryDemo }) => retryDemo);
      if (held && random() < 0.3) return settle(phone, held);
      const actions = items.flatMap(({ action }) => action ?? []);
      if (actions.length > 0) return press(phone, random.pick(actions));
      if (unregistered && changes === 0) await openForm(phone, PLACE);
    }

    async function correctRegistration(phone: number): Promise<void> {
      const db = rig.db(phone);
      const queued = await getRegistration(db, clientDeathId);
      if (!queued) return;
      const fields = { ...queued.fields, remarks: `Correction ${changes}` };
      await queueRegistration(db, { ...PLACE, clientDeathId, fields });
      const draft = await draftForCase(db, { clientDeathId });
      note(`phone ${phone} corrects the registration`);
      if (!draft?.completed && random() < 0.6) await openForm(phone, { ...PLACE, clientDeathId, draftId: draft?.id });
    }

    async function synchronise(phone: number): Promise<void> {
      if (rig.offline) return;
      const db = rig.db(phone);
      const { revisionAttentionIds = [] } = await syncInterviewer(userId, db);
      const notices = [...(await historyNotices(db)), ...revisionAttentionIds];
      await dismissHistoryNotices(db);
      if (notices.length > 0) tell(notices);
      note(`phone ${phone} synchronises`, onServer().map(inShort));
    }

    /** Completes what is open, and settles what the server didn't take. */
    async function finish(phone: number): Promise<void> {
      vi.advanceTimersByTime(60_000);
      await synchronise(phone);
      for (const item of await interviewsOn(phone)) {
        const { action } = item;
        const isOpen = action?.type === 'resume' && !isClosedOnServer(action.draft);
        if (isOpen) await openForm(phone, { draftId: action.draft.id, projectId: PLACE.projectId }, complete);
        else if (item.kind === 'drafts' || item.kind === 'revisions') await settle(phone, item);
      }
      await synchronise(phone);
    }

    try {
      for (const phone of everyPhone) await syncInterviewer(userId, rig.db(phone));
      if (!unregistered) await queueRegistration(rig.db(), { ...PLACE, clientDeathId, fields: DECEASED });
      if (random() < 0.8) await synchronise(0);
      for (let step = 0; step < STEPS; step += 1) {
        // Whoever is told of a later correction would be taken to know of an earlier loss too.
        if (death()?.state === 'submitted' && random() < 0.4) break;
        vi.advanceTimersByTime(60_000);
        const phone = random.pick(everyPhone);
        rig.offline = random() < offline;
        rig.losesReplies = !!looks && random() < 0.5;
        if (cancels && random() < 0.25) supervise();
        const work = random.pick([workOnPhone, workOnPhone, correctRegistration, synchronise, interviewInBrowser]);
        const isOffline = rig.offline || rig.losesReplies;
        // Without a connection, what was begun elsewhere can't be opened.
        if (breaks) await rig.underFaults(() => work(phone));
        else {
          await work(phone).catch((error) => {
            const isUnreachable = error instanceof TypeError || error instanceof StaleRefusalError;
            if (!isOffline || !isUnreachable) throw error;
          });
        }
      }
      rig.offline = false;
      rig.losesReplies = false;
      if (death()?.state === 'cancelled') supervise();
      const countLeft = () => Promise.all(everyPhone.map((phone) => countUnsentWork(rig.db(phone))));
      let round = 0;
      do {
        for (const phone of everyPhone) await finish(phone);
        round += 1;
      } while (round < MOST_ROUNDS && (await countLeft()).some(Boolean));
      note('in the end', onServer().map(inShort));
      expect(server.state.deaths.size).toBe(unregistered ? 0 : 1);
      const [interview, ...others] = onServer();
      expect(others).toEqual([]);
      const story = changesIn(interview);
      expect(story.filter((number) => number <= refused)).toEqual([]);
      const due = Array.from({ length: changes - excused }, (__, index) => excused + index + 1);
      const isLost = (number: number) => !story.includes(number) && !plain.has(number) && !unsaved.has(number);
      expect(due.filter(isLost)).toEqual([]);
      for (const name of PLAIN_NAMES) {
        const asked = due.filter((number) => plain.get(number)?.question === name);
        const lastWord = asked.findLastIndex((number) => !unsaved.has(number));
        if (lastWord < 0) continue;
        expect(asked.slice(lastWord).map((number) => plain.get(number)?.answer)).toContain(interview?.[name]);
      }
      expect(await countLeft()).toEqual(everyPhone.map(() => 0));
      const isFinished = ![...server.state.drafts.values()].some(({ status }) => status === 'draft');
      for (const phone of interview && isFinished ? everyPhone : []) {
        await synchronise(phone);
        expect((await interviewsOn(phone)).filter(({ kind }) => kind !== 'sent')).toEqual([]);
      }
    } catch (cause) {
      throw new Error(`What happened:\n${diary.join('\n')}`, { cause });
    } finally {
      await rig.end();
    }
  });
});
