/*
 * Takes cases from the queues of a coder and a reviewer and gives them back. Going back from a
 * case does not release it: glance merely returns to the queue, and releaseCase adds the release
 * and its confirmation there. Cases that are only viewed need glance alone. The coder's histories
 * are also read without a network and after scrolling.
 */
import type { Page } from '@playwright/test';
import { PRACTICE } from '../../practice-server/accounts';
import { back, choose, expect, press, setNetwork, signIn, test } from './phone';
import { openQueue } from './reading';

const { flat, gated } = PRACTICE.projects;

const pressFirst = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click();

/** Sees the case open, and returns to the queue. */
async function glance(page: Page): Promise<void> {
  await expect(page.getByTestId('case-summary')).toBeVisible();
  await back(page);
}

async function releaseCase(page: Page, confirmation: RegExp): Promise<void> {
  await glance(page);
  await press(page, 'Release case');
  // Confirms the question that the first press raised. Names are matched exactly, so this does not
  // hit "Release case".
  await press(page, 'Release');
  await expect(page.getByText(confirmation)).toBeVisible();
}

test('a coder takes a random case, a chosen one and one to recode; the history stays without a network', async ({
  page,
}) => {
  await openQueue(page, PRACTICE.coder, gated.name);
  await press(page, 'Start a random case');
  await releaseCase(page, /^Coding case released/);

  await press(page, /^Project: /);
  await choose(page, flat.name);
  await pressFirst(page, 'Pick case');
  await releaseCase(page, /^Coding case released/);

  await choose(page, 'My coded cases');
  await pressFirst(page, 'Recode');
  await releaseCase(page, /^Coding case released/);
  await expect(page.getByRole('button', { name: 'Recode', exact: true }).first()).toBeEnabled();

  await choose(page, 'Available');
  await expect(page.getByRole('button', { name: 'Pick case' }).first()).toBeEnabled();
  // The history was opened with a network above, so the phone has a copy to show. From that copy
  // the details of a case can be copied, but no case can be opened, hence no "View case".
  await setNetwork(page, 'offline');
  await choose(page, 'My coded cases');
  await expect(page.getByTestId('cached-coding-history')).toBeVisible();
  await expect(page.getByRole('button', { name: /^Copy details of Case/ }).first()).toBeVisible();
  await expect(page.getByRole('button', { name: 'View case' })).toHaveCount(0);
});

test('a reviewer takes and releases a case, and reads a reviewed one', async ({ page }) => {
  await signIn(page, PRACTICE.reviewer, flat);
  await expect(page.getByRole('button', { name: 'VA Review' })).toBeVisible();
  await expect(page.getByText(/not on this phone/)).toBeHidden();
  await press(page, 'VA Review');
  await pressFirst(page, 'Review case');
  await expect(page.getByRole('button', { name: /^Coder's cause of death: \w{4}/ })).toBeVisible();
  await releaseCase(page, /^Review case released/);

  await choose(page, 'My reviewed cases');
  await pressFirst(page, 'View case');
  await expect(page.getByText('Reviewer final', { exact: true })).toBeVisible();
  await glance(page);
  await expect(page.getByRole('heading', { name: 'Review queue' })).toBeVisible();
});

test('a coder who has read a case goes on in the history where it stands', async ({ page, practice }) => {
  // The usual reset to 3 deaths would make a short history; 60 give one that is long enough to
  // scroll.
  await practice.reset(60);
  await openQueue(page, PRACTICE.coder, flat.name);
  await choose(page, 'My coded cases');
  // Counted from zero, so this is the fifth button. The locator searches anew at each use and
  // finds the one in the same place after the return.
  const button = page.getByRole('button', { name: 'View case' }).nth(4);
  await button.click();
  await glance(page);
  await expect(button).toBeEnabled();
  // This expectation does not scroll by itself, unlike a click, so it fails if the list has jumped
  // back to its top.
  await expect(button).toBeInViewport();
});
