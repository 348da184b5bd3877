import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { router, useGlobalSearchParams, usePathname } from 'expo-router';
import { build, resetBuild } from '../platform/build.node';
import { cacheFolder, fileExists, writeFile } from '../platform/files.node';
import { resetSecureStore, setSecureItem } from '../platform/secureStore.node';
import { createInterviewerDb, lockAll, openInterviewerDb } from '../store/db/interviewerDb';
import { setMeta } from '../store/db/meta';
import { META } from '../store/db/metaKeys';
import { markCompleted, setDraftUploadIssue } from '../store/drafts/draftLifecycle';
import { createDraftStore } from '../store/drafts/drafts';
import { openApp } from '../testing/testApp';
import { testDraft } from '../testing/testStore';
import { setUpStandaloneAccount } from './account';
import { OfflineProfileScreen } from './OfflineProfileScreen';
import { type OfflineProfile, saveOfflineProfile } from './offlineProfile';
import { StandaloneHome } from './StandaloneHome';
import { StandaloneSetup } from './StandaloneSetup';

const profile: OfflineProfile = {
  name: 'Asha',
  age_years: 42,
  sex: 'female',
  designation: '',
  facility_name: '',
  country: 'India',
  state: '',
  org_code: '',
  hiv_mortality: 'low',
  malaria_mortality: 'low',
  updated_at: '',
};

const Elsewhere = () => <p>{`${usePathname()} ${JSON.stringify(useGlobalSearchParams())}`}</p>;

const pages = {
  index: Elsewhere,
  standalone: StandaloneHome,
  'standalone-setup': StandaloneSetup,
  'offline-profile': OfflineProfileScreen,
  '[other]': Elsewhere,
};

beforeEach(async () => {
  resetSecureStore();
  build.extras = { appVariant: 'orvo' };
  await setSecureItem('ui_locale', 'en');
});
afterEach(async () => {
  await lockAll();
  resetBuild();
});

const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }));

test('standalone mode starts with the whole profile, and leads to the PIN', async () => {
  await openApp(pages, '/standalone-setup');
  await press('Create standalone account');
  await screen.findByText(/Missing: Name .*, Age .*, Sex, Country, HIV mortality level, Malaria endemicity$/);

  const type = (name: string, text: string) => userEvent.type(screen.getByRole('textbox', { name }), text);
  await type('Name', 'Asha');
  await type('Country', 'India');
  await type('Age (years)', '42');
  for (const choice of ['Female', ...screen.getAllByRole('radio', { name: 'Low' })]) {
    await userEvent.click(typeof choice === 'string' ? screen.getByRole('radio', { name: choice }) : choice);
  }
  await press('Create standalone account');
  await screen.findByText(/^\/unlock .*"userId":"standalone-/);
});

test('without the PIN nobody gets to the profile, neither directly nor by setting up again', async () => {
  const { user_id: userId } = await setUpStandaloneAccount(profile);
  await createInterviewerDb(userId, '246810');
  await lockAll();
  const pinAsked = () => screen.findByText((text) => text.startsWith('/unlock ') && text.includes(userId));
  await openApp(pages, '/standalone-setup');
  await pinAsked();
  for (const params of ['', `?userId=${userId}`]) {
    act(() => router.replace('/'));
    await screen.findByText(/^\/ /);
    act(() => router.replace(`/offline-profile${params}`));
    await pinAsked();
  }
});

test('a double tap begins one interview, and the next can begin as soon as that is left', async () => {
  const { user_id: userId } = await setUpStandaloneAccount(profile);
  await createInterviewerDb(userId, '246810');
  await openApp(pages, `/standalone?userId=${userId}`);
  for (const _round of [1, 2]) {
    const button = await screen.findByRole('button', { name: 'New interview' });
    await waitFor(() => expect(button.getAttribute('aria-disabled')).not.toBe('true'));
    fireEvent.click(button);
    fireEvent.click(button);
    await screen.findAllByText(/^\/form /);
    act(() => router.back());
    await waitFor(() => expect(screen.queryAllByText(/^\/form /)).toEqual([]));
  }
});

test('the home shows where each interview stands and opens its next step', async () => {
  const { user_id: userId } = await setUpStandaloneAccount(profile);
  await createInterviewerDb(userId, '246810');
  const db = await openInterviewerDb(userId);
  const store = createDraftStore(db, { projectId: userId, siteId: 'standalone' });
  await store.save(testDraft('begun', { Id10017: 'Sita', ageInYears: 71, Id10019: 'female' }));
  await store.save(testDraft('held', { Id10017: 'Ram' }));
  await markCompleted(db, 'held', { valid: true, issues: [] });
  await setDraftUploadIssue(db, 'held', 'standalone_refused');
  await store.save(testDraft('refused', { refusal_sex: 'male' }));
  await markCompleted(db, 'refused', { valid: true, issues: [] });
  await setMeta(db, `${META.draftConsent}refused`, { envelope: { decision: 'refused' } });
  const leftover = `${cacheFolder()}tamsel-records-1.zip`;
  await writeFile(leftover, 'x');

  await openApp(pages, `/standalone?userId=${userId}`);
  await press('Send again');
  await waitFor(() => expect(screen.queryByText(/^Not sent/)).toBeNull());
  expect(await fileExists(leftover)).toBe(false);
  screen.getByText('Interview refused');
  expect(screen.getAllByRole('button', { name: 'Code' })).toHaveLength(1);
  await userEvent.click(screen.getByRole('tab', { name: 'In progress (1)' }));
  screen.getByText('Sita · 71 y · Female');
  await press('Resume');
  await screen.findByText(/^\/form .*"draftId":"begun","projectId":"standalone-.*"siteId":"standalone"/);

  await saveOfflineProfile({ ...profile, age_years: null });
  act(() => router.replace(`/standalone?userId=${userId}`));
  await screen.findByText(/Missing: Age/);
  await userEvent.click(screen.getByRole('button', { name: 'New interview' }), { pointerEventsCheck: 0 });
  await press('Complete profile');
  await userEvent.type(await screen.findByRole('textbox', { name: 'Age (years)' }), 'x');
  await press('Save profile');
  await screen.findByText('Enter a whole number for age, or leave it blank.');
  await userEvent.type(screen.getByRole('textbox', { name: 'Age (years)' }), '{Backspace}42');
  await press('Save profile');
  await screen.findByText(/^Saved /);
  act(() => router.back());
  await waitFor(() => expect(screen.queryByText(/Missing: Age/)).toBeNull());

  await lockAll();
  act(() => router.replace(`/standalone?userId=${userId}`));
  await screen.findByText(/^\/unlock/);
});
