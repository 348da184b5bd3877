// Prefixes of the small records that belong to one interview, registration or case; the id follows.
export const META = {
  draftConsent: 'consent:draft:',
  registrationConsent: 'consent:reg:',
  /** What the server refused of a registration's identifiers. */
  registrationRefusal: 'registrationRefusal:',
  caseConsent: 'consent:death:',
  /** By the phone's id of a registration: the case that the server made of it. */
  registeredCase: 'registered:',
  /** The server holds the interview's consent as refused. */
  serverRefusedConsent: 'consent:server-refused:',
  /** The interview took over a refused consent. */
  inheritedRefusal: 'consentRefused:',
  standaloneConsent: 'standaloneConsent:',
  resumeAfterConsent: 'consent:resume-who:',
  /** Outlasts an interview that the server has, for its revisions; by that a restored backup knows what was sent since. */
  draftConfig: 'draft-config:',
  serverAttachments: 'server-attachments:',
  /** What the server may have of an interview that this phone has tried to send, or that came from a backup. */
  knownVersions: 'known-versions:',
  /** A newer copy from another device has taken the place of unsent answers, and the interviewer has yet to hear of it. */
  replacedByNewer: 'replaced-by-newer:',
  /** Of drafts, attachments, registrations, case actions and revisions: they share one space of ids. */
  sendError: 'senderr:',
  /** The interview was sent but stays for its on-phone coding. */
  codingLeft: 'coding-left:',
  codingRefused: 'coding-refused:',
  codingNote: 'offlineNote:',
  codingDraft: 'offlineCodDraft:',
  codingQuality: 'offlineNqa:',
  /** Of a project: its cases were fetched, so that what is missing among them is no longer open. */
  casesListed: 'casesListed',
} as const;
