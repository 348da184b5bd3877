import { fireEvent, screen, waitFor } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import { consentConfig } from '../../../practice-server/intake/notices';
import type { Project } from '../../../practice-server/state';
import { t } from '../../language/i18n';
import { choose, openBrowserApp, press } from '../../testing/testBrowserApp';

const { tree, gated } = PRACTICE.projects;
const age = () => screen.getByTestId('question-card-Id10010a').querySelector('input') as HTMLInputElement;
const answerAge = (years: string) => fireEvent.change(age(), { target: { value: years } });

test('an interview without a registered death starts at a unit, changes its language and is saved on the way out', async () => {
  const { state, misbehave } = openBrowserApp('/collection', PRACTICE.severalProjects, ({ projects }) => {
    Object.assign(projects.get(tree.projectId) ?? {}, { web_intake_mode: 'both', consent_required: false });
  });
  await press('Direct VA interview');
  await press('Project');
  await choose(tree.name);
  await press('Site or unit');
  await choose('Pine block, North district < Hill state');
  await press('Start interview');
  await screen.findByText(/^Section 1 of/);
  const [draft] = [...state.drafts.values()];
  expect(draft).toMatchObject({ project_id: tree.projectId, site_id: tree.siteId, org_unit_id: 'H-NORTH-2' });
  const answers = () => JSON.parse(draft?.answers_json ?? '');

  answerAge('41');
  await press('Language of the questions');
  for (const [code, said] of [
    ['terms_required', t('loginRequiredAction')],
    ['maintenance', /^The server is unavailable/],
  ] as const) {
    misbehave({ path: '*/form-options*', status: 403, code });
    await choose('हिन्दी');
    await screen.findAllByText(said);
  }
  await choose('हिन्दी');
  await screen.findByText(/^भाग 1, कुल/);
  expect([answers().Id10010a, draft?.form.locale]).toEqual([41, 'hi']);
  await waitFor(() => expect(age().value).toBe('41'));

  answerAge('42');
  await press(t('home'));
  await press(t('leaveSaveAndLeave'));
  await waitFor(() => expect(location.pathname).toBe('/'));
  expect(answers().Id10010a).toBe(42);
});

test('a confirmed refusal is taken back', async () => {
  const { state, load } = openBrowserApp(
    `/interview?projectId=${gated.projectId}&siteId=${gated.siteId}`,
    PRACTICE.severalProjects,
  );
  await screen.findByText(/^Section 1 of/);
  const [draft] = [...state.drafts.values()];
  Object.assign(draft ?? {}, { answers_json: '{"Id10013":"no"}' });
  load(`/interview?draftId=${draft?.draft_id}`);
  await press('Change consent');
  await press('Yes, consent granted');
  await waitFor(() => expect(JSON.parse(draft?.answers_json ?? '')).toEqual({ Id10013: 'yes' }));
  load(location.pathname + location.search);
  await screen.findByText(/^Section 1 of/);
});

test('a consent notice that the project has replaced since the page was opened makes way for the new one', async () => {
  const { asked, misbehave } = openBrowserApp(
    `/interview?projectId=${tree.projectId}&siteId=${tree.siteId}&orgUnitId=H-NORTH-2`,
    PRACTICE.severalProjects,
    ({ projects }) => Object.assign(projects.get(tree.projectId) ?? {}, { web_intake_mode: 'both' }),
  );
  await press('Select all');
  misbehave({ method: 'POST', path: '*/consent', status: 422, code: 'consent_notice_unavailable' });
  await press('Respondent agrees');
  await screen.findByText(t('consentNoticeChanged'));
  expect(asked.filter((path) => path.includes('/consent-config'))).toHaveLength(2);
});

test('consent is refused on the notice only once the answers have left the server', async () => {
  const { state, load, misbehave } = openBrowserApp(
    `/interview?projectId=${tree.projectId}&siteId=${tree.siteId}&orgUnitId=H-NORTH-2`,
    PRACTICE.severalProjects,
    ({ projects }) => Object.assign(projects.get(tree.projectId) ?? {}, { web_intake_mode: 'both' }),
  );
  await screen.findByRole('button', { name: 'Respondent refuses' });
  const [draft] = [...state.drafts.values()];
  Object.assign(draft ?? {}, { answers_json: '{"Id10007":"Sunita Misal","Id10013":"yes"}' });
  await press('Respondent refuses');
  await press('Cancel');
  misbehave({ path: '*/consent-config', status: 503 });
  load(`/interview?draftId=${draft?.draft_id}`);
  await press(t('retry'));
  const refuse = async () => {
    await press('Respondent refuses');
    await press('Yes, delete the interview');
  };
  const [notice] = consentConfig({} as Project).notice_versions;
  const { notice_version_id } = notice ?? {};
  onTestFinished(() => void Object.assign(notice ?? {}, { notice_version_id }));
  Object.assign(notice ?? {}, { notice_version_id: 'practice-en-2' });
  await refuse();
  await screen.findByText(t('consentNoticeChanged'));
  expect(draft?.answers_json).toContain('Sunita');
  misbehave({ method: 'PATCH', path: '*', status: 503 });
  await refuse();
  await screen.findByText(/^The server is unavailable/);
  expect(draft?.consent).toBeNull();
  await refuse();
  await screen.findByRole('button', { name: 'Save refusal' });
  expect(draft).toMatchObject({ consent: { decision: 'refused' }, answers_json: '{"Id10013":"yes"}' });

  // Meanwhile the family has agreed on a phone.
  Object.assign(draft ?? {}, { answers_json: '{"Id10007":"Sunita Misal","Id10013":"yes"}' });
  await press('Save refusal');
  await press('Cancel');
  expect(draft).toMatchObject({ status: 'draft', answers_json: expect.stringContaining('Sunita') });
  misbehave({ path: '*/submit', drop: 'after' });
  await press('Save refusal');
  await press('Yes, delete the interview');
  await screen.findByText(t('errNetwork'));
  expect(draft?.status).toBe('submitted');
  // Nothing is left that could be deleted.
  await press('Save refusal');
  await waitFor(() => expect(location.pathname).toBe('/collection'));
});

