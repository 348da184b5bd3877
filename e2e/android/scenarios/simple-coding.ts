// In a project without DORIS a coder searches for the causes, looks them up and finds the case not codeable.
import { PRACTICE } from '../../../practice-server/accounts';
import { back, fill, press, see } from '../device/finger';
import { chooseProject, openCategory, signIn } from '../steps';

const { gated } = PRACTICE.projects;

export async function play(): Promise<void> {
  await signIn(PRACTICE.coder, gated.name);
  await press('Code');
  await chooseProject(gated);
  await press('Start a random case');
  await openCategory('COD Assessment');
  await fill('Immediate cause', 'pneumonia');
  await press(/^J18\.9 /);
  await press('VA Definitions');
  await fill('Filter VA definitions', 'pneumonia');
  await back();
  await press(/ICD Codes/i);
  await see('Table A1.');
  await back();
  await press('Not Codeable');
  await see('Report Issue');
}
