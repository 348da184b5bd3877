/*
 * Follows the data management page for a manager, a viewer and an interviewer. Its main idea is
 * agreement: the number on a card, the total of the list and the rows of an export are compared
 * again and again while filters, sorting and paging change. The second test works through three
 * upstream changes with one decision each, so its steps depend on their order and on the list
 * getting shorter. The tests for managers reset the practice server before signing in, which gives
 * the counts a known start.
 */
import { PRACTICE } from '../../practice-server/accounts';
import { accessibilityFaults, expect, field, press, signIn, test } from './browser';
import {
  cardCount,
  changeList,
  download,
  exportOf,
  filterBy,
  listTotal,
  openPanel,
  pressCard,
  search,
  settled,
  submissions,
  tick,
} from './managing';

test('a manager filters, sorts and pages; cards, table and exports agree, also after a reload', async ({
  page,
  practice,
}) => {
  await practice.reset(300);
  await signIn(page, PRACTICE.dataManager, '/data');
  await settled(page);
  const all = await cardCount(page, 'Total');
  expect(await listTotal(page)).toBe(all);

  await tick(page, 'RIVER');
  await tick(page, 'HILLS');
  await filterBy(page, 'Sex', 'Female');
  const total = await listTotal(page);
  // Without this check, filters that do nothing would pass, since the card and the list would
  // still agree with each other.
  expect(total).toBeLessThan(all);
  expect(await cardCount(page, 'Total')).toBe(total);
  const exported = await exportOf(page, 'Submissions');
  expect(exported).toHaveLength(total);
  // Comparing sets of pairs shows two things at once: both projects are present in the export, and
  // no other project or sex slipped in.
  expect(new Set(exported.map(({ project_id, sex }) => `${project_id} ${sex}`))).toEqual(
    new Set(['RIVER female', 'HILLS female']),
  );
  const coded = await cardCount(page, 'Coded');
  expect(await exportOf(page, 'Coded causes of death')).toHaveLength(coded);

  await pressCard(page, 'Coded');
  expect(await listTotal(page)).toBe(coded);
  await filterBy(page, 'SmartVA', 'Available');
  for (const name of ['SmartVA input', 'SmartVA results', 'SmartVA likelihoods']) {
    // The name is passed as the message, so that a failure tells which of the three exports
    // differs.
    expect(await exportOf(page, name), name).toHaveLength(await listTotal(page));
  }
  await openPanel(page, 'Columns');
  await page.getByRole('checkbox', { name: 'Attachments' }).click();
  expect(await accessibilityFaults(page)).toEqual([]);

  // The three presses must follow one another, each through changeList: sort, then ten rows a
  // page, then the second page. That is why positions 10 to 19 of the sorted ids are expected
  // below.
  for (const name of ['Sort by VA form ID', '10', 'Next']) await changeList(page, () => press(page, name));
  const ids = (await exportOf(page, 'Submissions')).map(({ va_form_id }) => va_form_id ?? '');
  // The ids are sorted here, so the check does not rely on the order of the export. Numeric
  // comparison puts an id ending in 9 before one ending in 10, where plain text order would
  // reverse them.
  await expect(submissions(page)).toContainText(
    ids.sort(new Intl.Collator('en', { numeric: true }).compare).slice(10, 20),
  );
  const rows = await submissions(page).allTextContents();
  await page.reload();
  await expect(submissions(page)).toHaveText(rows);
  await expect(page.getByRole('columnheader', { name: 'Attachments' })).toBeVisible();

  // The last row is opened because coming back to it tests both the mark on the row and the scroll
  // position.
  await submissions(page)
    .last()
    .getByRole('button', { name: /^View / })
    .click();
  await expect(page).toHaveURL(/\/workspace\?mode=view/);
  await page.goBack();
  await expect(submissions(page).last()).toHaveAttribute('aria-current', 'true');
  await expect(submissions(page).last()).toBeInViewport();

  await changeList(page, () => press(page, 'Clear filters'));
  await page.getByRole('tab', { name: 'Overview' }).press('ArrowRight');
  await expect(page.getByRole('tab', { name: 'Causes' })).toBeFocused();
  const summary = page.getByText(/^\d+ coded deaths · WHO 2022/);
  // parseInt stops at the first character that is not a digit, so "12 coded deaths" gives 12.
  const matched = Number.parseInt((await summary.textContent()) ?? '', 10);
  // Rows of the export without a cause are left out before counting, as they would make it longer
  // than the number in the summary.
  expect((await download(page, 'Export CSV')).filter(({ cause }) => cause)).toHaveLength(matched);
  await page
    .getByRole('button', { name: /^Expand / })
    .first()
    .click();
  expect(await accessibilityFaults(page)).toEqual([]);
  // The digits are typed one at a time into the date field, month first: 01, 02, 2001 becomes
  // 2001-01-02.
  await page.getByLabel('From date').pressSequentially('01022001');
  await expect(summary).toContainText('2001-01-02 → …');
});

