// Why an interview is held back from sending, and what its interviewer can do about it.

export interface Hold {
  /** What releases it: changing or completing the interview again, sending it again, or asking for consent again. */
  solvedBy: 'saving' | 'sending' | 'consent' | 'nothing';
  /** The interviewer may delete the completed interview instead. What nothing releases may always be deleted. */
  mayGiveUp?: true;
  /** What the worklist says of it, and has on the button that sends the interview again. */
  textKey?: string;
  labelKey?: string;
  /** Told before anything else about the interview. */
  isDamage?: true;
}

export const HOLDS = {
  answers_hash_invalid: { solvedBy: 'saving', textKey: 'draftHashInvalidAttention', isDamage: true },
  attachment_missing: { solvedBy: 'saving', textKey: 'draftAttachmentMissing' },
  demo_limit: { solvedBy: 'sending', mayGiveUp: true, textKey: 'demoDraftLimit', labelKey: 'demoDraftRetry' },
  case_conflict: { solvedBy: 'sending', mayGiveUp: true, textKey: 'refusalCaseConflict', labelKey: 'retryHeld' },
  overtaken: { solvedBy: 'sending', mayGiveUp: true, textKey: 'draftOvertaken', labelKey: 'sendThisCopy' },
  /** The standalone home tells it in words of its own. */
  standalone_refused: { solvedBy: 'sending' },
  consent_refused: { solvedBy: 'consent', textKey: 'consentRefusedHeld' },
  /** The same, until the interview is opened: that fetches the refusal from the server. */
  refusal_stale: { solvedBy: 'consent', mayGiveUp: true, textKey: 'consentRefusedHeld' },
  invalid_definition_pin: { solvedBy: 'nothing', textKey: 'draftPinInvalidAttention', isDamage: true },
} satisfies Record<string, Hold>;

export type UploadIssue = keyof typeof HOLDS;

export const holdOf = (issue: UploadIssue | null): Hold | undefined => (issue ? HOLDS[issue] : undefined);
