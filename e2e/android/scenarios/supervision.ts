// A supervisor edits a registered death and opens an interview to correct it.
import { PRACTICE } from '../../../practice-server/accounts';
import { fill, press, pressOnCard, see } from '../device/finger';
import { signIn } from '../steps';

const { supervised, projects } = PRACTICE;

const openCase = (deceased: string) => pressOnCard(/^supervision-case-/, deceased, 'View details');

export async function play(): Promise<void> {
  await signIn(PRACTICE.supervisor, projects.tree.name);
  await openCase(supervised.cancelFlag);
  await press('Edit death report');
  await fill(/^Name of the deceased/, 'Bhola Misal');
  await press('Save');
  await see('Last edited by');
  await press(/^Total in scope/);
  await openCase(supervised.submitted);
  await press('Edit interview');
  await see(/Section \d+ of/);
}
