/*
 * Serves the HTML pages for choosing an account, scanning codes and making the server misbehave,
 * and the JSON endpoints with which a test controls the server. The functions at the top only turn
 * data into HTML, and `addPages` registers the routes and fetches that data per request. Scripts
 * in the pages call the same endpoints that a test can call directly. Rules and reset are handed
 * in by the caller, while tables and sign-in tokens live in `practice.state`.
 */
import { enrolmentQr, PRACTICE, signInQr } from './accounts';
import { anyRecord, count, fields, optional } from './checks';
import { introduction } from './firstPage';
import { escapeHtml, page } from './html';
import { type Misbehaviour, misbehaviour } from './misbehave';
import { type App, bodyOf, newSecret, notify, type Practice, Refused } from './practice';

// Pages and controls for the person or the test that practises. Only this machine reaches the server.

const WHO: [keyof typeof PRACTICE, string][] = [
  ['interviewer', 'interviews and registers deaths; has begun some interviews in the browser'],
  ['colleague', 'works in the same project'],
  ['severalProjects', 'has three projects, one with a tree of units'],
  ['deviceLimit', 'is signed in on three phones already'],
  ['termsToAccept', 'must accept the terms'],
  ['accessBlocked', 'meets a server under maintenance'],
  ['reporter', 'registers deaths only'],
  ['coder', 'codes in four projects, one in each coding mode'],
  ['secondCoder', 'codes in the same projects'],
  ['reviewer', 'reviews what they coded'],
  ['busyCoder', 'holds a case in coding and one in review'],
  ['interviewerAndCoder', 'interviews and codes'],
  ['supervisor', 'supervises only'],
  ['trainingPending', 'has a training waiting'],
  ['mentor', 'belongs to a mentoring institution'],
  ['administrator', 'administers'],
  ['dataManager', 'manages the data of four projects'],
  ['viewer', "reads one project's data, without names"],
  ['newcomer', 'has no password yet, only a sign-in code'],
  ['mobileOnly', 'signs in with a mobile number and a code'],
  ['emailUnverified', 'has not confirmed the e-mail address'],
  ['withoutGrant', 'has no work yet'],
  ['demo', 'is known to the public demo server only'],
];

/**
 * `code` is present only for an account with a sign-in code, and the table prints its extra line
 * only then.
 */
interface Account {
  name: string;
  signsInWith: string;
  code?: string;
  about: string;
}

const accounts = (): Account[] =>
  WHO.map(([key, about]) => {
    // The entries of `PRACTICE` do not all have the same fields; the cast lets the code ask each
    // of them for all.
    const person = PRACTICE[key] as {
      name: string;
      email?: string;
      phone?: string;
      username?: string;
      signInCode?: string;
    };
    // The first that exists is shown: an account with both an e-mail address and a phone number is
    // listed by its address.
    const signsInWith = person.email ?? person.phone ?? person.username ?? '';
    return { name: person.name, signsInWith, about, ...(person.signInCode && { code: person.signInCode }) };
  });

/**
 * The script binds each button on the page to a reset, so a button added for another purpose would
 * also wipe the state. It stands in a template literal, where `${…}` would be evaluated here and
 * not in the browser.
 */
const index = () =>
  page(
    'Tamsel',
    `${introduction()}
<h2>More to try</h2>
<p><a href="/practice/codes">Codes to scan</a> · <a href="/practice/misbehaviour">Let the server misbehave</a></p>
<details><summary>All accounts</summary>
<p>Whoever has a code gets a password for it.</p>
<table><tr><th>Account<th>The user …</tr>
${accounts()
  .map(
    ({ name, signsInWith, code, about }) =>
      `<tr><td>${escapeHtml(name)}<br><code>${escapeHtml(signsInWith)}</code>${code ? `<br>code <code>${code}</code>` : ''}<td>${about}`,
  )
  .join('\n')}
</table>
</details>
<h2>Start over</h2>
<p>Forgets everything that was sent, and every phone, as a restart of the server does. Erase the preview's phone too.</p>
<button data-deaths="300">With 300 deaths</button> <button data-deaths="1000">With 1,000 deaths</button>
<output></output>
<script type="module">
for (const button of document.querySelectorAll('button')) {
  button.onclick = async () => {
    const body = JSON.stringify({ deaths: Number(button.dataset.deaths) });
    await fetch('/practice/reset', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body });
    document.querySelector('output').textContent = 'Done';
  };
}
</script>`,
  );

