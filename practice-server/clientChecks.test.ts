/*
 * Feeds the practice server's replies to the phone's own parsers and guards, so that the two can't
 * drift apart unnoticed. Each test signs in as a practice account, fetches a reply and passes it
 * to the function that the phone uses. The tests share one server, except for the paging test,
 * which makes a larger one.
 */
import { parseAccessSummary, parseRegisteredDeathPage } from '../src/server/accessSummary';
import { isCaseDetail } from '../src/store/cases/cases';
import { normaliseProjectConsentConfig } from '../src/store/consent/consentConfig';
import { PRACTICE } from './accounts';
import { createPracticeServer } from './server';
import { signIn } from './testPhone';

// What the phone checks before it believes a reply, applied to the practice server's replies.

const server = createPracticeServer();

test('every account that can sign in has an access summary that the phone takes', async () => {
  const people = [...server.state.users.values()].filter(
    (user) => user.password && user.grants.length > 0 && !user.email_unverified,
  );
  for (const user of people) {
    // Each account signs in with no session left over from the one before.
    server.state.sessions.clear();
    const [identifier = ''] = user.identifiers;
    const { session } = await signIn(server, user.host === 'demo' ? { username: identifier } : { email: identifier });
    expect(parseAccessSummary(session.access).user.user_id).toBe(user.user_id);
  }
  // Without this an empty list would skip the loop and pass.
  expect(people.length).toBeGreaterThan(10);
});

test('the pages of registered deaths follow each other without a gap', async () => {
  const large = createPracticeServer({ deaths: 200 });
  const phone = await signIn(large, PRACTICE.interviewer);
  const seen = new Set<string>();
  // An empty cursor asks for the first page, as it adds nothing to the address; null from the
  // server ends the loop.
  let cursor: string | null = '';
  while (cursor !== null) {
    const page = parseRegisteredDeathPage(
      (await phone.get(`/intake/deaths?limit=50${cursor && `&cursor=${cursor}`}`)).body,
    );
    for (const death of page.deaths) seen.add(death.death_id);
    cursor = page.next_cursor;
  }
  const inProject = [...large.state.deaths.values()].filter((death) => death.project_id === 'RIVER');
  // The set drops repeats, so a smaller size means that a death was left out between two pages.
  expect(seen.size).toBe(inProject.length);
});

test('every case in the list opens as the record that the phone keeps', async () => {
  const phone = await signIn(server, PRACTICE.interviewer);
  const { cases } = (await phone.get('/intake/cases?project_id=RIVER&limit=200')).body;
  const states = new Set(cases.map((item: { state: string }) => item.state));
  // Makes sure that the loop below meets cases in eleven different states and not one kind many
  // times.
  expect(states.size).toBe(11);
  for (const item of cases) {
    const detail = (await phone.get(`/intake/cases/${item.death_id}`)).body.case;
    expect(isCaseDetail(detail)).toBe(true);
  }
});

test('the phone can verify every consent notice', async () => {
  const phone = await signIn(server, PRACTICE.interviewer);
  const config = normaliseProjectConsentConfig((await phone.get('/intake/consent-config?project_id=RIVER')).body);
  expect(config?.notice_versions.map((notice) => notice.language)).toEqual(['en', 'hi']);
});
