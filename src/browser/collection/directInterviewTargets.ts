/*
 * Turns the user's intake contexts into the places offered for a direct interview. Sites whose
 * mode is neither direct nor both drop out; the others give one target for the site, or one per
 * unit where several can be selected.
 */
import type { IntakeContext } from '../../model/access';

/** A place where an interview can start without a registered death. */
export interface DirectInterviewTarget {
  key: string;
  projectId: string;
  projectName: string;
  siteId: string;
  siteName: string;
  orgUnitId: string | undefined;
  label: string;
}

export const directInterviewTargets = (contexts: readonly IntakeContext[]): DirectInterviewTarget[] =>
  contexts
    .filter(({ web_intake_mode: mode }) => mode === 'direct' || mode === 'both')
    .flatMap(
      ({ project_id: projectId, project_name, site_id: siteId, site_name, org_units }): DirectInterviewTarget[] => {
        const site = { projectId, projectName: project_name || projectId, siteId, siteName: site_name || siteId };
        const key = `${projectId}:${siteId}`;
        // A unit without the flag counts as selectable.
        const units = org_units.filter(({ selectable }) => selectable !== false);
        // With one unit the key stays that of the site, though orgUnitId is set; with none,
        // orgUnitId is undefined.
        if (units.length <= 1) {
          return [{ ...site, key, orgUnitId: units[0]?.org_unit_id, label: units[0]?.unit_name || site.siteName }];
        }
        return units.map(({ org_unit_id: orgUnitId, unit_name, unit_code }) => ({
          ...site,
          key: `${key}:${orgUnitId}`,
          orgUnitId,
          label: unit_name || unit_code || orgUnitId,
        }));
      },
    );