test('an interview that ended early is submitted with what it has, and may be corrected as such', async () => {
  const { state, load } = openBrowserApp(
    `/interview?projectId=${gated.projectId}&siteId=${gated.siteId}`,
    PRACTICE.severalProjects,
  );
  const endEarly = async () => {
    await press(/Interview outcome/);
    await choose('Partially completed');
    await press('Complete');
    await press('Finish as incomplete');
    await waitFor(() => expect(location.pathname).toBe('/collection'));
    const [sent] = [...state.interviews.values()];
    return { ...sent, answers: JSON.parse(sent?.answers_json ?? '') };
  };
  await screen.findByText(/^Section 1 of/);
  answerAge('41');
  const sent = await endEarly();
  const ended = { Id10481: expect.any(String) };
  expect(sent).toMatchObject({ outcome: 'partially_completed', answers: { Id10010a: 41, ...ended } });

  const { draft_id = '', va_sid = '' } = sent;
  const revised = { revisionDraftId: draft_id, revisionVaSid: va_sid };
  const place = { revisionProjectId: gated.projectId, revisionSiteId: gated.siteId };
  load(`/interview?${new URLSearchParams({ ...revised, ...place })}`);
  await choose('Add more information');
  await press(/VA interviewer/);
  answerAge('42');
  const { Id10011, Id10012, Id10481 } = sent.answers;
  const corrected = { Id10010a: 42, Id10011, Id10012, Id10481 };
  expect(await endEarly()).toMatchObject({ outcome: 'partially_completed', answers: corrected });
});

test('an interview takes no answers that its submission would lack', async () => {
  const { projectId, siteId } = gated;
  const { misbehave } = openBrowserApp(`/interview?projectId=${projectId}&siteId=${siteId}`, PRACTICE.severalProjects);
  await press(/Interview outcome/);
  await choose('Partially completed');
  await press('Complete');
  misbehave({ path: '*/submit', delayMs: 300, status: 503 });
  await press('Finish as incomplete');
  const isLocked = () => screen.getByTestId('section-heading').closest('[inert]') !== null;
  await waitFor(() => expect(isLocked()).toBe(true));
  await waitFor(() => expect(isLocked()).toBe(false));
});

test('an interview that was begun on another version of the built-in questionnaire keeps its answers', async () => {
  const { projectId, siteId } = gated;
  const { state, load, misbehave } = openBrowserApp(
    `/interview?projectId=${projectId}&siteId=${siteId}`,
    PRACTICE.severalProjects,
  );
  await screen.findByText(/^Section 1 of/);
  const [draft] = [...state.drafts.values()];
  Object.assign(draft ?? {}, { answers_json: '{"Id10010a":41}' });
  Object.assign(draft?.form ?? {}, { instrumentVersion: 'older' });
  misbehave({ path: '*/definition', status: 503 });
  load(`/interview?draftId=${draft?.draft_id}`);
  await screen.findByText(/^Section 1 of/);
  await waitFor(() => expect(age().value).toBe('41'));
});

test('an interview goes on once new terms are accepted in another tab', async () => {
  const { projectId, siteId } = gated;
  const { state } = openBrowserApp(`/interview?projectId=${projectId}&siteId=${siteId}`, PRACTICE.severalProjects);
  await screen.findByText(/^Section 1 of/);
  const [draft] = [...state.drafts.values()];
  const setTerms = (terms_required: boolean) =>
    Object.assign(state.users.get(PRACTICE.severalProjects.userId) ?? {}, { terms_required });
  answerAge('41');
  setTerms(true);
  await press('Save draft');
  await screen.findByTestId('save-held-prompt');
  answerAge('42');
  setTerms(false);
  fireEvent.focus(window);
  await waitFor(() => expect(JSON.parse(draft?.answers_json ?? '{}').Id10010a).toBe(42));
  await waitFor(() => expect(screen.queryByTestId('save-held-prompt')).toBeNull());
  expect(screen.queryByText(t('loginRequiredAction'))).toBeNull();
});

test('a lost connection is forgotten once the answers are saved', async () => {
  const { projectId, siteId } = gated;
  const { misbehave } = openBrowserApp(`/interview?projectId=${projectId}&siteId=${siteId}`, PRACTICE.severalProjects);
  await screen.findByText(/^Section 1 of/);
  await press('Preview answers');
  misbehave({ method: 'GET', path: '*/drafts/*', status: 503 });
  await press('Back to form');
  const notice = await screen.findByText(/^The server is unavailable/);
  await press('Save draft');
  await waitFor(() => expect(notice.isConnected).toBe(false));
});
