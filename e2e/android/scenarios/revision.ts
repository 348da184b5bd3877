// An interviewer opens a submitted interview to revise it.
import { PRACTICE } from '../../../practice-server/accounts';
import { fill, press, see } from '../device/finger';
import { signIn } from '../steps';

export async function play(): Promise<void> {
  await signIn(PRACTICE.surveyor, PRACTICE.projects.tree.name);
  await press(/^Interviews/);
  // The search comes before Revise because that press names no case: the list has to be narrowed
  // to the submitted interview first.
  await fill(/Search/, PRACTICE.supervised.submitted);
  await press(/^Revise/);
  await press('Add more information');
  await see(/Section \d+ of/);
}
