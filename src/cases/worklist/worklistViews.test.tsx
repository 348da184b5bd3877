import { render, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { setUiLocale } from '../../language/i18n';
import { shown } from '../../platform/dialogs.node';
import { CaseCard } from '../caseCard';
import { ChoiceSheet } from '../fields/pickers';
import { HomeView, type HomeViewProps } from './HomeView';
import { InterviewsView, type InterviewsViewProps } from './InterviewsView';
import type { InterviewItem, NamedDraft } from './interviewList';

const user = userEvent.setup({ pointerEventsCheck: 0 });
const press = (name: string | RegExp) => user.click(screen.getByRole('button', { name }));

beforeEach(() => void setUiLocale('en'));

const item = (key: string, change: Partial<InterviewItem> = {}): InterviewItem => ({
  ...{
    key,
    kind: 'todo',
    title: `Name of ${key}`,
    lines: [],
    search: [key],
    badge: { label: 'To do', tone: 'accent' },
  },
  ...change,
});

function home(change: Partial<HomeViewProps>) {
  const calls: string[] = [];
  const call = (name: string) => () => void calls.push(name);
  const props: HomeViewProps = {
    ...{ loaded: true, offline: false, busy: false, canStart: true, startClosed: false, unsent: 0 },
    summary: { inProgress: [], needVisit: 0, drafts: 0 },
    ...{ onResume: ({ key }) => void calls.push(key), onStart: call('start'), onSend: call('send') },
    ...change,
  };
  const { unmount } = render(<HomeView {...props} />);
  return { calls, unmount };
}
const isDisabled = (name: string) => screen.getByRole('button', { name }).getAttribute('aria-disabled') === 'true';

test('the home leads to the next step, and to sending when something waits', async () => {
  const summary = { inProgress: [item('new'), item('old')], needVisit: 3, drafts: 2, hasHeld: true };
  const { calls, unmount } = home({
    summary,
    unsent: 0,
    unsentFiles: 2,
    startClosed: true,
    onViewTodo: () => {},
    onViewDrafts: () => {},
  });
  screen.getByText('Attached files also waiting: 2');
  screen.getByText('Name of new');
  screen.getByText('2 drafts in progress');
  screen.getByRole('button', { name: '3 To do. View' });
  screen.getByRole('button', { name: '2 Drafts. Needs attention. View' });
  expect(isDisabled('New interview')).toBe(true);
  await press('Resume draft');
  await press('Send now');
  expect(calls).toEqual(['new', 'send']);
  unmount();

  // Not counted yet: sending must not be missing.
  home({ unsent: undefined }).unmount();
  const nothing = home({ canStart: false });
  expect(screen.queryByTestId('home-counts')).toBeNull();
  expect(screen.queryByTestId('home-send-now')).toBeNull();
  expect(isDisabled('Start an interview')).toBe(true);
  nothing.unmount();

  home({ unsent: 1, offline: true });
  expect(isDisabled('Send now')).toBe(true);
  screen.getByTestId('home-send-offline');
});

function list(change: Partial<InterviewsViewProps>) {
  const props: InterviewsViewProps = {
    ...{ loaded: true, offline: false, canRegister: true, refreshing: false, busy: false, canRefresh: true },
    ...{ items: [], hasMore: false, loadingMore: false, loadFailed: false, onAction: vi.fn(), onRetryDemo: vi.fn() },
    ...{ onRegister: vi.fn(), onRefresh: vi.fn(), onLoadMore: vi.fn() },
    ...change,
  };
  const draw = (next: Partial<InterviewsViewProps> = {}) => (
    <SafeAreaProvider>
      <InterviewsView {...props} {...next} />
    </SafeAreaProvider>
  );
  const { rerender } = render(draw());
  return { ...props, change: (next: Partial<InterviewsViewProps>) => rerender(draw(next)) };
}
const cards = () =>
  screen.queryAllByTestId(/^interview-/).map((card) => card.dataset.testid?.slice('interview-'.length));

test('the list shows what was asked for: by filter, by search, by a new route', async () => {
  const items = [item('draft', { kind: 'drafts' }), item('radha'), item('mary'), item('sent', { kind: 'sent' })];
  const { change } = list({ items, initialFilter: 'sent' });
  expect(cards()).toEqual(['sent']);
  await user.click(screen.getByRole('tab', { name: 'More', selected: true }));
  await press('All');
  expect(cards()).toHaveLength(4);
  const todo = screen.getByRole('tab', { name: 'To do 2' });
  await user.click(todo);
  await user.type(screen.getByLabelText('Search interviews'), 'mar');
  expect(cards()).toEqual(['mary']);
  await user.click(todo);
  change({ initialFilter: 'drafts' });
  screen.getByText('No interviews match your search.');
});

test('an empty list says how to fill it', () => {
  const { change } = list({});
  screen.getByRole('button', { name: 'Register a death' });
  screen.getByRole('button', { name: 'Refresh' });
  change({ offline: true, canRegister: false });
  screen.getByText('Connect to the internet and tap Refresh to load your cases.');
  expect(isDisabled('Refresh')).toBe(true);
  change({ loaded: false });
  screen.getByTestId('state-loading');
});

test('the card opens the death that an interview is about, its buttons do what they say', async () => {
  const source = {
    draft_id: 'd',
    project_id: 'P',
    site_id: 'S',
    va_sid: 'v',
    death_id: 'death',
    status: 'submitted',
  } as const;
  const revise = { type: 'revise', label: 'Revise', source } as const;
  const { onAction } = list({ items: [item('one', { action: revise })] });
  await press('Revise');
  expect(onAction).toHaveBeenLastCalledWith(revise);
  await user.click(screen.getByTestId('open-one'));
  expect(onAction).toHaveBeenLastCalledWith({ type: 'case', label: 'Revise', deathId: 'death', projectId: 'P' });
  expect(onAction).toHaveBeenCalledTimes(2);
});

test('an interview that can be neither opened nor sent can be deleted', async () => {
  const onDeleteDraft = vi.fn();
  const held = item('held', { deletable: {} as NamedDraft });
  list({ items: [held], onDeleteDraft });
  await press('Delete draft');
  expect(onDeleteDraft).toHaveBeenCalledWith(held);
});

test('a case card leaves out what is not known', async () => {
  const { rerender } = render(
    <CaseCard title="Radha" caseId="R-1" ageYears={0} sex="FEMALE" badges={[]} latitude={12.5} longitude={77} />,
  );
  expect(screen.getAllByRole('listitem').map((fact) => fact.textContent)).toEqual(['0 y', 'Female', 'R-1']);
  await user.click(screen.getByRole('link', { name: 'Open in Maps' }));
  expect(shown.at(-1)).toEqual({ kind: 'open', what: 'geo:12.5,77?q=12.5,77' });
  rerender(<CaseCard title="Radha" idBelowTitle caseId="R-1" ageYears={null} badges={[]} latitude={12.5} />);
  screen.getByTestId('case-id-line');
  expect(screen.queryByTestId(/^case-(fact|maps)/)).toBeNull();
});

test('a sheet of choices offers the last one until something is searched, and forgets the search', async () => {
  const row = (key: string) => ({ key, label: key, onPick: () => {} });
  const build = (search: string) => ({
    recent: row('Last'),
    sections: [
      { key: 's', title: 'Places', rows: ['North', 'South'].filter((name) => name.includes(search)).map(row) },
    ],
    note: 'One site',
  });
  const sheet = (visible: boolean) => (
    <SafeAreaProvider>
      <ChoiceSheet visible={visible} title="Where" searchLabel="Search" onClose={() => {}} build={build} />
    </SafeAreaProvider>
  );
  const { rerender } = render(sheet(true));
  const rows = () => screen.getAllByRole('heading').map((heading) => heading.textContent);
  expect(rows()).toEqual(['Where', 'Recent', 'Places']);
  await user.type(screen.getByLabelText('Search'), 'Sou');
  expect(rows()).toEqual(['Where', 'Places']);
  expect(screen.queryByRole('button', { name: 'North' })).toBeNull();
  await user.type(screen.getByLabelText('Search'), 'x');
  screen.getByText('No unit matches your search.');
  expect(screen.queryByText('One site')).toBeNull();
  rerender(sheet(false));
  rerender(sheet(true));
  screen.getByRole('button', { name: 'North' });
});
