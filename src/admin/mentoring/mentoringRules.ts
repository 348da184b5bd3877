/** A mentoring institution's records, and the rules of its roster. These pages are in English only. */
import type { AccessProject } from '../../model/access';

export interface InstituteDistrict {
  org_unit_id: string;
  unit_name: string;
  unit_code: string;
  project_id: string;
  project_name: string;
}

export interface MentorInstitute {
  institute_code: string;
  institute_name: string;
  /** Whether the signed-in user administers it. */
  is_admin: boolean;
  districts?: InstituteDistrict[];
}

export interface CodingLanguage {
  language_code: string;
  language_name: string;
}

export interface MentoringSummary {
  institutes?: MentorInstitute[];
  languages?: CodingLanguage[];
}

export interface InstituteStaffMember {
  user_id: string;
  name: string;
  email?: string | null;
  job_title?: string | null;
  is_admin: boolean;
  /** Anything but "active" is an open invitation. */
  account_status: string;
}

export const EMPTY_STAFF_FORM = {
  name: '',
  email: '',
  emailConfirm: '',
  jobTitle: '',
  phone: '',
  selectedLanguages: [] as readonly string[],
};
export type StaffForm = typeof EMPTY_STAFF_FORM;

export interface StaffPayload {
  name: string;
  email: string;
  email_confirm: string;
  languages: readonly string[];
  job_title?: string;
  phone?: string;
}

export function validateStaffForm(
  form: StaffForm,
  languagesOffered: number,
): { error: string } | { email: string; payload: StaffPayload } {
  const name = form.name.trim();
  const email = form.email.trim().toLowerCase();
  const email_confirm = form.emailConfirm.trim().toLowerCase();
  const job_title = form.jobTitle.trim();
  const phone = form.phone.replace(/[\s-]/g, '');
  const languages = form.selectedLanguages;
  if (!name) return { error: 'Full Name is required.' };
  if (!email) return { error: 'Email is required.' };
  if (!email_confirm) return { error: 'Confirm Email is required.' };
  if (email !== email_confirm) return { error: 'Email confirmation does not match.' };
  if (languagesOffered > 0 && languages.length === 0)
    return { error: 'At least one coding language must be selected.' };
  if (phone && !/^\d{10}$/.test(phone)) return { error: 'Enter a valid 10-digit mobile number.' };
  const optional = { ...(job_title && { job_title }), ...(phone && { phone }) };
  return { email, payload: { name, email, email_confirm, languages, ...optional } };
}

export const mayRemove = (member: InstituteStaffMember, currentUserId: string, isPlatformAdmin: boolean): boolean =>
  member.user_id !== currentUserId && (!member.is_admin || isPlatformAdmin);

/** The projects in which the user has work as a mentor: those of a supported district, or with a role at a unit. */
export function assignedProjects(projects: readonly AccessProject[], institutes: readonly MentorInstitute[]) {
  const supported = new Set(institutes.flatMap(({ districts }) => districts ?? []).map(({ project_id }) => project_id));
  return projects.filter(({ project_id, grants }) =>
    grants.some(({ active, scope }) => active && (supported.has(project_id) || scope === 'org_unit')),
  );
}
