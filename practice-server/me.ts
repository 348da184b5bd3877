import { accessOf } from './access';
import { endSessions, phoneList, removePhone } from './auth';
import { count, day, fields, oneOf, text, uuid } from './checks';
import { atWork, bodyOf, isPassword, queryOf, Refused, type Routes, signedIn } from './practice';

// The user's own endpoints: access, terms, devices, notifications, and the end of an account.

const PAGE = 100;

const batch = fields({
  schema: oneOf(1),
  batch_id: uuid,
  day,
  app_version: text(/^\d+\.\d+\.\d+$/, 'three numbers'),
  variant: oneOf('collect', 'orvo'),
  platform: oneOf('android'),
  device_type: oneOf('phone', 'tablet', 'emulator', 'other'),
  ram_bucket: oneOf('unknown', 'lt2', '2_3', '4_5', '6_7', '8_11', '12plus'),
  core_bucket: oneOf('unknown', '1_2', '3_4', '5_8', '9plus'),
  manufacturer: oneOf(
    ...['unknown', 'samsung', 'google', 'xiaomi', 'oneplus', 'motorola', 'oppo', 'vivo', 'apple', 'other'],
  ),
  metrics: fields({ foreground_ms: count, launches: count, crashes: count, errors: count }),
});

export const addMe: Routes = (app, practice) => {
  const path = (end: string) => `/api/v1/me${end}`;

  app.get(path('/access'), (c) => {
    const { user, session } = atWork(c, practice);
    if (session.csrf) c.header('X-CSRFToken', session.csrf);
    return c.json(accessOf(practice, user));
  });

  app.post(path('/terms'), async (c) => {
    const { user } = signedIn(c, practice);
    await bodyOf(c, fields({ accept_terms: oneOf(true) }));
    Object.assign(user, { terms_required: false, password_change_required: false });
    return c.json({ accepted: true });
  });

  app.get(path('/devices'), (c) => {
    const { user, session } = atWork(c, practice);
    const devices = phoneList(practice, user).map((phone) => ({
      ...phone,
      current: phone.device_id === session.device_id,
    }));
    return c.json({ devices });
  });

  app.delete(path('/devices/:id'), (c) => {
    const { user, session } = atWork(c, practice);
    const id = c.req.param('id') ?? '';
    return c.json({ ...removePhone(practice, user, id), current: id === session.device_id });
  });

  app.post(path('/account/delete'), async (c) => {
    const { user } = atWork(c, practice);
    const { password } = await bodyOf(c, fields({ password: text() }));
    if (!isPassword(password, user.password)) throw new Refused(422, 'wrong_password');
    if (user.host !== 'demo') throw new Refused(409, 'deletion_refused', { reason: 'not_demo_project' });
    const { deaths, drafts, interviews } = practice.state;
    const shared = [...drafts.values()].some(
      (draft) => draft.user_id !== user.user_id && deaths.get(draft.death_id ?? '')?.registered_by === user.user_id,
    );
    if (shared) throw new Refused(409, 'deletion_refused', { reason: 'shared_case' });
    endSessions(practice, (session) => session.user_id === user.user_id);
    for (const [id, death] of deaths) if (death.registered_by === user.user_id) deaths.delete(id);
    for (const table of [drafts, interviews]) {
      for (const [id, record] of table) if (record.user_id === user.user_id) table.delete(id);
    }
    practice.state.users.delete(user.user_id);
    return c.json({ deleted: true });
  });

  app.post(path('/deletion-request'), async (c) => {
    const { user } = atWork(c, practice);
    await bodyOf(c, fields({}));
    practice.state.reports.set(`deletion-request:${user.user_id}`, { at: new Date(practice.now()).toISOString() });
    return c.json({ received: true });
  });

  app.get(path('/notifications'), (c) => {
    const { user, session } = atWork(c, practice);
    const after = Number(queryOf(c, { after: text(/^\d+$/, 'a whole number') }).after);
    const notifications = [...practice.state.notifications.values()]
      .filter((item) => item.user_id === user.user_id && item.id > after && item.session_id !== session.session_id)
      .slice(0, PAGE)
      .map(({ user_id: _, session_id: __, ...item }) => item);
    return c.json({ notifications, next_cursor: notifications.at(-1)?.id ?? after });
  });

  app.post('/api/v1/analytics/app/batches', async (c) => {
    atWork(c, practice);
    const sent = await bodyOf(c, batch);
    practice.state.reports.set(`telemetry:${sent.batch_id}`, sent);
    return c.json({ accepted: true });
  });
};
