// An interviewer signed in at the practice server, with an open store, for tests of what travels between the two.
import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import { answerRequestsWith } from '../platform/http.node';
import { connectTestPhone } from './testPhone';
import { openTestStore } from './testStore';

export async function signInTestInterviewer(
  person: { userId: string; email: string } = PRACTICE.interviewer,
  serverNow?: () => number,
) {
  const phone = connectTestPhone(serverNow);
  await passwordEnrolAndSignIn(PROJECT_SERVER, person.email, PRACTICE.password, 'Test phone', '0.3.31');
  const db = await openTestStore();
  phone.sent.length = 0;
  return {
    ...phone,
    db,
    userId: person.userId,
    /** The requests since the last call. */
    takeSent: () => phone.sent.splice(0),
    /** From now on `change` may alter the server's reply to a path that ends like this, or do something before it arrives. */
    intercept(end: string, change: (reply: Record<string, unknown>) => unknown): void {
      answerRequestsWith(async (request) => {
        const reply = await phone.server.fetch(request);
        if (!request.url.endsWith(end)) return reply;
        const body = (await reply.json()) as Record<string, unknown>;
        return Response.json((await change(body)) ?? body, { status: reply.status });
      });
    },
    async end() {
      await db.closeAsync();
      phone.disconnect();
    },
  };
}
