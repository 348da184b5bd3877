import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { usePathname } from 'expo-router';
import { PRACTICE } from '../../practice-server/accounts';
import { markSignInRequired } from '../accounts/authedRequest';
import { setIcd11DorisEnabled } from '../app-state/icd11Doris';
import { build } from '../platform/build.node';
import { setLifecycle } from '../platform/lifecycle.node';
import { resetSecureStore, setSecureItem } from '../platform/secureStore.node';
import { setUpStandaloneAccount } from '../standalone/account';
import { saveDraftConsent } from '../store/consent/consentStore';
import { createInterviewerDb, lockAll, openInterviewerDb, unlockInterviewerDb } from '../store/db/interviewerDb';
import { getMeta } from '../store/db/meta';
import { acquireDraftUpload } from '../store/drafts/localCodingLeases';
import { openApp } from '../testing/testApp';
import { PROFILE } from '../testing/testLoading';
import { installEngines, removeEngines, STROKE } from '../testing/testLocalCase';
import { signInAmongCases } from '../testing/testSupervision';
import { askConsent, queueInterview } from '../testing/testWork';
import { DorisDemo } from './checks/DorisDemo';
import { EngineCheck } from './checks/EngineCheck';
import { codDraftKey } from './codDraft';
import { OfflineCoding } from './OfflineCoding';
// Loaded ahead, so that no test waits for it.
import './OfflineCase';

const Elsewhere = () => <p>{usePathname()}</p>;
const pages = {
  index: Elsewhere,
  'offline-coding': OfflineCoding,
  'doris-demo': DorisDemo,
  'engine-check': EngineCheck,
  '[other]': Elsewhere,
};

let engines: ReturnType<typeof installEngines>;
let userId: string;

beforeEach(async () => {
  resetSecureStore();
  engines = installEngines();
  await setSecureItem('ui_locale', 'en');
  userId = (await setUpStandaloneAccount(PROFILE)).user_id;
});
afterEach(async () => {
  cleanup();
  setLifecycle('active');
  await lockAll();
  removeEngines();
  vi.restoreAllMocks();
});

const press = async (label: string | RegExp) => fireEvent.click(await screen.findByLabelText(label));
const switchCoding = (on: boolean) => act(() => setIcd11DorisEnabled(on));

describe('a local case', () => {
  let draftId: string;
  function isFree(): boolean {
    const release = acquireDraftUpload(userId, draftId);
    release?.();
    return release !== null;
  }
  async function openCase() {
    await createInterviewerDb(userId, '246810');
    draftId = await queueInterview(await openInterviewerDb(userId), STROKE);
    const app = await openApp(pages, '/offline-coding');
    await press(/ · Not coded$/);
    await screen.findByTestId('case-summary');
    expect(isFree()).toBe(false);
    return app;
  }

  test('a lock frees it', async () => {
    const app = await openCase();
    await act(() => app().lockNow());
    await waitFor(() => expect(isFree()).toBe(true));
    expect(screen.queryByTestId('case-summary')).toBeNull();
  });

  test('a lock waits until the last keystroke is stored', async () => {
    const app = await openCase();
    fireEvent.click(await screen.findByTestId('section-rail-tab'));
    await press(/^COD Assessment/);
    const remark = await screen.findByLabelText('COD remark');
    for (const value of ['A', 'Ask', 'Ask the son']) fireEvent.change(remark, { target: { value } });
    await act(() => app().lockNow());
    await unlockInterviewerDb(userId, '246810');
    const stored = await getMeta(await openInterviewerDb(userId), codDraftKey(draftId));
    expect(stored).toMatchObject({ cod: { remark: 'Ask the son' } });
  });

  test('what was entered survives a lock, and goes with other answers', async () => {
    const app = await openCase();
    const type = async (value: string) =>
      fireEvent.change(await screen.findByLabelText('Private note'), { target: { value } });
    expect(screen.queryByText(/^This note stays/)).toBeNull();
    const noteAfterLock = async () => {
      await act(() => app().lockNow());
      cleanup();
      await unlockInterviewerDb(userId, '246810');
      await change();
      await openApp(pages, '/offline-coding');
      await press(/ · Not coded$/);
      return (await screen.findByLabelText<HTMLInputElement>('Private note')).value;
    };
    let change = async () => {};
    await type('Ask the son');
    expect(await noteAfterLock()).toBe('Ask the son');
    change = async () => {
      const db = await openInterviewerDb(userId);
      await db.runAsync("UPDATE drafts SET envelope = json_set(envelope, '$.data.Id10019', 'male')");
    };
    expect(await noteAfterLock()).toBe('');
  });

  test('switching coding off frees it, and switching it on leads to the list', async () => {
    await openCase();
    await switchCoding(false);
    screen.getByText('Enable coding in Settings to open this case.');
    expect(isFree()).toBe(true);
    await switchCoding(true);
    await screen.findByLabelText(/ · Not coded$/);
  });
});

