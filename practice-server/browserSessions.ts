/*
 * Gives a browser its way in and out of the server: a sign-in form, a cookie, the terms page and a
 * sign-out. A successful form post starts a session, puts its access token in the cookie and sends
 * the browser on to the terms page or to the path that travelled through the form's hidden field.
 * Sign-out and the terms page find that session again through signedIn. The remaining routes lead
 * to the front end's workspace or answer with one fixed page.
 */
import type { Context } from 'hono';
import { PRACTICE } from './accounts';
import { endSessions, findUser, startSession } from './auth';
import { viewedCase } from './coding/rights';
import { escapeHtml, page } from './html';
import { isPassword, Refused, type Routes, SESSION_COOKIE, signedIn } from './practice';

// Signing in to the browser front end: a page with a form, and a cookie.

/** Only a path of this server: the address comes from a link that anybody may have written. */
const safePath = (text: unknown): string =>
  typeof text === 'string' && /^\/(?![/\\])/.test(text) && !/\s/.test(text) ? text : '/app/';

/**
 * A known identifier moves the focus to the password, so after a failed try only that has to be
 * typed again. PRACTICE holds plain values beside the accounts, such as the shared password, so
 * entries without an email are dropped before the options are built.
 */
const loginPage = (next: string, error: string, identifier = '') =>
  page(
    'Sign in',
    `<form method="post" action="/vaauth/valogin">
<input type="hidden" name="next" value="${escapeHtml(next)}">
<label>E-mail address <input name="identifier" value="${escapeHtml(identifier)}" autocomplete="username" list="accounts" required${identifier ? '' : ' autofocus'}></label>
<datalist id="accounts">${Object.values(PRACTICE)
      .flatMap((person) => (typeof person === 'object' && 'email' in person ? [person] : []))
      .map(({ email, name }) => `<option value="${email}">${escapeHtml(name)}</option>`)
      .join('')}</datalist>
<label>Password <input name="password" type="password" autocomplete="current-password" required${identifier ? ' autofocus' : ''}></label>
${error && `<p class="wrong" role="alert">${escapeHtml(error)}</p>`}
<button>Sign in</button>
</form>
<p>Practice accounts have the password <code>${PRACTICE.password}</code>. <a href="/">All roles and accounts</a></p>`,
  );

/**
 * The token goes into the script as a quoted JavaScript string and comes back in a request header.
 * The POST is awaited before the browser moves on, so that leaving the page can't cut it short.
 */
const termsPage = (csrf: string) =>
  page(
    'Before you start',
    `<p>What you see in Tamsel is about people who died and their families. Do not share it or copy it for anybody else.</p>
<button>I accept the terms</button>
<script type="module">
document.querySelector('button').onclick = async () => {
  const headers = { 'Content-Type': 'application/json', 'X-CSRFToken': ${JSON.stringify(csrf)} };
  await fetch('/api/v1/me/terms', { method: 'POST', headers, body: '{"accept_terms":true}' });
  location.assign('/app/');
};
</script>`,
  );

const SERVER_PAGES = [
  ...['/help/*', '/admin/', '/sitepi/', '/people-roles', '/privacy', '/data-requests'],
  ...['/coding/*', '/reviewing/*', '/data-management/*'],
];

const elsewhere = page(
  'Part of the real server',
  '<p>The practice server does not have this page.</p><p><a href="/app/">Back to the browser front end</a></p>',
);

export const addBrowserSessions: Routes = (app, practice) => {
  // Sign-out passes an empty token and "; Max-Age=0", which makes the browser drop the cookie.
  // Name and path must stay the same in both uses, or the old cookie would survive.
  const cookie = (c: Context, token: string, ending = '') =>
    c.header('Set-Cookie', `${SESSION_COOKIE}=${token}; Path=/; HttpOnly; SameSite=Lax${ending}`);

  app.get('/vaauth/valogin', (c) => c.html(loginPage(safePath(c.req.query('next')), '', c.req.query('as'))));
  app.post('/vaauth/valogin', async (c) => {
    const form = await c.req.formData();
    const identifier = String(form.get('identifier') ?? '');
    const user = findUser(practice, 'project', identifier);
    // The hidden field comes back from the client, so it is checked again here and not only when
    // the form was made.
    const next = safePath(form.get('next'));
    // An unknown account, a deactivated one and a wrong password get the same answer.
    if (!user || user.deactivated || !isPassword(String(form.get('password')), user.password)) {
      return c.html(loginPage(next, 'The e-mail address or the password is wrong.', identifier), 401);
    }
    user.revoked = false;
    cookie(c, startSession(practice, user, null).tokens.access_token);
    // TERMS is declared further down, which works because this runs on a request, after the whole
    // function has finished. Status 303 makes the browser follow with a GET.
    return c.redirect(user.terms_required ? TERMS : next, 303);
  });

  app.get('/vaauth/valogout', (c) => {
    try {
      const { session } = signedIn(c, practice);
      // Compared by identity, so the user's sessions elsewhere go on.
      endSessions(practice, (other) => other === session);
    } catch (error) {
      // Being signed out already is no error: the cookie is cleared and the form shown all the
      // same.
      if (!(error instanceof Refused)) throw error;
    }
    cookie(c, '', '; Max-Age=0');
    return c.redirect('/vaauth/valogin', 303);
  });

  const TERMS = '/profile/force-password-change';
  app.get(TERMS, (c) => c.html(termsPage(signedIn(c, practice).session.csrf ?? '')));

  // A real server has pages of its own for reading a case; here the front end's read-only workspace stands in.
  // Not for a viewer: only the real page leaves out the names, which the workspace shows in the narrative.
  for (const path of ['/coding/area/:sid', '/data-management/view/:sid']) {
    app.get(path, (c) => {
      try {
        viewedCase(c, practice);
      } catch (error) {
        // viewedCase is called just for its refusal. Only "forbidden" ends here; after another
        // error the redirect still follows.
        if (error instanceof Refused && error.body.code === 'forbidden') return c.html(elsewhere);
      }
      return c.redirect(`/app/workspace?mode=view&vaSid=${encodeURIComponent(c.req.param('sid') ?? '')}`);
    });
  }
  for (const path of SERVER_PAGES) app.get(path, (c) => c.html(elsewhere));
};
