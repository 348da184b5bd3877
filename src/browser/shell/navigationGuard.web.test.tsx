import { guardHistorySteps } from './historySteps';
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
  let text = '';
  const remove = registerNavigationGuard({ isDirty: () => true, save, work: () => text });
  onTestFinished(remove);
  return { left, remove, type: () => (text += 'a'), leave: (to: string) => guardedNavigate(() => left.push(to)) };
}

const browserAsks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

test('the first held leave is the one that happens; nothing asks again but for a later change', () => {
  const { left, leave, type } = editPage();
  leave('home');
  leave('coding');
  expect([left, browserAsks()]).toEqual([[], true]);
  leavePage();
  leave('settings');
  expect([left, browserAsks()]).toEqual([['home', 'settings'], false]);
  withdrawLeave();
  expect(browserAsks()).toBe(true);

  leave('data');
  leavePage();
  expect(browserAsks()).toBe(false);
  type();
  leave('statistics');
  expect([left, browserAsks()]).toEqual([['home', 'settings', 'data'], true]);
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

test('in a browser without the Navigation API only a step to another page asks', async () => {
  history.replaceState({ id: 'home' }, '', '/');
  history.pushState({ id: 'interview', preview: false }, '', '/interview');
  guardHistorySteps();
  window.dispatchEvent(new Event('click'));
  history.pushState({ id: 'interview', preview: true }, '', '/interview');
  editPage();
  const back = async () => {
    const done = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true, capture: true }));
    history.back();
    await done;
    return leaveDialogOpen();
  };
  expect([await back(), history.state.preview]).toEqual([false, false]);
  expect([await back(), location.pathname]).toEqual([true, '/interview']);
});
