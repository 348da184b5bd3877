// A reviewer takes a case from the review queue and reads the coder's assessment.
import { PRACTICE } from '../../../practice-server/accounts';
import { press, see } from '../device/finger';
import { openCategory, signIn } from '../steps';

export async function play(): Promise<void> {
  await signIn(PRACTICE.reviewer, PRACTICE.projects.flat.name);
  await press('Review');
  await press(/^(Review|Pick) case/);
  await openCategory('COD Assessment');
  await see('Process current certificate');
}
