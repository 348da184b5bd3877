/** Which servers a phone may talk to, and the QR codes that bring one to it. */
import { isRecord, type JsonObject } from '../lib/guards';

/** The operator's settings of this build; without them it belongs to the practice server. */
export const ENROLMENT_DOMAIN = (process.env.EXPO_PUBLIC_ENROLMENT_DOMAIN || 'tamsel.example').toLowerCase();
export const DEMO_SERVER = (process.env.EXPO_PUBLIC_DEMO_SERVER || 'https://demo.tamsel.example').toLowerCase();
const MANUAL_SERVER = process.env.EXPO_PUBLIC_MANUAL_SERVER || 'https://practice.tamsel.example';

const CODE = /^[\w-]{8,256}$/;
const TOKEN = /^[\w-]{16,256}$/;
const PROJECT = /^[\w-]{1,64}$/;
const HOST_LABEL = /^[a-z0-9]([a-z0-9-]*[a-z0-9])?$/;

export type EnrolmentErrorKey = 'errBadQr' | 'errServerNotAllowed';

/** Carries the key of the text that the screen shows. */
export class EnrolmentError extends Error {
  readonly key: EnrolmentErrorKey;
  constructor(key: EnrolmentErrorKey) {
    super(key);
    this.name = 'EnrolmentError';
    this.key = key;
  }
}

interface EnrolmentQr {
  server: string;
  code: string;
  project: string;
}

export type ScannedQr = ({ kind: 'enroll' } & EnrolmentQr) | { kind: 'sign_in'; server: string; token: string };

/** An address of a server alone: no path, query, fragment or credentials. */
function bareAddress(text: string): URL | null {
  try {
    const url = new URL(text.trim());
    const { hostname, username, password, pathname, search, hash } = url;
    const bare = hostname && !username && !password && !search && !hash && (pathname === '' || pathname === '/');
    return bare ? url : null;
  } catch {
    return null;
  }
}

const originOf = ({ protocol, host }: URL) => `${protocol}//${host}`.toLowerCase();

export function normalizeHttpsOrigin(text: string): string | null {
  const url = bareAddress(text);
  return url?.protocol === 'https:' ? originOf(url) : null;
}

/** Prefilled where a server is typed by hand. */
export const defaultManualServer: string = normalizeHttpsOrigin(MANUAL_SERVER) ?? '';

export function acceptedServerOrigin(text: string): string | null {
  const url = bareAddress(text);
  if (!url) return null;
  const origin = originOf(url);
  if (origin === defaultManualServer) return origin;
  const host = url.hostname.toLowerCase();
  const ours = host === ENROLMENT_DOMAIN || host.endsWith(`.${ENROLMENT_DOMAIN}`);
  const accepted =
    url.protocol === 'https:' && !url.port && ours && host.split('.').every((label) => HOST_LABEL.test(label));
  return accepted ? origin : null;
}

/** What a user typed as a server, with the scheme that they left out. */
export function manualServerAddress(text: string): string {
  const typed = text.trim();
  return typed === '' || typed.includes('://') ? typed : `https://${typed}`;
}

export const demoServerOrigin = (): string => DEMO_SERVER;

export const isDemoServer = (origin: string | null | undefined): boolean => origin?.toLowerCase() === DEMO_SERVER;

/** Codes that travelled through a text processor come with its quotation marks. */
function parseQr(text: string): JsonObject {
  const plain = text.replace(/[\u201c-\u201f\u2033]/g, '"').replace(/[\u2018-\u201b\u2032]/g, "'");
  let value: unknown;
  try {
    value = JSON.parse(plain);
  } catch {
    // Told below.
  }
  if (!isRecord(value)) throw new EnrolmentError('errBadQr');
  return value;
}

const matches = (pattern: RegExp, value: unknown): value is string => typeof value === 'string' && pattern.test(value);

function allowedServer(server: string): string {
  const origin = acceptedServerOrigin(server);
  if (!origin) throw new EnrolmentError('errServerNotAllowed');
  return origin;
}

function enrolmentOf({ v, server, enroll, project }: JsonObject): EnrolmentQr {
  if (v !== 1 || typeof server !== 'string' || !matches(CODE, enroll) || !matches(PROJECT, project)) {
    throw new EnrolmentError('errBadQr');
  }
  return { server: allowedServer(server), code: enroll, project };
}

export const parseEnrolmentQr = (text: string): EnrolmentQr => enrolmentOf(parseQr(text));

/** Reads what the enrolment screen scans: a code for a new device, or a one-time sign-in. */
export function parseScannedQr(text: string): ScannedQr {
  const value = parseQr(text);
  if (!('sign_in' in value)) return { kind: 'enroll', ...enrolmentOf(value) };
  const { v, server, sign_in } = value;
  if (v !== 1 || typeof server !== 'string' || !matches(TOKEN, sign_in)) throw new EnrolmentError('errBadQr');
  return { kind: 'sign_in', server: allowedServer(server), token: sign_in };
}
