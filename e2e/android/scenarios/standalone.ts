// Without a server: an interview is coded on the phone, backed up, restored and exported.
import { allViews, back, fill, isPressable, nameOf, press, pressId, screenText, see, touch } from '../device/finger';
import { host, phone } from '../device/phone';
import {
  answerSection,
  answerUntil,
  backUp,
  chooseLanguage,
  choosePin,
  openSettings,
  PASSPHRASE,
  writeCertificate,
} from '../steps';

/**
 * Serves twice: it is the code entered in the certificate and the text looked for in the exported
 * file.
 */
const CAUSE = 'CA40.Z';

export const extra = { appVariant: 'orvo' };

/**
 * Takes the phone from its first start to a finished profile without signing in; choosePin comes
 * last, as it does in signIn.
 */
async function setUp(): Promise<void> {
  await chooseLanguage();
  await press(/^Use on this phone only/);
  await fill(/^Name/, 'Asha Namuna');
  await fill(/^Country/, 'India');
  await fill(/^Age/, '34');
  await press('Female');
  // Several buttons share the name Low, so a press by name could not tell them apart. They are
  // collected once and touched one after the other.
  for (const level of allViews().filter((view) => isPressable(view) && nameOf(view) === 'Low')) await touch(level);
  await press('Create standalone account');
  await choosePin();
}

export async function play(): Promise<void> {
  await setUp();
  await press('New interview');
  await press('Select all');
  await press('Respondent agrees');
  await fill(/Identification code/, 'AN7');
  await answerUntil('Complete');
  await answerSection();
  await press('Complete');

  // The count holds because this phone started empty and has exactly one completed interview.
  await press('Pending coding (1)');
  await press('Code');
  await writeCertificate(CAUSE);
  await press(/^Save (Step 1|cause of death)$/);
  await see(/Coded/);
  await pressId(/^header-back$/);

  await openSettings();
  await press('Profile and project access');
  await see('Asha Namuna');
  await back();
  await backUp();
  await press('Restore from a backup');
  await fill(/^Backup passphrase/, PASSPHRASE);
  await press('Choose the backup file');
  // The backup is restored on the phone that made it, so its one record must be recognised as
  // present and not be added again.
  await see('0 records restored, 1 already here');
  await press('Export my records');
  await press('Export as CSV');
  await see('1 records shared.');
  // The last file handed over is the export, as the backup was shared earlier. If there is no
  // file, the decoder gives an empty text and the check fails as it should.
  if (!new TextDecoder().decode(phone.handedOver.at(-1)?.bytes).includes(CAUSE))
    host.fault('the export lacks the cause');

  await press('Offline profile');
  await see('Who codes on this device.');
  await back();

  await press('Check the coding tools');
  await press('Run engine check');
  await press('Run SmartVA check');
  await see('SmartVA check: passed');
  // The wait above is only for the SmartVA line. This looks through the whole screen, so a failure
  // reported by the engine check counts too.
  if (/FAILED/.test(screenText())) host.fault(`a check of the engines failed: ${screenText()}`);
  await back();

  await press('User guide');
  await press(/^Try DORIS/);
  await press(/^Example 1/);
  await press('Process current certificate');
  await see(/Use DORIS result/);
}