/**
 * The browser fetches the two pictures in requests of their own. The printed sign-in text fits its
 * picture only because `signInToken` hands out the same token again while it is still stored.
 */
const codesPage = ({ enrolment, signIn }: { enrolment: string; signIn: string }) =>
  page(
    'Codes to scan',
    `<p>Point a debug build at one of them. For the phone preview, paste the text into its side panel while the camera is open. <a href="/">Back</a></p>
<div class="row">
<figure><img src="/practice/codes/enrolment.png" alt="Enrolment code"><figcaption>Enrols a phone<br><code>${escapeHtml(enrolment)}</code></figcaption></figure>
<figure><img src="/practice/codes/sign-in.png" alt="Sign-in code"><figcaption>Enrols a phone and signs in ${PRACTICE.interviewer.name}, once<br><code>${escapeHtml(signIn)}</code></figcaption></figure>
</div>`,
  );

const misbehaviourPage = (rules: (Misbehaviour & { left: number })[]) =>
  page(
    'Let it misbehave',
    `<p>What is chosen here happens to the next requests whose path fits. <a href="/">Back</a></p>
<form>
<label>Path, with * for anything <input name="path" value="/api/v1/intake/*" required></label>
<label>Method <select name="method"><option value="">any<option>GET<option>POST<option>PUT<option>PATCH<option>DELETE</select></label>
<label>For how many requests <input name="times" type="number" min="1" value="1" required></label>
<label>What <select name="what">
<option value='{"status":503}'>refuse: server error
<option value='{"status":403,"code":"maintenance"}'>refuse: maintenance
<option value='{"status":429}'>refuse: too many requests
<option value='{"delayMs":10000}'>answer ten seconds late
<option value='{"drop":"before"}'>break the connection at once
<option value='{"drop":"after"}'>store everything, then break the connection
<option value='{"proxyPage":true}'>show the page of a proxy
<option value='{"clockOffsetSeconds":-900}'>say that it is a quarter of an hour earlier
</select></label>
<button>Do it</button> <button type="button" id="stop">Behave again</button>
</form>
<h2>Still to come</h2>
<ul>${rules.map(({ left, ...rule }) => `<li>${left} × <code>${escapeHtml(JSON.stringify(rule))}</code>`).join('') || '<li>nothing'}</ul>
<script type="module">
const send = async (method, body) => {
  const headers = { 'Content-Type': 'application/json' };
  await fetch('/practice/misbehaviour', { method, headers, body: JSON.stringify(body) });
  location.reload();
};
const form = document.querySelector('form');
form.onsubmit = (event) => {
  event.preventDefault();
  const { path, method, times, what } = Object.fromEntries(new FormData(form));
  send('POST', { path, times: Number(times), ...(method && { method }), ...JSON.parse(what) });
};
document.querySelector('#stop').onclick = () => send('DELETE', {});
</script>`,
  );

/**
 * What the pages need from whoever builds the server. `left` is the number of requests that a rule
 * will still affect, and a reset without a number leaves the amount of deaths to the
 * implementation.
 */
interface Control {
  rules: { add(rule: Misbehaviour): void; list(): (Misbehaviour & { left: number })[]; clear(): void };
  reset(deaths?: number): void;
}

