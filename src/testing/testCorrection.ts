import type { Interview, PracticeState } from '../../practice-server/state';
import type { Answers } from '../model/draft';
import { sha256HexSync } from '../platform/crypto';

export const answersOnServer = ({ answers_json }: Interview): Answers => JSON.parse(answers_json);

/** As another user or device does it. */
export function correctOnServer({ drafts }: PracticeState, interview: Interview, changes: Answers): void {
  const answers_json = JSON.stringify({ ...answersOnServer(interview), ...changes });
  const corrected = { answers_json, answers_sha256: sha256HexSync(answers_json) };
  for (const record of [interview, drafts.get(interview.draft_id)]) Object.assign(record ?? {}, corrected);
}
