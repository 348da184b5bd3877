// A saved profile holds English labels, so that it reads right in whatever language is chosen later.
import { t } from '../../language/i18n';

/**
 * Joins the parts of a label when a profile is built and splits them again for display, so both
 * sides must use this same constant. A different string on one side would leave the whole line as
 * one piece that matches no key.
 */
export const SEPARATOR = ' · ';

/**
 * Being a Map, it finds its own entries alone: a code such as 'constructor' isn't matched by an
 * inherited object property.
 */
const LABELS = new Map(
  Object.entries({
    project_pi: 'Project principal investigator',
    site_pi: 'In-charge',
    interviewer: 'Interviewer',
    interview_supervisor: 'Interview supervisor',
    death_reporter: 'Death reporter',
    data_manager: 'Data manager',
    coder: 'Coder',
    coding_tester: 'Coding tester',
    reviewer: 'Reviewer',
    admin: 'Administrator',
    unmasked_doris: 'Unmasked with DORIS',
    direct: 'Direct interview',
    death_register: 'Death register',
    both: 'Direct interview and death register',
    off: 'Off',
    masked: 'Masked',
  }),
);

/**
 * The keys must equal the saved English text letter for letter, including phrases that
 * savedProfile.ts writes itself, such as 'Whole project'. Rewording one there without changing it
 * here leaves it in English on screen, and profiles already saved still hold the old wording.
 */
const TEXT_KEYS = new Map(
  Object.entries({
    'Project principal investigator': 'profileRoleProjectPi',
    'In-charge': 'profileRoleInCharge',
    Interviewer: 'profileRoleInterviewer',
    'Interview supervisor': 'profileRoleInterviewSupervisor',
    'Death reporter': 'profileRoleDeathReporter',
    'Data manager': 'profileRoleDataManager',
    Coder: 'profileRoleCoder',
    'Coding tester': 'profileRoleCodingTester',
    Reviewer: 'profileRoleReviewer',
    Administrator: 'profileRoleAdministrator',
    'Unmasked with DORIS': 'profileUnmaskedDoris',
    'Direct interview': 'profileDirectInterview',
    'Death register': 'profileDeathRegister',
    'Direct interview and death register': 'profileDirectInterviewAndDeathRegister',
    'Whole project': 'profileWholeProject',
    'Assigned unit': 'profileAssignedUnit',
    'Assigned site': 'profileAssignedSite',
    'Coding allowed': 'profileCodingAllowed',
    'Coding unavailable': 'profileCodingUnavailable',
    'Self-coding': 'profileSelfCoding',
    Inactive: 'profileInactive',
    Off: 'profileOff',
    Masked: 'profileMasked',
    Enabled: 'profileEnabled',
    Disabled: 'profileDisabled',
    Eligible: 'profileEligible',
    Unavailable: 'profileUnavailable',
    'Not supplied by server': 'profileNotSupplied',
    'Project scope': 'profileProjectScope',
    Default: 'profileDefault',
    'Under review': 'profileUnderReview',
  }),
);

/**
 * 'site_pi' gives 'In-charge', while an unlisted code such as 'field_lead' is still readable as
 * 'field lead'.
 */
export const accessLabel = (code: string): string => LABELS.get(code) ?? code.replaceAll('_', ' ');

export const accessProfileDisplayText = (text: string): string =>
  text
    .split(SEPARATOR)
    .map((piece) => {
      // 'Coder · Whole project' is looked up as two pieces, since the combined text is no key.
      const key = TEXT_KEYS.get(piece);
      // Names of units and sites have no key and pass through as they are.
      return key ? t(key) : piece;
    })
    .join(SEPARATOR);
