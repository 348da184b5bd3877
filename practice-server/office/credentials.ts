/*
 * Serves the routes that show, issue and withdraw the means by which one account signs in. Most
 * requests go through `accountOfPath`, which yields the account and the office whose projects
 * limit what may be seen or changed; only the phone list and phone removal let users act on their
 * own id without it. A code's secret leaves in the reply that issues it, as text and picture,
 * while later listings carry its status and dates. The checks in each route come before the first
 * change, so a refused request leaves codes, sessions and phones as they were.
 */
import type { Context } from 'hono';
import { enrolmentQr, signInQr } from '../accounts';
import { endSessions, phoneList, phonesOf, removePhone } from '../auth';
import { fields, flag, oneOf, text } from '../checks';
import { atWork, bodyOf, Refused, type Routes } from '../practice';
import type { User } from '../state';
import {
  accountOfPath,
  emailOf,
  enrolmentOf,
  grantsIn,
  isVerified,
  latest,
  mayScanToSignIn,
  type Office,
  sees,
  sessionsOf,
} from './accountRecords';
import { codesOf, issueCode, revokeValid, statusOf } from './issuedCodes';

// What lets a user in, as the office sees it: sign-in QR codes, enrolment codes and phones. No e-mail is really sent.

const DEVICE_ROLES = ['interviewer', 'death_reporter', 'coder', 'coding_tester', 'reviewer'];
/**
 * Sign-in QR codes are reported in these words; enrolment codes keep the words of `statusOf`.
 */
const QR_STATUS = { valid: 'pending', used: 'redeemed', expired: 'expired', revoked: 'revoked' };
/**
 * With 'email' the reply leaves out the code and its picture and gives only the remaining fields,
 * such as the expiry.
 */
const delivery = oneOf('show', 'email');

/** `code` is the picture's whole text, which the phone takes pasted too. */
async function shown(code: string) {
  // The QR library is loaded when a code is first shown, not at start-up. The picture is returned
  // as bare base64, without a data URL prefix.
  const { toBuffer } = await import('qrcode');
  return { code, qr_png: (await toBuffer(code, { scale: 8 })).toString('base64') };
}

