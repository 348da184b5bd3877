// A supervisor edits a registered death and opens an interview to correct it.
import { PRACTICE } from '../../../practice-server/accounts';
import { back, fill, press, pressOnCard, see } from '../device/finger';
import { signIn } from '../steps';

const { supervised, projects } = PRACTICE;

const CARD = /^supervision-case-/;
/**
 * The cards' ids share one prefix, so the name of the deceased has to pick the case.
 */
const openCase = (deceased: string) => pressOnCard(CARD, deceased, 'View details');

export async function play(): Promise<void> {
  await signIn(PRACTICE.supervisor, projects.tree.name);
  await openCase(supervised.cancelFlag);
  await press('Edit death report');
  await fill(/^Name of the deceased/, 'Bhola Misal');
  await press('Save');
  await see('Last edited by');
  await press(/^Total in scope/);
  // The duplicate form is opened and closed again on the same card, with nothing confirmed in
  // between.
  await pressOnCard(CARD, supervised.overdue, 'Mark duplicate');
  await pressOnCard(CARD, supervised.overdue, 'Close');
  await openCase(supervised.twoInterviews);
  await see('Other complete interviews');
  // The next case is opened from its card, so the details of this one have to be left first.
  await back();
  await openCase(supervised.submitted);
  await press('Edit interview');
  await see(/Section \d+ of/);
}
