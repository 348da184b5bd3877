// Whom the monkey plays: where each begins, and which controls lead back to that person's work.
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { addCondition, openCauseOfDeath, pickCause } from './coding';
import { completeInterview, registerDeath } from './interviewing';
import { codeOnPhone, holdStandaloneInterview, localCase, openLocalCases, openPendingCase } from './offlineCoding';
import { press, setNetwork, setUpStandalone, signIn } from './phone';
import { openQueue } from './reading';
import { openSettings } from './settings';
import { decide, openCase, openRevision, select } from './supervising';

export interface Role {
  /** Without one there is no server, and only a colleague signs in beside the phone's own account. */
  account?: { email: string };
  /** In `npm test`. With none, the role is left to the long runs. */
  steps: number;
  begin(page: Page): Promise<void>;
  /** Seldom has a network, which would take the cases off the phone. */
  isRemote?: true;
  /** What lies too deep for chance, and a control of the screen where it begins. */
  choresFrom?: RegExp;
  chores?: Record<string, (page: Page) => Promise<void>>;
  /** The screens of the role's work, which the monkey seldom leaves, and the controls that lead there, the last first. */
  work?: { screens: RegExp; way: readonly string[]; leadsOn?: RegExp };
}

const { interviewer, coder, reviewer, supervisor, surveyor, interviewerAndCoder, projects, supervised } = PRACTICE;

const IN_CASE = /^(Use (the selected code|complete expression|this code|DORIS result)|Process current|Save |Revise$)/;
const CODING = {
  screens: /^\/workspace/,
  way: ['Resume case', 'Pick case', 'Start a random case', 'Recode', 'View case', 'Code'],
  leadsOn: IN_CASE,
};

async function takeCase(page: Page, button: string): Promise<void> {
  await page.getByRole('button', { name: button }).first().click();
  await page.getByTestId('case-summary').waitFor();
}

/** From any screen with tabs into a case that has not been sent. */
async function holdLocalCase(page: Page): Promise<void> {
  await setNetwork(page, 'offline');
  await registerDeath(page);
  await completeInterview(page);
  await openLocalCases(page);
  await localCase(page, 'Not coded').first().click();
}

export const ROLES: Readonly<Record<string, Role>> = {
  interviewer: { account: interviewer, steps: 50, begin: (page) => signIn(page, interviewer) },
  coder: {
    account: coder,
    steps: 30,
    async begin(page) {
      await openQueue(page, coder, projects.flat.name);
      await takeCase(page, 'Pick case');
      await openCauseOfDeath(page);
    },
    work: CODING,
  },
  simpleCoder: {
    account: coder,
    steps: 0,
    async begin(page) {
      await openQueue(page, coder, projects.gated.name);
      await takeCase(page, 'Start a random case');
      await openCauseOfDeath(page);
    },
    work: CODING,
    choresFrom: /^Show section names$/,
    chores: {
      async 'names both causes'(page) {
        await openCauseOfDeath(page);
        await pickCause(page, 'Immediate cause', 'pneumonia', 'J18.9');
        await pickCause(page, 'Underlying cause', 'cholera', 'A00.9');
      },
    },
  },
  reviewer: {
    account: reviewer,
    steps: 15,
    async begin(page) {
      await openQueue(page, reviewer, projects.tree.name, 'Review');
      await takeCase(page, 'Review case');
    },
    work: { screens: /^\/workspace/, way: ['Resume case', 'Review case', 'View case', 'Review'], leadsOn: IN_CASE },
  },
  supervisor: {
    account: supervisor,
    steps: 15,
    begin: (page) => signIn(page, supervisor, projects.tree),
    work: {
      screens: /^\/(supervis|register)/,
      way: ['Interview supervision.*'],
      leadsOn: /^(View details|Edit |Choose interview|Reopen for|Save$)/,
    },
    choresFrom: /^Total in scope/,
    chores: {
      async 'opens a correction'(page) {
        await select(page, 'Total in scope');
        await openCase(page, supervised.submitted);
        await press(page, 'Edit interview');
      },
      async 'cancels a case'(page) {
        await select(page, 'Total in scope');
        await decide(page, supervised.overdue, 'Cancel case', 'Died outside the survey area');
      },
    },
  },
  reviser: {
    account: surveyor,
    steps: 0,
    async begin(page) {
      await signIn(page, surveyor, projects.tree);
      await openRevision(page, supervised.submitted);
    },
    work: { screens: /^\/revision/, way: ['Revise.*', 'Interviews'], leadsOn: /^(Use when|Correct |Add more)/ },
  },
  settings: {
    account: interviewerAndCoder,
    steps: 15,
    async begin(page) {
      await signIn(page, interviewerAndCoder);
      await openSettings(page);
    },
    work: {
      screens: /^\/(settings|profile-access|open-source|engine-check|offline-profile|doris-demo)/,
      way: ['Settings', 'Account.*'],
    },
  },
  standalone: {
    steps: 15,
    async begin(page) {
      await setUpStandalone(page);
      await holdStandaloneInterview(page);
      await openPendingCase(page);
      await codeOnPhone(page);
      await localCase(page, 'Coded').click();
    },
    work: {
      screens: /^\/offline-coding/,
      way: ['Code', 'View', '(Pending coding|Coded) \\([1-9]\\)'],
      leadsOn: IN_CASE,
    },
  },
  selfCoder: {
    account: interviewerAndCoder,
    steps: 0,
    async begin(page) {
      await signIn(page, interviewerAndCoder);
      await page.getByTestId('home-counts').waitFor();
      await holdLocalCase(page);
      await codeOnPhone(page);
      await localCase(page, 'Coded').click();
    },
    isRemote: true,
    choresFrom: /^Local cases$/,
    chores: { 'holds another interview': holdLocalCase },
    work: { screens: /^\/offline-coding/, way: ['Local cases', 'Code'], leadsOn: IN_CASE },
  },
};

const CAUSES = ['CA40.Z', 'BA41.Z', '1B10.Z'];

/** On a certificate in any state: one more condition, DORIS's cause, and perhaps the save. */
export async function codeCase(page: Page, chance: number, saves: boolean): Promise<void> {
  const code = CAUSES[Math.floor(chance * CAUSES.length)] ?? '';
  await addCondition(page, 'Part I line 1', code, code);
  await press(page, 'Process current certificate');
  await press(page, /^Use DORIS result/);
  if (saves) await press(page, /^Save (Step 1|final COD|cause of death)$/);
}