export const addCredentials: Routes = (app, practice) => {
  const path = (end: string) => `/api/v1/users/:id${end}`;

  const signInQrs = (account: User) =>
    codesOf(practice, account, 'sign_in').map((code) => ({
      status: QR_STATUS[statusOf(practice, code)],
      issued_at: code.issued_at,
      expires_at: code.expires_at,
      redeemed_at: code.used_at,
    }));
  // Limited to the office's projects. The revoke route searches this same list, so a code for
  // another project is simply not found there.
  const enrolmentCodes = ({ projects }: Office, account: User) =>
    codesOf(practice, account, 'enrolment').filter((code) =>
      projects.some((one) => one.project_id === code.project_id),
    );

  app.get(path('/status'), (c) => {
    const { office, account } = accountOfPath(c, practice);
    // Fetched once for all phones: each phone's `last_seen_at` is the latest among this account's
    // sessions on that device.
    const sessions = sessionsOf(practice, account);
    // Taken from the whole practice, not from the office's projects.
    const training = [...practice.state.projects.values()].filter((project) => project.training);
    return c.json({
      active: !account.deactivated,
      created_at: account.created_at ?? null,
      terms_accepted: !account.terms_required,
      email_verified: isVerified(account),
      password_set: !!account.password,
      password_emailed_at: account.invited_at ?? null,
      passkeys: { count: 0, last_used_at: null },
      enrolment_codes: enrolmentCodes(office, account)
        .slice(0, 5)
        .map((code) => ({
          code_id: code.code_id,
          status: statusOf(practice, code),
          generated_at: code.issued_at,
          project_id: code.project_id,
          expires_at: code.expires_at,
        })),
      devices: phoneList(practice, account).map((phone) => ({
        ...phone,
        last_seen_at: latest(sessions.flatMap((one) => (one.device_id === phone.device_id ? one.last_seen_at : []))),
      })),
      mobile: enrolmentOf(practice, account),
      sign_in_qrs: signInQrs(account),
      training: grantsIn(training, account).map(({ project_id, role }) => ({
        session_name: practice.state.projects.get(project_id)?.project_name,
        session_status: 'open',
        role,
        onboarded: false,
      })),
    });
  });

  /** Whoever holds a sign-in code acts as its user everywhere, so all of the user's roles must be the office's own. */
  function whollyManaged(c: Context): User {
    const { office, account } = accountOfPath(c, practice);
    // `grantsIn` keeps the grants within the office's projects. If the user has 3 grants and only
    // 2 are there, 2 < 3 and the account is refused; a user without grants passes.
    if (grantsIn(office.projects, account).length < account.grants.length) throw new Refused(404, 'not_found');
    return account;
  }
  app.get(path('/sign-in-qr'), (c) => c.json({ items: signInQrs(whollyManaged(c)) }));
  app.delete(path('/sign-in-qr'), (c) => c.json({ revoked: revokeValid(practice, whollyManaged(c), 'sign_in') }));
  app.post(path('/sign-in-qr'), async (c) => {
    const account = whollyManaged(c);
    const byEmail = (await bodyOf(c, fields({ delivery }))).delivery === 'email';
    if (!mayScanToSignIn(account)) throw new Refused(422, 'not_eligible');
    if (byEmail && !isVerified(account)) throw new Refused(422, 'no_verified_email');
    // Must stand before `issueCode`, or the new code would be revoked with the old ones. It also
    // stands after the checks, so that a refused request leaves the earlier code usable.
    revokeValid(practice, account, 'sign_in');
    // A sign-in code belongs to the account as a whole, hence null where an enrolment code names
    // its project.
    const { secret, expires_at } = issueCode(practice, account, 'sign_in', null);
    return c.json({ expires_at, ...(!byEmail && (await shown(signInQr(secret)))) }, 201);
  });

  app.post(path('/enrolment-code'), async (c) => {
    const { office, account } = accountOfPath(c, practice);
    const sent = await bodyOf(c, fields({ project_id: text(), delivery }));
    const { project_id } = sent;
    const byEmail = sent.delivery === 'email';
    // The role must be held in the very project the code is for: an interviewer in one project
    // gets no code for another.
    const works = grantsIn(office.projects, account).some(
      (grant) => grant.project_id === project_id && DEVICE_ROLES.includes(grant.role),
    );
    // An address is enough here, whereas the sign-in route insists on a verified one.
    if (!works || account.deactivated || (byEmail && !emailOf(account))) throw new Refused(422, 'not_eligible');
    const { secret, expires_at } = issueCode(practice, account, 'enrolment', project_id);
    return c.json({ expires_at, max_uses: 1, ...(!byEmail && (await shown(enrolmentQr(project_id, secret)))) }, 201);
  });
  app.post(path('/enrolment-codes/:code/revoke'), (c) => {
    const { office, account } = accountOfPath(c, practice);
    const code = enrolmentCodes(office, account).find(({ code_id }) => code_id === c.req.param('code'));
    if (!code) throw new Refused(404, 'not_found');
    // Only a valid code can be revoked. Otherwise the reply is a 409 that names the state, such as
    // `code_used` or `code_expired`.
    const status = statusOf(practice, code);
    if (status !== 'valid') throw new Refused(409, `code_${status}`);
    code.revoked = true;
    return c.json({ revoked: true });
  });

  /** Strikes a phone off. If people beyond the office's projects use it too, only this user is signed out of it. */
  function revokePhone(c: Context, compromised: boolean) {
    const { office, account } = accountOfPath(c, practice);
    const id = c.req.param('device') ?? '';
    const uses = (user: User) => phonesOf(practice, user).some((phone) => phone.device_id === id);
    // The phone must be in use by this very account; the id of somebody else's phone gives 404.
    if (!uses(account)) throw new Refused(404, 'not_found');
    // Counts only users whom the office cannot see. A phone passed round among the office's own
    // people is not shared in this sense and is removed.
    const shared = [...practice.state.users.values()].some((user) => !sees(office, user) && uses(user));
    // Signing out one user would not deal with a compromised phone, so the request is refused
    // before anything ends.
    if (shared && compromised) throw new Refused(409, 'device_shared');
    // Both conditions are needed: without the first, the other people on the phone would be signed
    // out, and without the second, this user's other phones.
    if (shared) endSessions(practice, (session) => session.user_id === account.user_id && session.device_id === id);
    else removePhone(practice, account, id);
    return { shared };
  }
  app.post(path('/devices/:device/revoke'), async (c) =>
    c.json(revokePhone(c, (await bodyOf(c, fields({ compromised: flag }))).compromised)),
  );

  // Everybody may list and remove their own phones.
  const self = (c: Context): User | undefined => {
    const { user } = atWork(c, practice);
    return user.user_id === c.req.param('id') ? user : undefined;
  };
  app.get(path('/devices'), (c) =>
    c.json({ devices: phoneList(practice, self(c) ?? accountOfPath(c, practice).account) }),
  );
  app.delete(path('/devices/:device'), (c) => {
    const user = self(c);
    // Users remove their own phone directly, without the test for sharing. For someone else's,
    // `compromised` is false, so a shared phone leads to a sign-out and not to a refusal.
    return c.json(user ? removePhone(practice, user, c.req.param('device') ?? '') : revokePhone(c, false));
  });
};
