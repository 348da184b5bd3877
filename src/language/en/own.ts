import type { Texts } from './types';

/**
 * Sentences that a screen needs beside the shared keys, which the server's language packs translate too.
 * Add a line here, and its Hindi in hi/own.ts, instead of writing a text into a screen.
 */
export const ownTexts = {
  dataLocked: 'The app locked before this was finished. Nothing was changed. Unlock it and try again.',
  dataBackupCheck: 'This app cannot see whether the file arrived. Check that it is where you meant to save it.',
  dataBackupLeavesOut: 'Contact attempts, planned visits, revisions and a registration that is not saved yet are left out: sync before you change phones.',
  dataRestoreOlderTitle: 'Take the newer records?',
  dataRestoreOlder: "{count} records in the backup are newer than on this phone. Taking them replaces this phone's version.",
  dataRestoreTake: 'Take the newer ones',
  dataRestoreKeep: "Keep this phone's",
  dataRestoreOthers: 'All other records are restored either way.',
  profileNameHint: 'Letters A to Z and spaces',
  profileAgeHint: '18 to 89, or 99 if not stated',
  datePickerDay: 'Day',
  datePickerMonth: 'Month',
  refusalRefreshFailed: "Could not refresh the server's refusal. Check the connection and try again.",
  refusalFetched: 'The server recorded a refusal. Previous answers were removed; confirm consent again to continue.',
  grantConsentTitle: 'Confirm consent',
  grantConsentMessage: 'Has the respondent now agreed to the interview? Removed answers will not be restored.',
  grantConsentAction: 'Yes, consent granted',
  registrationRefused: 'The interview was refused. Start a direct interview to save the refusal.',
  queuedRefusalTitle: 'Record the refusal?',
  queuedRefusalMessage: 'This registration will not be sent. Interviews held under its consent, finished ones too, lose every answer, recording and photograph. This cannot be undone.',
  queuedRefusalAction: 'Yes, record the refusal',
  registrationChanged: 'This registration changed. Review the latest values and make your correction again.',
  registrationTooLate: 'The server already has this death and a finished interview of it, so this can no longer be sent. You can discard it.',
  registrationInterviewDiscard: 'Discard this registration and the interview that waits with it? Both will be deleted from this phone.',
  registrationHoldsInterview: 'An interview waits for this registration. Edit the registration so that both can be sent. To discard it, first delete the interview under Interviews; if that is completed, reopen it before.',
  interviewElsewhere: 'You began this interview on another device. Connect to the internet to go on with it here.',
  state_closed: 'Closed',
  revisionOvertaken: 'This interview was corrected after you began to revise it. Revise it again: your changes are kept and entered into the corrected interview.',
  correctionLost: 'The phone was locked before your changes to an interview were sent, so they are lost. Open the interview again and enter them once more.',
  browserSignedOut: 'You have been signed out. What you typed is still here: keep this page open, sign in again in the new tab with the same account, then come back.',
  codingNotSent: 'The interview was sent without your latest coding work.',
  codingKeptHint: 'A copy stays on this phone for its coding. If it is under Local cases, you can finish the coding there. Dismiss deletes the copy.',
  codingDropTitle: 'Delete the coding work?',
  codingDropMessage: 'The interview is on the server and stays there. Its copy on this phone is deleted, with the certificate, note and grades that were not sent. This cannot be undone.',
} as const satisfies Texts;
