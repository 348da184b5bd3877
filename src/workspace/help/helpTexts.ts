// The built-in guide of each screen of the browser front end. A server may send newer texts.

export interface HelpSection {
  /**
   * A section of a reply is kept only if its heading is text and its items are an array. In the
   * test, `{ heading: 'Two' }` has no items and drops out of the list, while the section beside it
   * survives.
   */
  heading: string;
  /**
   * Items are filtered one by one, so a bad item does not cost the section its place: `['a', 1]`
   * becomes `['a']`. A section whose items are all unusable is still kept, with an empty array,
   * and still counts as a section when the reply's list is weighed against the built-in one.
   */
  items: string[];
}

/**
 * One complete guide, whether it is built in or merged from a reply. No field is optional, because
 * `normalizeHelpPayload` takes the built-in entry as the fallback for each field and must find a
 * value there. A field added here needs a value in each entry of the table below and a line in
 * that merge, which builds its result field by field and does not spread the fallback.
 */
export interface HelpEntry {
  /**
   * A reply may send this as `stage_badge` or `stageBadge`. The first name wins unless it is null
   * or absent; a value of the wrong type under the first name does not lead on to the second, but
   * straight to the built-in badge.
   */
  stageBadge: string;
  /**
   * A reply's title is trimmed before use. One that is missing, not text or only spaces gives way
   * to the built-in title, so the title ' ' in the test leaves the home page's own in place.
   */
  title: string;
  /**
   * Trimmed and replaced in the same way as the title, so ' New ' arrives as 'New'. The badge, the
   * slug and the label are not trimmed: a usable text in a reply is taken for them exactly as it
   * was sent.
   */
  summary: string;
  /**
   * A reply replaces this list as a whole and does not merge it by position. One usable bullet in
   * a reply therefore takes the place of all four built-in ones, while a list such as `[1]`, which
   * is empty after filtering, leaves the built-in four untouched. A server that wants to change a
   * single bullet has to send the others too.
   */
  bullets: string[];
  /**
   * Also replaced as a whole, as soon as at least one section of the reply is usable. If the home
   * page's reply brings one good section, both built-in sections disappear from the result, even
   * if their headings differ from the new one. An empty or unusable list keeps the built-in
   * sections.
   */
  sections: HelpSection[];
  /** The path of the full guide on the server. */
  helpSlug: string;
  /**
   * Falls back independently of `helpSlug`. A reply that sends a new slug without a label keeps
   * the built-in label, so a server that points to a different guide has to send both for the
   * wording to match the target.
   */
  helpLabel: string;
}

/**
 * Slug and label of a guide stand together in one object, so the entries that spread it cannot
 * pair a path with another guide's name. This pair serves `home` and `settings`, and through
 * `home` also the screens that have no entry. A slug must begin with a single slash or be a full
 * web address: `openHelpGuide` ignores anything else without a message, so 'help/getting-started'
 * would open nothing.
 */
const GETTING_STARTED = { helpSlug: '/help/getting-started', helpLabel: 'Getting Started Guide' };
/**
 * Shared by the five entries of the first two stages: `deathRegistration`, `myRegisteredDeaths`,
 * `collection`, `interview` and `caseDetail`. A change here moves all of them at once. To send
 * just one of these screens to another guide, give that entry its own slug and label instead, as
 * `caseView` and `mentoring` do.
 */
const DATA_COLLECTION = { helpSlug: '/help/data-collection', helpLabel: 'Data Collection Guide' };
/**
 * Shared by the queue and the case screen of both coding and reviewing, so stages 3 and 4 lead to
 * the same guide. `caseView` also covers these stages but carries its own pair, and a change here
 * does not reach it.
 */
const CODING = { helpSlug: '/help/coding-workflow', helpLabel: 'Coding Workflow Guide' };
/**
 * Shared by `supervision` and `organization`. As with the other pairs, the entries spread it
 * first, so a `helpSlug` or `helpLabel` written further down in an entry would override the shared
 * one.
 */
