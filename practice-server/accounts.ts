// The made-up people, places and codes of the practice server. Unit and end-to-end tests sign in with them.

const person = (userId: string, name: string, email: string) => ({ userId, name, email });

export const PRACTICE = {
  /** Every account that is here from the start has this password. */
  password: 'field-practice',

  /** Interviews and registers deaths in the flat project; some of its deaths are under way. */
  interviewer: person('1001', 'Asha Namuna', 'asha@practice.example'),
  /** The same work in three projects. */
  severalProjects: person('1002', 'Ravi Namuna', 'ravi@practice.example'),
  /** Already signed in on three phones. */
  deviceLimit: person('1003', 'Meena Misal', 'meena@practice.example'),
  termsToAccept: person('1004', 'Joseph Misal', 'joseph@practice.example'),
  accessBlocked: person('1005', 'Farida Udaharan', 'farida@practice.example'),
  coder: person('1006', 'Dr Kiran Udaharan', 'kiran@practice.example'),
  supervisor: person('1007', 'Sunita Namuna', 'sunita@practice.example'),
  trainingPending: person('1008', 'Peter Misal', 'peter@practice.example'),
  /** Registers deaths but interviews nobody. */
  reporter: person('1009', 'Lakshmi Namuna', 'lakshmi@practice.example'),
  /** Interviews and then codes the same case, on the phone too. */
  interviewerAndCoder: person('1010', 'Dr Anil Misal', 'anil@practice.example'),
  /** A colleague of `interviewer` in the same project. */
  colleague: person('1011', 'Grace Udaharan', 'grace@practice.example'),
  mentor: person('1012', 'Prof Leela Udaharan', 'leela@practice.example'),
  administrator: person('1013', 'Omar Namuna', 'omar@practice.example'),
  emailUnverified: person('1014', 'Nisha Misal', 'nisha@practice.example'),
  withoutGrant: person('1015', 'David Namuna', 'david@practice.example'),
  /** Codes in the same four projects as `coder`. */
  secondCoder: person('1018', 'Dr Maya Nidarshan', 'maya@practice.example'),
  reviewer: person('1019', 'Dr Rahim Namuna', 'rahim@practice.example'),
  /** Holds one case in coding and one in review. */
  busyCoder: person('1020', 'Dr Neel Misal', 'neel@practice.example'),
  /** Held the interviews that have no registered death. */
  surveyor: person('1021', 'Bina Nidarshan', 'bina@practice.example'),
  dataManager: person('1031', 'Ishita Nidarshan', 'ishita@practice.example'),
  /** Reads the flat project's data, without anybody's name. */
  viewer: person('1032', 'Vikram Misal', 'vikram@practice.example'),
  /** Has no password yet: signs in with `signInCode`. */
  newcomer: { ...person('1016', 'Tara Misal', 'tara@practice.example'), signInCode: 'PRAC-T2CE' },
  /** Has no e-mail address: signs in with the number and the code of six digits. */
  mobileOnly: { userId: '1017', name: 'Gopal Udaharan', phone: '+919000000017', signInCode: '2345-67' },
  /** An account of the public demo server. */
  demo: { userId: '9001', name: 'practice', username: 'practice' },

  /** The deceased of the cases that wait for `supervisor`; `surveyor` is their interviewer. */
  supervised: {
    /** Two registrations, the second with a duplicate flag. */
    reportedTwice: 'Padma Drishtant',
    cancelFlag: 'Bhola Drishtant',
    /** Has a visit note. */
    overdue: 'Nathu Drishtant',
    /** Its interview was broken off. */
    stuck: 'Jamuna Drishtant',
    twoInterviews: 'Keshav Drishtant',
    /** Waits for a coder. */
    submitted: 'Savitri Drishtant',
    coded: 'Yusuf Drishtant',
    withdrawn: 'Girija Drishtant',
  },

  mentorInstitute: { code: 'PMC', name: 'Practice Medical College' },

  enrolmentCode: 'practice-enrolment',
  expiredEnrolmentCode: 'expired-enrolment',
  /** Good for one sign-in of `interviewer`. */
  signInToken: 'practice-sign-in-token',

  projects: {
    /** No organisation units; interviews start directly or from a registered death. */
    flat: { projectId: 'RIVER', name: 'River villages', siteId: 'R1', otherSiteId: 'R2' },
    /** A tree of organisation units; a death is registered before its interview. */
    tree: {
      projectId: 'HILLS',
      name: 'Hill districts',
      siteId: 'H1',
      orgUnitId: 'H-NORTH-1',
      supervisedUnitId: 'H-SOUTH-1',
    },
    /** Direct interviews only; its sites are paused, limited, ended and open. */
    gated: {
      projectId: 'COAST',
      name: 'Coast survey',
      pausedSiteId: 'C1',
      limitedSiteId: 'C2',
      endedSiteId: 'C3',
      siteId: 'C4',
    },
    /** Its interviews come from elsewhere: it is here to be coded, in the fourth project mode. */
    imported: { projectId: 'PLAINS', name: 'Plains archive', siteId: 'P1' },
    training: { projectId: '1', name: 'Training project', siteId: 'T1' },
    demo: { projectId: 'DEMO', name: 'Public demo', siteId: 'D1' },
  },
} as const;

export const PROJECT_SERVER = 'https://practice.tamsel.example';
export const DEMO_SERVER = 'https://demo.tamsel.example';

/** What the enrolment code says when a phone scans it. */
export const enrolmentQr = (
  projectId: string = PRACTICE.projects.flat.projectId,
  code: string = PRACTICE.enrolmentCode,
) => JSON.stringify({ v: 1, server: PROJECT_SERVER, enroll: code, project: projectId });

export const signInQr = (token: string = PRACTICE.signInToken) =>
  JSON.stringify({ v: 1, server: PROJECT_SERVER, sign_in: token });
