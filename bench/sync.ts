/** Sending what a week in the field has left on the phone, with a server that answers at once. */
import { performance } from 'node:perf_hooks';
import { PRACTICE, PROJECT_SERVER } from '../practice-server/accounts';
import { passwordEnrolAndSignIn } from '../src/accounts/enrolment';
import type { DraftEnvelope } from '../src/model/draft';
import { createInterviewerDb, lockAll, openInterviewerDb } from '../src/store/db/interviewerDb';
import { markCompleted } from '../src/store/drafts/draftLifecycle';
import { createDraftStore } from '../src/store/drafts/drafts';
import { uploadQueuedWork } from '../src/sync/upload/uploadQueue';
import { connectTestPhone } from '../src/testing/testPhone';
import { photo, takePhoto } from '../src/testing/testWork';
import { type Figure, middle } from './figure';
import { draft } from './store';

/**
 * How many interviews are queued in each round, and how many must be sent.
 */
const INTERVIEWS = 100;
const ROUNDS = 5;
const PHOTO_KB = 300;
const { interviewer, password, projects } = PRACTICE;
const { projectId, siteId } = projects.flat;

/** The practice server would ask for consent before it takes the informant's name. */
function interview(): DraftEnvelope {
  // Only the copy loses the name. The key stays, so the number of answers is the same.
  const full = draft(crypto.randomUUID());
  return { ...full, data: { ...full.data, Id10007: '' } };
}

export async function run(): Promise<Figure[]> {
  const phone = connectTestPhone();
  await passwordEnrolAndSignIn(PROJECT_SERVER, interviewer.email, password, 'Bench phone', '0.3.31');
  await createInterviewerDb(interviewer.userId, '123456');
  const db = await openInterviewerDb(interviewer.userId);
  const store = createDraftStore(db, { projectId, siteId });

  // The sample photo stands at the start and zeros fill the rest, up to 300,000 bytes. The sample
  // may not be longer than that, or `set` throws.
  const picture = new Uint8Array(PHOTO_KB * 1000);
  picture.set(photo());

  const taken: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // The queue is filled anew in each round, because sending empties it. Every interview has a
    // new id, so nothing is sent twice.
    for (let number = 0; number < INTERVIEWS; number++) {
      const finished = interview();
      // The photo comes first, as the answer has to hold what `takePhoto` returns when the draft
      // is saved. The interview is completed last, with all its parts in the store.
      finished.data.md_im1 = await takePhoto(db, finished.id, 'md_im1', picture);
      await store.save(finished);
      await markCompleted(db, finished.id, { valid: true, issues: [] });
    }
    // Only the sending is timed, not the saving of the interviews and photos.
    const begun = performance.now();
    const { sent } = await uploadQueuedWork(interviewer.userId, db);
    taken.push(performance.now() - begun);
    // Fewer interviews would make the time look better than it is, and more would mean that an
    // earlier round had left some behind. Either ends the measurement.
    if (sent !== INTERVIEWS) throw new Error(`only ${sent} were sent`);
  }
  await lockAll();
  phone.disconnect();
  const answers = Object.keys(interview().data).length;
  const size = `${INTERVIEWS} interviews of ${answers} answers and a photo of ${PHOTO_KB} kB, the server's work included`;
  return [{ name: 'Send queued interviews', size, ...middle(taken), unit: 'ms', limit: 4000 }];
}
