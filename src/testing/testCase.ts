import { PRACTICE } from '../../practice-server/accounts';
import { deskOf } from '../../practice-server/coding/testDesk';
import { createPracticeServer } from '../../practice-server/server';
import { createWorkspaceApi, type WorkspaceTransport } from '../coding/workspaceApi';
import { NetworkError } from '../model/errors';

/** Stands between a request and the server; `pass` sends it on. */
type Interference = (pass: () => Promise<unknown>) => Promise<unknown>;

/** A coder who holds a case of this project on a practice server of their own. */
export async function takeTestCase(projectId: string) {
  const server = createPracticeServer({ deaths: 3 });
  const desk = await deskOf(server, PRACTICE.coder);
  const { forms } = await desk.getCodingAvailable({ projectId });
  const { va_sid: vaSid } = await desk.allocateCoding(forms.at(-1)?.va_sid, projectId);
  const sent: { path: string; json: unknown }[] = [];
  const interferences = new Map<string, Interference>();

  const request: WorkspaceTransport = (path, options) => {
    sent.push({ path, json: options?.json });
    const pass = () => desk.request(path, options);
    const [part = '', interfere] = [...interferences].find(([part]) => path.includes(part)) ?? [];
    interferences.delete(part);
    return interfere ? interfere(pass) : pass();
  };

  return {
    desk,
    request,
    api: createWorkspaceApi(request),
    identity: { vaSid, mode: 'coding' as const },
    work: () => server.state.interviews.get(vaSid)?.work,
    /** The bodies sent so far to paths that contain `part`. */
    bodies: (part: string) => sent.filter(({ path }) => path.includes(part)).map(({ json }) => json),
    failNext: (part: string, error: unknown) => void interferences.set(part, () => Promise.reject(error)),
    /** The next such request reaches the server, and its reply is lost. Some browsers then send it again by themselves. */
    loseNextReply: (part: string, sendsAgain = false) =>
      void interferences.set(part, async (pass) => {
        await pass();
        if (sendsAgain) return pass();
        throw new NetworkError();
      }),
    /** Holds the next such request back, or only its reply; the result lets it through and waits for the reply. */
    holdNext(part: string, held: 'request' | 'reply' = 'request'): () => Promise<void> {
      const gate = Promise.withResolvers<void>();
      let reply: Promise<unknown> | undefined;
      interferences.set(part, (pass) => {
        const passed = held === 'request' ? gate.promise.then(pass) : pass();
        reply = Promise.all([passed, gate.promise]).then(([answer]) => answer);
        return reply;
      });
      return async () => {
        gate.resolve();
        await reply?.catch(() => {});
        await new Promise((resolve) => setTimeout(resolve));
      };
    },
  };
}

export type TestCase = Awaited<ReturnType<typeof takeTestCase>>;