test('whose coding goes to a server learns that the note beside it does not, and may go on without a session', async () => {
  resetSecureStore();
  const phone = await signInAmongCases(PRACTICE.interviewerAndCoder);
  onTestFinished(phone.end);
  const id = await queueInterview(phone.db, STROKE);
  await saveDraftConsent(phone.db, id, await askConsent(phone.userId, phone.db, 'granted', id));
  const app = await openApp(pages, `/offline-coding?userId=${phone.userId}`);
  await press(/ · Not coded$/);
  await screen.findByText(/^This note stays on this phone/);

  await markSignInRequired(phone.userId);
  await act(() => app().reload());
  screen.getByText(/^This note stays on this phone/);
  await switchCoding(false);
  await waitFor(() => expect(app().accounts[0]?.needs_sign_in).toBe(true));
});

describe('the demo', () => {
  test('it waits for "Continue" when coding was off at its opening', async () => {
    await setIcd11DorisEnabled(false);
    await openApp(pages, '/doris-demo');
    await screen.findByText(/Turn it on in Settings to try DORIS/);
    await switchCoding(true);
    await press('Continue');
    await screen.findByTestId('doris-panel');
  });

  test('its work survives the background, and is gone with the next pick', async () => {
    await openApp(pages, '/doris-demo');
    await screen.findByTestId('doris-panel');
    await press('Example 3 — Child');
    await press('Process current certificate');
    await press(/^Use DORIS result: 1A40.Z/);
    const chosen = 'Your choice matches the DORIS result.';
    await screen.findByText(chosen);
    act(() => setLifecycle('background'));
    act(() => setLifecycle('active'));
    await screen.findByText(chosen);
    await press('Example 3 — Child');
    expect(screen.queryByText(chosen)).toBeNull();
  });

  test('an engine that keeps stopping is named as the reason, and processing can be tried again', async () => {
    await openApp(pages, '/doris-demo');
    await screen.findByTestId('doris-panel');
    await press('Example 3 — Child');
    engines.faults.icd11 = 'stops';
    await press('Process current certificate');
    await screen.findByText(/^The WHO ICD-11 service is unavailable/);
    engines.faults.icd11 = 'none';
    await press('Process current certificate');
    await screen.findByLabelText(/^Use DORIS result: 1A40.Z/);
  });
});

describe('the self-check', () => {
  let logged: unknown[][];
  beforeEach(() => {
    logged = vi.spyOn(console, 'log').mockImplementation(() => {}).mock.calls;
  });

  test('asked for by its path, it runs once', async () => {
    await openApp(pages, '/engine-check?run=1');
    await screen.findByText('codedit: ok');
    expect(screen.getAllByText('underlying BA41.Z')).toHaveLength(2);
    await switchCoding(false);
    await switchCoding(true);
    expect(logged.filter(([line]) => String(line).startsWith('ICD11CHECK init ok=true'))).toHaveLength(1);
  });

  test.each<[string, () => void, string[]]>([
    ['is missing', () => Object.assign(build, { modules: {} }), ['available: FAILED']],
    ['does not start', () => Object.assign(engines.faults, { icd11: 'fails-to-start' }), ['init: FAILED']],
    [
      'keeps stopping',
      () => Object.assign(engines.faults, { icd11: 'stops' }),
      ['search', 'codeinfo BC42.Z', 'doris', 'doris (warm)', 'codedit'].map((name) => `${name}: FAILED`),
    ],
  ])('it says so when the engine %s', async (_, change, failures) => {
    change();
    await openApp(pages, '/engine-check');
    await press('Run engine check');
    await waitFor(() => expect(screen.getAllByText(/FAILED/).map((line) => line.textContent)).toEqual(failures));
  });
});
