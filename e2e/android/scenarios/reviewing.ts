// A reviewer reads the coder's assessment and looks codes up; then grades an interview of a masked project.
import { PRACTICE } from '../../../practice-server/accounts';
import { back, confirmAlert, fill, press, pressOnCard, see, showKeyboard, until, withId } from '../device/finger';
import { host } from '../device/phone';
import { becomeTablet } from '../device/reactNative';
import { chooseProject, openCategory, openPicker, signIn } from '../steps';

const { flat, tree } = PRACTICE.projects;

/**
 * Expects the certificate to be open, since openPicker looks for its search field. It goes from
 * the search results to an expression, then through a code's details and its hierarchy to the
 * related terms, and takes a single step back at the end.
 */
async function lookUpCodes(): Promise<void> {
  await openPicker('Part II', 'sugar coma');
  await showKeyboard(true);
  // The body is awaited first: before the picker is drawn, a missing footer would say nothing
  // about the layout.
  await until('the picker', () => withId('picker-body'));
  if (withId('picker-footer')) host.fault('an empty footer takes the room that the keyboard leaves');
  await showKeyboard(false);
  await press(/^Has causing condition 5A11/);
  await until('the expression', () => withId('picker-building'));
  await fill(/^Search/, 'pneumonia');
  await press('Details of CA40.Z');
  await press(/hierarchy/i);
  await until('the hierarchy', () => withId('picker-hierarchy'));
  await press('Open perinatal related terms');
  await until('the related terms', () => withId('picker-related'));
  await back();
}

export async function play(): Promise<void> {
  await signIn(PRACTICE.reviewer, flat.name);
  await press('Review');
  await chooseProject(flat);
  await press(/^(Review|Pick) case/);
  await openCategory('COD Assessment');
  await press(/^Coder's cause of death/);
  await lookUpCodes();
  await press('Date of birth precision');
  await press('Date of birth precision: Year-Month');
  await press('Date of birth year');
  // The option is named after the current year, so the step holds in whatever year the scenario
  // runs.
  await press(`Date of birth year: ${new Date().getFullYear()}`);
  await back();

  await press(/^Release case/);
  await confirmAlert('Release');
  await see('Review case released.');
  await chooseProject(tree);
  await pressOnCard(/^queue-case-HILLS/, '', 'Review case');
  await openCategory('Social Autopsy');
  await press('No delay');
  becomeTablet();
  // The tab disappears when the layout changes. openCategory depends on that tab, so from here the
  // category is pressed directly.
  await until('the sidebar', () => !withId('section-rail-tab'));
  await press(/COD Assessment/);
  await see('Process current certificate');
}
