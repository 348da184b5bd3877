/** Checks the server's replies that open a session or enrol a phone, before anything of them is stored. */

import { parseTime } from '../lib/dates';
import { isRecord, type JsonObject } from '../lib/guards';
import type { EnrolmentReply, SessionReply, TokenSet } from '../model/account';
import { malformedReply } from '../model/errors';

const fieldsOf = (value: unknown): JsonObject => (isRecord(value) ? value : {});

export function filledText(value: unknown): string {
  if (typeof value !== 'string' || value === '') throw malformedReply();
  return value;
}

function text(value: unknown): string {
  if (typeof value !== 'string') throw malformedReply();
  return value;
}

function time(value: unknown): string {
  if (Number.isNaN(parseTime(text(value)))) throw malformedReply();
  return text(value);
}

/** Servers send user ids as numbers too. */
export const userIdText = (value: unknown): string => filledText(Number.isFinite(value) ? String(value) : value);

export function parseTokens(reply: unknown): TokenSet {
  const { access_token, access_expires_at, refresh_token, refresh_expires_at } = fieldsOf(reply);
  return {
    access_token: filledText(access_token),
    access_expires_at: time(access_expires_at),
    refresh_token: filledText(refresh_token),
    refresh_expires_at: time(refresh_expires_at),
  };
}

export function parseSessionReply(reply: unknown): SessionReply {
  const { user, terms_required, access } = fieldsOf(reply);
  const { user_id, name } = fieldsOf(user);
  return {
    ...parseTokens(reply),
    user: { user_id: userIdText(user_id), name: text(name) },
    terms_required: Boolean(terms_required),
    access,
  };
}

export function parseEnrolmentReply(reply: unknown): EnrolmentReply {
  const { device_id, device_secret, project, projects } = fieldsOf(reply);
  const { project_id, name } = fieldsOf(project);
  return {
    device_id: filledText(device_id),
    device_secret: filledText(device_secret),
    project: { project_id: text(project_id), name: text(name) },
    projects,
  };
}