export function addPages(app: App, practice: Practice, { rules, reset }: Control): void {
  const table = (name: string): Map<string, object> => {
    // Asks for own properties only; otherwise a path such as `/practice/state/constructor` would
    // find something inherited from `Object`.
    if (!Object.hasOwn(practice.state, name)) throw new Refused(404, 'not_found');
    return practice.state[name as keyof Practice['state']] as Map<string, object>;
  };
  // Returns the stored object itself and not a copy, which the PATCH route relies on to change it.
  // An unknown table and an unknown id both end in 404.
  const record = (name: string, id: string): object => {
    const found = table(name).get(id);
    if (!found) throw new Refused(404, 'not_found');
    return found;
  };
  const signInToken = () => {
    const { signInTokens } = practice.state;
    const user_id = PRACTICE.interviewer.userId;
    // Takes the interviewer's token if one is stored and makes a new one otherwise, so opening the
    // page and loading the picture do not produce different codes.
    const token = [...signInTokens.values()].find((issued) => issued.user_id === user_id)?.token ?? newSecret();
    // Also written for a token that was found, whose entry is thereby replaced by one with just
    // these two fields.
    signInTokens.set(token, { token, user_id });
    return token;
  };

  app.get('/', (c) => c.html(index()));

  app.get('/practice/codes', (c) => {
    const codes = { enrolment: enrolmentQr(), signIn: signInQr(signInToken()) };
    // A browser names `text/html` in its Accept header and gets the page; a test that does not, or
    // that sends no such header, gets the codes as JSON.
    return c.req.header('accept')?.includes('text/html') ? c.html(codesPage(codes)) : c.json(codes);
  });
  // `text` is a function so that the code is worked out at each request; a string would be fixed
  // when the route is registered.
  const picture = (name: string, text: () => string) =>
    app.get(`/practice/codes/${name}.png`, async (c) => {
      // Loaded at the first picture, so a server that is never asked for one does without the
      // library. Later requests get the module that is already loaded.
      const { toBuffer } = await import('qrcode');
      const png = await toBuffer(text(), { scale: 8 });
      // The address of the picture stays the same while its token can change, so a cached copy
      // could show a code that no longer works.
      return c.body(new Uint8Array(png), 200, { 'Content-Type': 'image/png', 'Cache-Control': 'no-store' });
    });
  picture('enrolment', () => enrolmentQr());
  picture('sign-in', () => signInQr(signInToken()));

  app.get('/practice/misbehaviour', (c) => c.html(misbehaviourPage(rules.list())));
  app.post('/practice/misbehaviour', async (c) => {
    // The body is checked before the rule is added, so a malformed one does not reach the list.
    rules.add(await bodyOf(c, misbehaviour));
    return c.json({ rules: rules.list() });
  });
  app.delete('/practice/misbehaviour', (c) => {
    rules.clear();
    return c.json({ rules: [] });
  });

  app.post('/practice/reset', async (c) => {
    // Without `deaths` in the body, undefined is passed on and `reset` decides.
    reset((await bodyOf(c, fields({ deaths: optional(count) }))).deaths);
    // Reads `practice.state` after the reset, so the answer gives the number of deaths that are
    // now there and not the number asked for.
    return c.json({ deaths: practice.state.deaths.size });
  });
  app.get('/practice/state/:table', (c) => c.json({ records: [...table(c.req.param('table')).values()] }));
  app.get('/practice/state/:table/:id', (c) => c.json(record(c.req.param('table'), c.req.param('id'))));
  app.patch('/practice/state/:table/:id', async (c) => {
    const { table: name, id } = c.req.param();
    // The record is looked up first, so an unknown one gives 404 before the body is read. The
    // merge goes one level deep: sending `grants` replaces the whole list, and fields that are not
    // sent stay.
    const changed = Object.assign(record(name, id), await bodyOf(c, anyRecord));
    // A changed user may have gained or lost access, so this is announced for that user. Other
    // tables change without a notice.
    if (name === 'users') {
      // Read after the merge, so it is the first of the new grants. A user without any is
      // announced with an empty project id.
      const [grant] = practice.state.users.get(id)?.grants ?? [];
      notify(practice, null, 'access_changed', { project_id: grant?.project_id ?? '' }, id);
    }
    return c.json(changed);
  });
}
