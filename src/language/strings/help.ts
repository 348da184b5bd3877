import type { Texts } from './types';

/** The help sheet: what each screen is for, what to do there, and the questions people ask. */
export const helpTexts = {
  helpTryDoris: ['Try DORIS (offline demo)', 'Try DORIS (offline demo)'],
  helpWhatFor: ['What this screen is for', 'What this screen is for'],
  helpWhatToDo: ['What to do now', 'What to do now'],
  helpOpenGuide: ['Open the full guide', 'Open the full guide'],
  helpGuideFailed: ['The guide could not be opened. Check your connection and sign-in.', 'The guide could not be opened. Check your connection and sign-in.'],
  helpOffline: ['You are offline. Work is kept on this phone and goes when the phone is online again.', 'You are offline. Work is kept on this phone and goes when the phone is online again.'],
  helpUnsent: ['{count} items are waiting on this phone. Open Sync and tap Send now.', '{count} items are waiting on this phone. Open Sync and tap Send now.'],
  helpUnsentStandalone: ['{count} items are saved on this phone only.', '{count} items are saved on this phone only.'],
  faqTitle: ['Common questions', 'Common questions'],
  faqSearch: ['Search questions', 'Search questions'],
  faqNone: ['No question matches. Try another word.', 'No question matches. Try another word.'],
  faqGoAccount: ['Open account menu', 'Open account menu'],
  faqGoSent: ['Open Sent', 'Open Sent'],
  faqGoDrafts: ['Open Drafts', 'Open Drafts'],
  faqGoSync: ['Open Sync', 'Open Sync'],
  faqGoSettings: ['Open Settings', 'Open Settings'],
} as const satisfies Texts;
