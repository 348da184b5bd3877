/*
 * Takes supervisors and a surveyor through decisions, corrections and revisions on the phone, and
 * compares the result with the practice server's records. The steps go through the case cards, and
 * interviewsOf then reads what the server holds. Within a test the order counts: a case that was
 * flagged, renamed or revised is taken up again further down in that state.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { back, choose, expect, field, PIN, press, restart, setNetwork, signIn, test, typePin } from './phone';
import {
  caseCards,
  chooseReason,
  completeRevision,
  decide,
  familyName,
  interviewsOf,
  openCase,
  openRevision,
  select,
} from './supervising';

const { supervised, projects } = PRACTICE;

test('a supervisor decides about flags, duplicates, a withdrawal and two interviews', async ({ page, practice }) => {
  await signIn(page, PRACTICE.supervisor, projects.tree);
  // The two flags are decided in opposite ways, and both cases return below: the confirmed one is
  // reopened, the rejected one is marked as a duplicate.
  await decide(page, supervised.cancelFlag, 'Confirm flag');
  await decide(page, supervised.reportedTwice, 'Reject flag');
  await openCase(page, supervised.twoInterviews);
  await choose(page, 'More complete');
  await press(page, 'Choose interview');
  await expect(page.getByText('Nothing waiting for your decision.')).toBeVisible();
  // The first interview goes into history and the chosen one on to coding. The arrays must have
  // the same length, so both interviews still exist.
  expect(await interviewsOf(practice, supervised.twoInterviews)).toMatchObject([
    { workflow_state: 'history' },
    { workflow_state: 'ready_for_coding' },
  ]);

  // The queue of decisions is empty by now, so the cases are looked up in the full list.
  await select(page, 'Total in scope');
  // This form asks for a choice instead of a text, hence the function. The radio bears the same
  // name as the card because the death was reported twice under one name.
  await decide(page, supervised.reportedTwice, 'Mark duplicate', (card) =>
    card.getByRole('radio', { name: supervised.reportedTwice }).click(),
  );
  await decide(page, supervised.cancelFlag, 'Reopen', 'Flagged by mistake');
  await decide(page, supervised.overdue, 'Cancel case', 'Died outside the survey area');
  await decide(page, supervised.withdrawn, 'Undo withdrawal', 'Recorded on the wrong case');
  await expect(page.getByText(/^Consent withdrawn/)).toBeHidden();
  await select(page, 'Cancelled');
  // An array demands exactly as many cards as it has entries. One card means that the case
  // reopened above has left the cancelled ones.
  await expect(caseCards(page)).toHaveText([new RegExp(supervised.overdue)]);

  await openCase(page, supervised.overdue);
  await expect(page.getByText(/^Remarks: The family is away/)).toBeVisible();
  await back(page);
  await select(page, 'Duplicate');
  await expect(caseCards(page)).toHaveText([new RegExp(supervised.reportedTwice)]);
});

test('a supervisor corrects a death and an interview, also across maintenance', async ({ page, practice }) => {
  await signIn(page, PRACTICE.supervisor, projects.tree);
  await openCase(page, supervised.cancelFlag);
  await press(page, 'Edit death report');
  await field(page, 'Name of the deceased').fill('Bhola Misal');
  await press(page, 'Save');
  // From here on the case is found by its new name; the old one no longer fits its card.
  await expect(caseCards(page, 'Bhola Misal')).toContainText(`Last edited by ${PRACTICE.supervisor.name}`);

  await select(page, 'Total in scope');
  await openCase(page, supervised.submitted);
  await press(page, 'Edit interview');
  await familyName(page).fill('Misal');
  // Blocked after the interview was opened and changed but before it is completed, so it is the
  // sending that meets the refusal.
  await practice.change('users', PRACTICE.supervisor.userId, { access_blocked: true });
  await completeRevision(page);
  // The phone has asked for its access again by the time this shows.
  await expect(page.getByText(/^Retry revision/)).toBeVisible();
  await practice.change('users', PRACTICE.supervisor.userId, { access_blocked: false });
  // "Try again" leads back to the form with the change still in it, and "Complete" sends it once
  // more.
  await press(page, 'Try again');
  await press(page, 'Complete');
  await expect(caseCards(page, 'Bhola Misal')).toBeVisible();
  // One entry in the array: the correction went into the existing interview and did not create a
  // second one.
  expect(await interviewsOf(practice, supervised.submitted)).toMatchObject([{ answers: { Id10018: 'Misal' } }]);
});

test('a revision without a network outlasts a kill and is sent once; a refused one says why', async ({
  page,
  practice,
}) => {
  await signIn(page, PRACTICE.surveyor, projects.tree);
  await openRevision(page, supervised.coded);
  await chooseReason(page, 'Add more information');
  await familyName(page).fill('Namuna');
  // This revision is left unfinished and a second one is begun, so two wait on the phone when it
  // is restarted.
  await back(page);
  await openRevision(page, supervised.submitted);
  await chooseReason(page, 'Add more information');
  await setNetwork(page, 'offline');
  await familyName(page).fill('Misal');
  // Going to the background and back makes the app store what was typed. The "Saved" mark is
  // awaited before the restart, which could otherwise come before the writing is done.
  await page.evaluate(() => window.phone.background());
  await page.evaluate(() => window.phone.foreground());
  await expect(page.getByRole('img', { name: 'Saved' })).toBeVisible();

  await restart(page);
  await press(page, new RegExp(`^${PRACTICE.surveyor.name}`));
  await typePin(page, PIN);
  await press(page, 'Unlock');
  await press(page, 'Not now');
  // Both revisions are taken up again with another reason than at first and completed offline, so
  // they leave together when the network returns.
  for (const deceased of [supervised.submitted, supervised.coded]) {
    await openRevision(page, deceased);
    await chooseReason(page, 'Correct an interviewer entry');
    await completeRevision(page);
  }
  await setNetwork(page, 'online');
  // The refusal concerns the interview that is already coded. The reason must also be shown inside
  // that revision when it is opened again.
  await expect(page.getByText(/^This interview is locked/)).toBeVisible({ timeout: 15_000 });
  await openRevision(page, supervised.coded);
  await expect(page.getByRole('alert').filter({ hasText: /^This interview is locked/ })).toBeVisible();
  // Exactly two versions: the empty object matches the first whatever it holds, and the second is
  // the revision, sent once. Its code belongs to the reason chosen after the restart, not to "Add
  // more information".
  expect(await interviewsOf(practice, supervised.submitted)).toMatchObject([
    { answers: { Id10018: 'Misal' }, versions: [{}, { reason_code: 'interviewer_correction' }] },
  ]);
});
