// Joins what a project, an organisation unit and a registration each know before an interview starts.
import type { RegistrationRecord } from '../../model/cases';
import type { InterviewPrefill } from '../../model/draft';
import type { ReferenceProject } from '../../model/referenceData';
import { joinResidence, prefillFromRegistration } from '../../store/cases/registrationPrefill';

const USUAL_RESIDENCE = 'Id10055';

type MaybePrefill = InterviewPrefill | null | undefined;

/** For the interviewer the project's word counts first, for the deceased and the answers the registration's. */
export function mergeProjectPrefill(
  project: Pick<ReferenceProject, 'prefill_policy'> | null | undefined,
  orgUnitId?: string | null,
  registration?: MaybePrefill,
): InterviewPrefill | undefined {
  const policy = project?.prefill_policy;
  const direct: MaybePrefill = policy?.direct;
  const unit: MaybePrefill =
    orgUnitId && policy?.units && Object.hasOwn(policy.units, orgUnitId) ? policy.units[orgUnitId] : undefined;
  if (!direct && !unit && !registration) return undefined;

  const interviewer = direct?.interviewer ?? unit?.interviewer ?? registration?.interviewer;
  const deceased = registration?.deceased ?? unit?.deceased ?? direct?.deceased;
  const answers = { ...direct?.answers, ...unit?.answers, ...registration?.answers };
  const [area, house] = [unit?.answers?.[USUAL_RESIDENCE], registration?.answers?.[USUAL_RESIDENCE]];
  if (area && house && typeof area === 'string' && typeof house === 'string') {
    answers[USUAL_RESIDENCE] = joinResidence(area, house);
  }
  const locked = [direct, unit, registration].flatMap((prefill) => prefill?.lockedQuestionNames ?? []);
  return {
    ...(interviewer && { interviewer }),
    ...(deceased && { deceased }),
    answers,
    lockedQuestionNames: [...new Set(locked)],
    ...(registration?.registered && { registered: registration.registered }),
  };
}

/** For an interview of a death that is registered on this phone. `user`: who is signed in, as far as that is known. */
export const registrationPrefill = (
  project: Pick<ReferenceProject, 'prefill_policy'> | undefined,
  { fields, org_unit_id }: Pick<RegistrationRecord, 'fields' | 'org_unit_id'>,
  user: { user_id: string; name: string } | undefined,
): InterviewPrefill | undefined =>
  mergeProjectPrefill(
    project,
    org_unit_id,
    prefillFromRegistration(fields, user && { id: user.user_id, name: user.name }),
  );
