// A trainee starts the training and opens a case to code.
import { PRACTICE } from '../../../practice-server/accounts';
import { press, see } from '../device/finger';
import { openCategory, signIn } from '../steps';

export async function play(): Promise<void> {
  // No project is passed to signIn, so the training project is chosen afterwards through the
  // project switch.
  await signIn(PRACTICE.trainingPending);
  await press(/Change project/);
  await press(new RegExp(PRACTICE.projects.training.name));
  await press(/^Interviews/);
  await press('Start');
  await press(/^Training mode/i);
  // Either label will do, whether the project hands out cases at random or lets the coder pick.
  await press(/^(Start a random|Pick) case/);
  await openCategory('COD Assessment');
  await see('Process current certificate');
}
