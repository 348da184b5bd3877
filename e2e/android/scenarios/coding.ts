// A coder reads a case with its files, looks at a coded one, codes another and goes through the settings.
import { PRACTICE } from '../../../practice-server/accounts';
import { back, press, pressId, pressOnCard, see, until, withId } from '../device/finger';
import { host, phone, sleep } from '../device/phone';
import { animated, gesture } from '../device/worklets';
import { agreeWithDoris, chooseProject, openCategory, openSettings, signIn, writeCertificate } from '../steps';

const { flat, tree } = PRACTICE.projects;
const CAUSE = 'CA40.Z';

const handedOver = (count: number) => until('the file in another app', () => phone.handedOver.length === count);

const zoomed = (what: string, value: number) =>
  until(`${what} ${value}`, () => animated.transform?.some((step) => step[what] === value));

async function zoomIntoPhoto(): Promise<void> {
  await press('Open image full screen');
  await until('the photo', () => withId('image-viewer-image'));
  await sleep(); // for its load event
  await press('Zoom in');
  await zoomed('scale', 1.5);
  gesture('Pinch', { scale: 2, focalX: 180, focalY: 320 });
  await zoomed('scale', 3);
  gesture('Pan', { translationX: 40, translationY: 0 });
  await zoomed('translateX', 40);
  gesture('Tap', { x: 180, y: 320 });
  await zoomed('scale', 1);
  await back();
}

export async function play(): Promise<void> {
  await signIn(PRACTICE.coder, flat.name);
  await press('Code');
  await pressId(/^coding-languages-edit$/);
  await press('Save');
  await chooseProject(flat);
  await press(/^Pick case/);
  await writeCertificate(CAUSE);
  await press(/details/i);
  await see('WHO URI');
  await back();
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
  await back();

  await press(/^Available/);
  await chooseProject(tree);
  await pressOnCard(/^queue-case-HILLS/, '', 'Pick case');
  await openCategory('Narration');
  await zoomIntoPhoto();
  await press('Play');
  await until('the recording play', () => phone.playing.size > 0);
  phone.hasPdfViewer = false;
  await press('Open attached PDF');
  await handedOver(2);
  await press('Notes');
  await see('Private note');
  await back();

  await openSettings();
  await press('Profile and project access');
  await see('Roles: Coder');
  await back();
  await press('Open-source licences');
  await press('Show other software notices');
  await see('PACKAGE INVENTORY');
}