const USER_ROLES = { helpSlug: '/help/user-roles', helpLabel: 'User Roles Guide' };

/**
 * The first argument becomes the heading and the remaining ones are gathered into a new `items`
 * array: the call in `settings` passes three texts and gets one heading with two items. All
 * arguments are strings, so the type checker cannot notice a forgotten heading; the first item
 * would silently take its place. A call with a heading alone gives an empty `items` array.
 */
const section = (heading: string, ...items: string[]): HelpSection => ({ heading, items });

/**
 * Each key is a screen name, and the same name goes into the request path in
 * `fetchContextualHelp`, so renaming a key also changes what the server is asked for. `satisfies`
 * checks the entries against `HelpEntry` but keeps the exact keys, which `builtInHelp` needs for
 * its cast and for `home`. The `home` entry must stay, since unknown names resolve to it. Entries
 * are handed out by reference, and a reply that is an array even puts the built-in object itself
 * into the fetched map, so callers must not modify them. Button names quoted in the texts are
 * plain strings and do not follow a renamed button.
 */
export const SCREEN_HELP_CONFIG = {
  home: {
    ...GETTING_STARTED,
    stageBadge: 'All 5 Stages · Workspace Overview',
    title: 'Your Tamsel Workspace',
    summary: 'The work that is waiting for you in each of your roles, and the way to the next step.',
    bullets: [
      'Your work: Each of your roles has its own counts and a button for its next step.',
      'Projects: Each role names the projects in which you have it.',
      'Menu: It lists only the pages that your roles may open.',
      'Something missing: Ask the manager of your project for the role that you need.',
    ],
    sections: [
      section(
        'How the 5-Stage Process Works',
        'Stage 1, death register: a death is reported, with a way to reach the family.',
        'Stage 2, family interview: an interviewer asks for consent and goes through the questionnaire.',
        'Stage 3, medical coding: a coder reads the interview and finds the underlying cause of death.',
        'Stage 4, quality review: a reviewer assesses coded cases a second time.',
        'Stage 5, summary reports: the causes are counted by area, age and sex.',
      ),
      section(
        'Understanding Your Scope (Within Area vs All)',
        "A role 'Within Area' covers your unit and every unit below it.",
        "A role for 'All' covers the whole project.",
      ),
    ],
  },
  deathRegistration: {
    ...DATA_COLLECTION,
    stageBadge: 'Stage 1 of 5 · Death Register',
    title: 'Registering a Death',
    summary: 'Record who died, when and where, so that an interviewer can find and visit the family.',
    bullets: [
      'Place: Choose the project and the place. They decide who sees the death.',
      'The deceased: Give the name, the sex, the date of death, and the date of birth or the age.',
      'The family: An address and a phone number help the interviewer to arrange a visit.',
      'Consent: Where the project asks for it, record whether the informant agrees.',
    ],
    sections: [
      section(
        'Filling Out the Death Register',
        'Look in the list of deaths first, so that nobody is registered twice.',
        'If the date of birth is not known, give the age as closely as the family can.',
        'When you save, any field that needs correcting is marked.',
      ),
      section(
        'Save vs Save and Start Interview',
        "'Save' registers the death and leaves the interview for later.",
        "'Save and start interview' also opens the questionnaire. It is offered where you interview.",
      ),
    ],
  },
  myRegisteredDeaths: {
    ...DATA_COLLECTION,
    stageBadge: 'Stage 1 of 5 · Death Register',
    title: 'My Registered Deaths',
    summary: 'The deaths that were registered, and how far the interview of each of them has come.',
    bullets: [
      'Status: Each death shows whether it waits for a visit, is being interviewed or was submitted.',
      'Finding a death: The filters narrow the list.',
      'Corrections: Open a death to correct what was registered.',
      'A new death: Register it once, even if several people report it.',
    ],
    sections: [
      section(
        'Managing Reported Deaths',
        'Keep the address and the phone number up to date, since the interviewer relies on them.',
        'If a death was registered twice, tell your supervisor, who can mark the duplicate.',
      ),
      section(
        'When a Record Locks',
        'A registration can be corrected only while the server still allows it.',
        'If yours can no longer be changed, ask your supervisor.',
      ),
    ],
  },
  collection: {
    ...DATA_COLLECTION,
    stageBadge: 'Stage 2 of 5 · Family Interview',
    title: 'Reported Deaths & Interview Worklist',
    summary: 'The deaths in your area that need an interview, and the interviews that you have begun.',
    bullets: [
      'Visits: Open a death to see how to reach the family and when they expect you.',
      "New interview: 'Start interview' opens the questionnaire with what is known already.",
      "Unfinished interview: 'Resume interview' continues with the answers that were saved.",
      'Submitted interviews: They go on to medical coding.',
    ],
    sections: [
      section(
        'Using Status & Area Filters',
        "'To visit', 'In progress' and 'Submitted' show the deaths at that step.",
        "'My field areas' keeps the list to the units in which you work.",
      ),
      section(
        'Starting, Resuming & Self-Coding',
        'If somebody else has begun an interview for a death, speak to them before you start another.',
        "If you are a coder too, 'Code this case now' opens an interview that you submitted for coding.",
      ),
    ],
  },
  interview: {
    ...DATA_COLLECTION,
    stageBadge: 'Stage 2 of 5 · Family Interview',
    title: 'WHO Verbal Autopsy Questionnaire',
    summary: 'Ask the questions as they are written; which ones come next depends on the answers.',
    bullets: [
      'Consent: Ask for it before the first question, and record a refusal too.',
      'Unknown answers: Record that the respondent does not know instead of guessing.',
      "Narrative: Write down the course of the illness in the respondent's own words.",
      'Documents: Photograph medical papers so that their text can be read.',
    ],
    sections: [
      section(
        'Saving & Navigating Sections',
        'Answers are saved to the server as you go. If saving fails, keep the page open until it succeeds.',
        'You can return to an earlier section and change an answer.',
      ),
      section(
        'Switching Language & Completing the Visit',
        'The language of the questions can be changed at any time; the answers stay.',
        'At the end, record how the visit went and submit the interview.',
      ),
    ],
  },
  caseDetail: {
    ...DATA_COLLECTION,
    stageBadge: 'Stages 1–2 · Case Details & Follow-up',
    title: 'Death Case Details & Visit Log',
    summary: 'What is known about one death, how to reach the family, and what has been tried so far.',
    bullets: [
      'Details: Check the name and the date of death before you call or visit.',
      'Contact: The address and the phone numbers come from the registration.',
      'Attempts: Log every call and visit, also those that reached nobody.',
      'Interview: Start or resume it from here.',
    ],
    sections: [
      section(
        'Logging Contact Attempts & Next Visit',
        "'Log contact attempt' records what came of a call or a visit.",
        "'Set next visit' records when the family expects you.",
      ),
      section(
        'Starting or Resuming the Interview',
        "'Start interview' begins a new interview for this death.",
        "'Resume interview' opens the one that you have begun.",
      ),
    ],
  },
  coding: {
    ...CODING,
    stageBadge: 'Stage 3 of 5 · Medical Coding',
    title: 'Medical Officer Coding Queue',
    summary: 'Take a submitted interview, find its cause of death, and look back at the cases you coded.',
    bullets: [
      'Access: The queue needs the role of coder in a project.',
      'One case at a time: A case that you take is yours until you finish or release it.',
      "Continuing: 'Resume case' opens the case that you hold.",
      "Giving it back: 'Release case' returns it to the queue for another coder.",
    ],
    sections: [
      section(
        'Pick a Case vs Random Allocation',
        "Where the project lets you choose, take a case from the list with 'Pick case'.",
        "Otherwise 'Start a random case' lets the server choose one.",
      ),
      section(
        'Available vs My Coded Cases (Recode Window)',
        "'Available' lists the cases that wait; 'My coded cases' lists those that you finished.",
        "'Recode' opens a finished case again, until the date shown with it.",
      ),
    ],
  },
  caseCoding: {
    ...CODING,
    stageBadge: 'Stage 3 of 5 · Coding a Case',
    title: 'Assigning the Medical Cause of Death',
    summary: 'Read the interview category by category, then record the underlying cause of death.',
    bullets: [
      "Reading: Choose a category in the list, or step through them with 'Previous' and 'Next'.",
      'Colours: A red answer is a finding; a green one is its absence.',
      "Assessments: Where 'Next' is blocked, save the narrative quality or the social autopsy first.",
      "Notes: 'Notes' opens a private note on the case. Save it before you leave.",
    ],
    sections: [
      section(
        'Step 1 (Initial) & Step 2 (Final) Assessment',
        'In step 1, record the causes as you find them in the interview.',
        "In a masked project, SmartVA's suggestion is shown only after step 1 is saved.",
        'In step 2, confirm the final underlying cause. Saving it finishes the case.',
      ),
      section(
        'When a Case Cannot Be Coded',
        'If the interview gives no ground for a cause, report the case as not codeable.',
        'Choose the reason that fits, or describe your own.',
      ),
    ],
  },
  reviewing: {
    ...CODING,
    stageBadge: 'Stage 4 of 5 · Quality Review',
    title: 'Senior Reviewer Queue',
    summary: 'Take a coded case for a second assessment, and look back at the cases you reviewed.',
    bullets: [
      'Access: The queue needs the role of reviewer in a project.',
      'One case at a time: A case that you take is yours until you finish or release it.',
      "Continuing: 'Resume case' opens the case that you hold.",
      "Looking back: 'My reviewed cases' lists those that you finished.",
    ],
    sections: [
      section(
        'Selecting a Case to Review',
        'The list holds the coded cases of your area that wait for a review.',
        "'Review case' takes one and opens it.",
      ),
      section(
        'Blinded Quality Assurance',
        'Judge the cause from the interview itself.',
        "The coder's cause is shown with the case; your assessment is saved beside it.",
      ),
    ],
  },
  caseReviewing: {
    ...CODING,
    stageBadge: 'Stage 4 of 5 · Reviewing a Case',
    title: 'Conducting an Independent Quality Review',
    summary: 'Read the interview for yourself and record your own assessment of the cause of death.',
    bullets: [
      "Reading: Choose a category in the list, or step through them with 'Previous' and 'Next'.",
      "The coder's cause: It stands at the top; 'Details' shows all that the coder saved.",
      'Assessments: Where the project asks for it, grade the narrative yourself.',
      "Notes: 'Notes' opens a private note on the case. Save it before you leave.",
    ],
    sections: [
      section(
        'Completing the Reviewer Assessment',
        'Save your initial assessment in the category for the cause of death.',
        'Then confirm the final cause. Saving it finishes the review.',
      ),
      section(
        'Releasing or Returning a Case',
        "In the queue, 'Release case' gives the case back for another reviewer.",
      ),
    ],
  },
  caseView: {
    helpSlug: '/help/viewing-history',
    helpLabel: 'Viewing History Guide',
    stageBadge: 'Stages 3–4 · Read-Only Case View',
    title: 'Completed Case Summary & Audit Trail',
    summary: 'The answers, the saved causes and the history of one case. Nothing can be changed here.',
    bullets: [
      'Answers: Choose a category to read what the family said.',
      "Causes: 'COD reference' shows what the coder and the reviewer saved.",
      "Certificate: 'COD form (PDF)' prints the result. It is not a legal death certificate.",
      "History: 'Workflow history' lists what happened to the case, and when.",
    ],
    sections: [
      section(
        'Browsing Symptom Categories & COD Reference',
        'A red answer is a finding; a green one is its absence.',
        'The saved causes stand below every category.',
      ),
      section(
        'Recoding Within the Recode Window',
        "To change a cause that you saved, choose 'Recode' in 'My coded cases'.",
        'That is possible until the date shown with the case.',
      ),
    ],
  },
  mentoring: {
    helpSlug: '/help/mentoring-institutes',
    helpLabel: 'Mentoring Institutes Guide',
    stageBadge: 'Stages 3–5 · Medical College Mentoring',
    title: 'Mentoring Institution Portal',
    summary: 'Your institution, its staff, and the districts whose coders it supports.',
    bullets: [
      'Institution: The page shows the institutions to which you belong.',
      'Districts: Each institution supports the districts that are linked to it.',
      "Staff: The institution's administrator adds and removes its staff.",
      'Feedback: Mentors read coded cases and write notes to their coders.',
    ],
    sections: [
      section(
        'How Medical College Mentoring Works',
        'A medical college helps the coders of a district to find causes of death more reliably.',
        "A mentor's note advises the coder; it does not change the saved cause.",
      ),
      section(
        'Roster Management vs District Role Assignment',
        'The roster says who belongs to the institution.',
        'Roles in a district, such as coder or reviewer, are given separately.',
      ),
    ],
  },
  supervision: {
    ...USER_ROLES,
    stageBadge: 'Stage 2 Oversight · Field Supervision',
    title: 'Interview Supervision & Quality Triage',
    summary: 'Follow the deaths of your area, and decide on those that interviewers have flagged.',
    bullets: [
      "Decisions: 'Needs my decision' counts the cases that wait for you.",
      "Delays: 'Overdue revisits' and 'Stuck (30 days)' count cases that are not moving.",
      "Details: 'View details' shows visit notes, possible duplicates and other interviews.",
      'Reasons: Give one with each decision, for those who read the case later.',
    ],
    sections: [
      section(
        'Attention Tiles and the Deaths Tab',
        "Press a tile to list its cases; 'Total in scope' lists every death in your area.",
        "If you interview or report deaths too, 'Needs attention' and 'All cases' switch between this list and your own.",
      ),
      section(
        'Supervisor Actions (Reopen, Duplicate, Close)',
        "'Mark duplicate' closes a death that was registered twice; 'Cancel case' one registered in error.",
        "'Reopen' puts a closed case back to work.",
      ),
    ],
  },
  organization: {
    ...USER_ROLES,
    stageBadge: 'Health System Hierarchy · Within Area',
    title: 'My Health Facility & Organization Tree',
    summary: 'Where you stand among the units of each project, and who works in the units around you.',
    bullets: [
      'Projects: Each project has its own tree of units.',
      "Your place: 'You are here' marks the unit in which you have a role.",
      'People: Open a unit to see its people and their roles.',
      'Access: You can open only the units that your roles allow.',
    ],
    sections: [
      section(
        "Understanding Your 'Within Area' Coverage",
        "A role 'Within Area' covers your unit and every unit below it.",
        'It does not cover the units above or beside yours.',
      ),
      section(
        'Viewing Facility Staff & Sub-Units',
        'Unfold a unit to see the units below it.',
        'If somebody is missing or in the wrong place, tell the manager of your project.',
      ),
    ],
  },
  settings: {
    ...GETTING_STARTED,
    stageBadge: 'Preferences · Display & Device',
    title: 'App Settings & Display Preferences',
    summary: 'Choose the language and the look of the app. Your choices apply to this device only.',
    bullets: [
      'Language: It applies to menus and buttons. The questionnaire has a choice of its own.',
      'Theme: Choose light or dark, or follow the device.',
      'Legibility: Larger text and higher contrast make the screens easier to read.',
    ],
    sections: [section('Display Theme & Language', 'A change shows at once.', 'It is remembered for your next visit.')],
  },
} satisfies Record<string, HelpEntry>;

/** A screen without a guide of its own gets that of the home page. */
export const builtInHelp = (screen: string): HelpEntry =>
  SCREEN_HELP_CONFIG[Object.hasOwn(SCREEN_HELP_CONFIG, screen) ? (screen as keyof typeof SCREEN_HELP_CONFIG) : 'home'];
