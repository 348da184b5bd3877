import {
  guardedNavigate,
  holdLinkClick,
  leaveDialogOpen,
  leavePage,
  registerNavigationGuard,
  saveAndLeave,
  stayOnPage,
  withdrawLeave,
} from './navigationGuard';

function editPage(save: () => Promise<boolean> = async () => true) {
  const left: string[] = [];
  const remove = registerNavigationGuard({ isDirty: () => true, save });
  onTestFinished(remove);
  return { left, remove, leave: (to: string) => guardedNavigate(() => left.push(to)) };
}

const browserAsks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

test('the first held leave is the one that happens; after it nothing asks until the leave is called off', () => {
  const { left, leave } = editPage();
  leave('home');
  leave('coding');
  expect([left, browserAsks()]).toEqual([[], true]);
  leavePage();
  leave('settings');
  expect([left, browserAsks()]).toEqual([['home', 'settings'], false]);
  withdrawLeave();
  expect(browserAsks()).toBe(true);
});

test.each([
  ['works', true, false, ['home']],
  ['fails', false, false, []],
  ['works after the user chose to stay', true, true, []],
])('a save that %s', async (_, saved, stays, expected) => {
  const { left, leave } = editPage(async () => saved);
  leave('home');
  const leaving = saveAndLeave();
  if (stays) stayOnPage();
  await leaving;
  expect([left, leaveDialogOpen()]).toEqual([expected, false]);
});

test('a link opened in a new tab passes, and the dialog goes with its page', () => {
  const { remove } = editPage();
  const click = (keys: object) => holdLinkClick({ ...keys, preventDefault() {} }, '/help');
  expect([click({ ctrlKey: true }), click({}), leaveDialogOpen()]).toEqual([false, true, true]);
  remove();
  expect([leaveDialogOpen(), browserAsks()]).toEqual([false, false]);
});