test('a manager decides on changes from ODK, and tries again after a failure', async ({ page, practice }) => {
  await practice.reset(40);
  await signIn(page, PRACTICE.dataManager, '/data');
  await settled(page);
  await pressCard(page, 'Upstream changed');
  await expect(submissions(page)).toHaveCount(3);
  // A locator is looked up afresh at each use. Once the first form has left the list, the same
  // constant points at the next one, which the second decision relies on.
  const viewChanges = page.getByRole('button', { name: /^View changes / }).first();
  // The id is the last word of the button's label. It has to be read now, because the row is gone
  // after the decision.
  const formId = (await viewChanges.getAttribute('aria-label'))?.split(' ').at(-1) ?? '';

  await viewChanges.click();
  const changes = page.getByRole('dialog', { name: 'Changes from ODK' });
  await expect(changes.getByRole('table', { name: 'Data changes', exact: true })).toContainText(
    'The family rang later',
  );
  // A decision takes two presses: the first shows what will happen, the second sends it. The 503
  // meets the first sending, and after the alert both presses are needed again.
  await practice.misbehave({ path: '*/accept-upstream-change', status: 503 });
  await press(page, 'Accept and recode');
  await expect(page.getByText(`Form ${formId} will use the new ODK data.`)).toBeVisible();
  await press(page, 'Accept and recode');
  await expect(changes.getByRole('alert')).toBeVisible();
  await press(page, 'Accept and recode');
  await press(page, 'Accept and recode');
  await expect(page.getByText('Accepted. The case goes back for coding.')).toBeVisible();
  await expect(submissions(page)).toHaveCount(2);

  await viewChanges.click();
  await press(page, 'Keep current decision');
  await press(page, 'Keep current decision');
  await expect(submissions(page)).toHaveCount(1);
  // The last of the three changes is settled by cancelling its request, which takes the list from
  // one row to none.
  await press(page, /^Cancel request /);
  await press(page, 'Cancel request');
  await expect(page.getByText('No submissions match these filters.')).toBeVisible();

  // Pressing the card a second time lifts its filter. The accepted form no longer counts as
  // changed, so the search would not find it otherwise.
  await pressCard(page, 'Upstream changed');
  // The new answers are a new version, whose number ends the form id.
  await search(page, formId.replace(/\d+$/, ''));
  await expect(submissions(page)).toHaveText([/SmartVA queue|Ready for coding/]);
});

test('a viewer reads the list without names, also on a phone; an interviewer gets nothing', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 });
  await signIn(page, PRACTICE.viewer, '/data?tab=causes');
  await expect(field(page, 'Search by masked form ID')).toBeVisible();
  // The absence check below would also pass on a page that is still empty, so a list item must be
  // there first.
  await expect(page.getByRole('listitem').first()).toBeVisible();
  await expect(page.getByText(/Coded by|Export my records|Namuna/)).toHaveCount(0);
  expect(await accessibilityFaults(page)).toEqual([]);

  await signIn(page, PRACTICE.interviewer, '/data');
  await expect(page.getByText("This page is for data managers and viewers of a project's data.")).toBeVisible();
  // page.request sends the cookies of the signed-in browser. The server itself must refuse the
  // interviewer, whatever the screen shows.
  const exported = await page.request.get('/api/v1/data-management/submissions/export.csv');
  expect(exported.status()).toBe(403);
});
