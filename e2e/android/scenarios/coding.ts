// A coder reads a case with its files, looks at a coded one, codes another and goes through the settings.
import { PRACTICE } from '../../../practice-server/accounts';
import { back, find, isPressable, press, pressOnCard, see, until } from '../device/finger';
import { host, phone } from '../device/phone';
import { agreeWithDoris, openCategory, openSettings, signIn, writeCertificate } from '../steps';

const { flat, tree } = PRACTICE.projects;
const CAUSE = 'CA40.Z';

async function chooseProject(name: string): Promise<void> {
  await press(/^Project: /);
  await press(name);
}

const handedOver = (count: number) => until('the file in another app', () => phone.handedOver.length === count);

export async function play(): Promise<void> {
  await signIn(PRACTICE.coder, flat.name);
  await press('Code');
  await chooseProject(flat.name);
  await press(/^Pick case/);
  await writeCertificate(CAUSE);
  await press('Save Step 1');
  await see('Saved Step 1 choice');
  await agreeWithDoris();
  await press('Save final COD');
  const { interviews } = host.server.state;
  await until('the cause on the server', () =>
    [...interviews.values()].some(({ work }) => work.coder.final?.conclusive_cod?.startsWith(CAUSE)),
  );

  await press(/^My coded cases/);
  await press(/^View case/);
  await press('COD form (PDF)');
  await handedOver(1);
  back();

  await press(/^Available/);
  await chooseProject(tree.name);
  await pressOnCard(/^queue-case-HILLS/, '', 'Pick case');
  await openCategory('Narration');
  // The full-screen viewer stays closed: its animations need a second, native runtime.
  await until('the photo', () => find(isPressable, 'Open image full screen'));
  await press('Play');
  await until('the recording play', () => phone.playing.size > 0);
  await press('Open attached PDF');
  await handedOver(2);
  await press('Notes');
  await see('Private note');
  back();

  await openSettings();
  await press('Profile and project access');
  await see('Roles: Coder');
  back();
  await press('Open-source licences');
  await press('Show other software notices');
  await see('PACKAGE INVENTORY');
}
