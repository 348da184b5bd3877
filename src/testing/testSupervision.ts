// A signed-in, unlocked account at a practice server that holds the supervisor's cases.
import { PRACTICE, PROJECT_SERVER } from '../../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../accounts/enrolment';
import { setSecureItem } from '../platform/secureStore.node';
import { createInterviewerDb, deleteInterviewerDb, lockAll, openInterviewerDb } from '../store/db/interviewerDb';
import { connectTestPhone } from './testPhone';

export type SupervisedPhone = Awaited<ReturnType<typeof signInAmongCases>>;

export async function signInAmongCases({ userId, email }: { userId: string; email: string }) {
  const phone = connectTestPhone();
  phone.server.reset(3);
  await setSecureItem('ui_locale', 'en');
  await passwordEnrolAndSignIn(PROJECT_SERVER, email, PRACTICE.password, 'Test phone', '0.3.31');
  await createInterviewerDb(userId, '246810');
  const { deaths, interviews } = phone.server.state;

  function deathOf(name: string) {
    const death = [...deaths.values()].findLast(({ fields }) => fields.deceased_name === name);
    if (!death) throw new Error(`${name} is not seeded`);
    return death;
  }
  function interviewOf(name: string) {
    const interview = [...interviews.values()].find(({ death_id }) => death_id === deathOf(name).death_id);
    if (!interview) throw new Error(`${name} has no interview`);
    return interview;
  }

  return {
    ...phone,
    userId,
    db: await openInterviewerDb(userId),
    deathOf,
    interviewOf,
    /** The query with which a revision screen opens the interview. */
    revisionQuery(name: string): string {
      const { draft_id: draftId, va_sid: vaSid, project_id: projectId } = interviewOf(name);
      return String(new URLSearchParams({ userId, draftId, vaSid, projectId, siteId: deathOf(name).site_id }));
    },
    async end() {
      await lockAll();
      await deleteInterviewerDb(userId);
      phone.disconnect();
    },
  };
}
