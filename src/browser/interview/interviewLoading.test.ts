import { PRACTICE } from '../../../practice-server/accounts';
import { setUiLocale } from '../../language/i18n';
import { abortClientRequests } from '../../server/api';
import { openTestBrowser } from '../../testing/testBrowser';
import type { WhoRuntime } from '../whoRuntimeLoader';
import type { OpeningParams } from './draftOpening';
import { loadInterview } from './interviewLoading';

/** A browser that opens interviews as their page does. */
async function interviewer() {
  const browser = await openTestBrowser(PRACTICE.interviewer, 20);
  const [surface, who2022] = await Promise.all([
    import('@corvelle/quellform/surface'),
    import('@corvelle/quellform/who2022'),
  ]);
  const chooseUiLocale = vi.fn(async () => {});
  const open = async (params: OpeningParams) => {
    const interview = await loadInterview({
      runtime: { ...surface, ...who2022 } as unknown as WhoRuntime,
      bootstrap: browser.bootstrap,
      services: {
        chooseUiLocale,
        definitionCache: { get: async () => null, put: async () => {} },
        hasServedDefinition: () => false,
        markServedDefinition: async () => {},
      },
      params,
      isCurrent: () => true,
      onDraftId: () => {},
    });
    const { server, draftId } = interview;
    if (!server) throw new Error('a revision');
    onTestFinished(() => server.dispose());
    // The form reads the draft once more.
    return { ...interview, server, form: await server.load(draftId) };
  };
  return { browser, open, chooseUiLocale };
}

test('a prefilled answer that was cleared stays cleared, until a refusal has emptied the interview', async () => {
  const { browser, open } = await interviewer();
  const { deaths, drafts } = browser.server.state;
  const death = [...deaths.values()].find(({ state }) => state === 'registered');
  const { draftId, server, form } = await open({ deathId: death?.death_id });
  expect(form.data).toMatchObject({ Id10002: 'veryl', Id10010: 'Asha Namuna', Id10018: 'Namuna' });
  // The questionnaire's own.
  expect(form.data).toMatchObject({ Id10051: 'yes', Id10053: '-' });

  // The mortality level is locked: nobody can have cleared it.
  const { Id10002: _, Id10018: __, ...others } = form.data;
  server.save({ ...form, currentSection: 'review', data: { ...others, Id10013: 'yes' } }).catch(() => {});
  await server.flush();
  const { form: reopened } = await open({ draftId });
  expect(reopened).toMatchObject({ currentSection: 'review', data: { ...others, Id10002: 'veryl' } });
  expect(reopened.data).not.toHaveProperty('Id10018');

  Object.assign(drafts.get(draftId) ?? {}, { answers_json: '{"Id10013":"yes"}' });
  expect((await open({ draftId })).form).toMatchObject({ currentSection: 'Interviewer', data: form.data });
});

test('a new interview keeps the language of its user, and a begun one its own', async () => {
  const { browser, open, chooseUiLocale } = await interviewer();
  const [first, second] = [...browser.server.state.deaths.values()].filter(({ state }) => state === 'registered');
  onTestFinished(() => void setUiLocale('en'));
  setUiLocale('hi');
  // A translation that takes too long is given up.
  browser.onRequest = ({ url }) => url.includes('/translations/') && abortClientRequests();
  const { draftId, locale, displayed, server, form } = await open({ deathId: first?.death_id });
  expect([locale, displayed.englishFallback]).toEqual(['hi', true]);
  browser.onRequest = undefined;
  server.save({ ...form, data: { ...form.data, Id10013: 'yes' } }).catch(() => {});
  await server.flush();

  setUiLocale('en');
  expect([(await open({ draftId })).locale, (await open({ deathId: second?.death_id })).locale]).toEqual(['hi', 'en']);
  expect(chooseUiLocale.mock.calls).toEqual([['hi'], ['hi'], ['en']]);
});

test('a new interview runs on the questionnaire that the server holds it on, also when that fails to arrive at first', async () => {
  const { browser, open } = await interviewer();
  const { deaths, projects } = browser.server.state;
  const death = [...deaths.values()].find(({ state }) => state === 'registered');
  Object.assign(projects.get(death?.project_id ?? '') ?? {}, { definition_versions: ['2027010101'] });
  browser.server.misbehave({ path: '*/definition', drop: 'before' });
  const { resolved, form } = await open({ deathId: death?.death_id });
  // The form takes no draft of another version.
  expect([resolved.instrument.version, form.instrumentVersion]).toEqual(['2027010101', '2027010101']);
});
