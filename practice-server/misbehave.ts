import { count, fields, finite, flag, oneOf, optional, text } from './checks';

// What the server may be told to do wrong, for the next requests to a path.

export interface Misbehaviour {
  /** Any method when absent. */
  method?: string | undefined;
  /** The path without its query; * stands for any characters. */
  path: string;
  /** For how many requests; 1 when absent. */
  times?: number | undefined;
  delayMs?: number | undefined;
  /** Refuses with this status and code. */
  status?: number | undefined;
  code?: string | undefined;
  /** Breaks the connection before the request is handled, or after everything is stored. */
  drop?: 'before' | 'after' | undefined;
  /** Answers with the page of a proxy instead of the server's reply, with `status` or 502. */
  proxyPage?: boolean | undefined;
  /** Adds this to the time in the reply's Date header. */
  clockOffsetSeconds?: number | undefined;
}

export const misbehaviour = fields({
  method: optional(text(/^[A-Z]+$/, 'a method in capital letters')),
  path: text(),
  times: optional(count),
  delayMs: optional(count),
  status: optional(count),
  code: optional(text()),
  drop: optional(oneOf('before', 'after')),
  proxyPage: optional(flag),
  clockOffsetSeconds: optional(finite),
});

/** The connection broke: the client learns nothing, not even a status. */
export class Dropped extends Error {}

const matches = (pattern: string, path: string) =>
  new RegExp(
    `^${pattern
      .split('*')
      .map((part) => part.replace(/[^\w/-]/g, '\\$&'))
      .join('.*')}$`,
  ).test(path);

const proxyPage = (status = 502) =>
  new Response(`<!doctype html><title>No server</title><h1>${status}</h1>`, {
    status,
    headers: { 'Content-Type': 'text/html; charset=utf-8' },
  });

export function createMisbehaviour(now: () => number) {
  let rules: (Misbehaviour & { left: number })[] = [];

  const take = (request: Request) => {
    const { pathname } = new URL(request.url);
    const rule = rules.find(
      ({ method, path }) => (!method || method === request.method) && matches(path, decodeURI(pathname)),
    );
    if (rule) {
      rule.left -= 1;
      rules = rules.filter(({ left }) => left > 0);
    }
    return rule;
  };

  const badly = async (rule: Misbehaviour | undefined, answer: () => Promise<Response>): Promise<Response> => {
    if (rule?.delayMs) await new Promise((resolve) => setTimeout(resolve, rule.delayMs));
    if (rule?.drop === 'before') throw new Dropped();
    if (rule?.proxyPage) return proxyPage(rule.status);
    if (rule?.status) return Response.json(rule.code ? { code: rule.code } : {}, { status: rule.status });
    const response = await answer();
    if (rule?.drop === 'after') throw new Dropped();
    return response;
  };

  return {
    add(rule: Misbehaviour) {
      rules.push({ ...rule, left: rule.times ?? 1 });
    },
    list: () => rules,
    clear() {
      rules = [];
    },
    async answer(request: Request, handle: () => Promise<Response>): Promise<Response> {
      const rule = take(request);
      const response = await badly(rule, handle);
      response.headers.set('Date', new Date(now() + (rule?.clockOffsetSeconds ?? 0) * 1000).toUTCString());
      return response;
    },
  };
}
