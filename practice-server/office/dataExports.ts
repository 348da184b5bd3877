// The five downloads of the data-management page. None holds a family's names or addresses.
import { cleanSmartVaInput } from '../../src/engines/smartva/input';
import { EXPORT_KINDS, type ExportKind } from '../../src/reports/data/dataVocabulary';
import { keptAnswers } from '../coding/casePages';
import { smartVaResultFor } from '../coding/smartvaResult';
import { titleOf } from '../coding/terms';
import { reviewOutcome } from '../coding/workflow';
import type { Practice, Routes } from '../practice';
import { MANAGES_DATA } from './caseFacts';
import { type Cell, csvReply } from './csv';
import { narrowed, SEARCH, type Submission, submissionsOf } from './submissionRows';

/**
 * One row of a download, keyed by column name. The order in which its keys are written becomes the
 * order of the columns, because asTable reads them in turn.
 */
type Line = Record<string, Cell>;

/**
 * Leads the rows of every download but smartva_input. The id under va_form_id is the masked one.
 */
const identity = ({ row }: Submission): Line => ({
  va_sid: row.va_sid,
  va_form_id: row.va_uniqueid_masked,
  project_id: row.project_id,
  site_id: row.site_id,
});

export const deceased = ({ date_of_death, age_years, age_band, sex }: Submission): Line => ({
  date_of_death,
  age_years,
  age_group: age_band,
  sex,
});

/**
 * Callers pass one argument; the default of the second merely takes row out of the first. So map
 * must go through an arrow function: map(submissionLine) would pass the index as the second
 * argument, and row would be undefined.
 */
const submissionLine = (submission: Submission, { row } = submission): Line => ({
  ...identity(submission),
  org_unit_id: submission.org_unit_id,
  submitted_at: row.va_submission_date,
  interviewer: row.va_data_collector,
  ...deceased(submission),
  consent: row.va_consent,
  interview_outcome: submission.interview.outcome,
  attachments: row.attachment_count,
  smartva: submission.smartva,
  source: row.form_source,
  odk_status: row.va_odk_reviewstate,
  odk_sync: row.odk_sync_status,
  workflow_state: row.workflow_state,
  coded_on: row.coded_on,
  coded_by: row.coded_by,
  flagged_at: row.va_dmreview_createdat,
});

/**
 * A submission may come without a cause. Its code and labels are then undefined, which csvReply
 * writes as empty cells.
 */
const causeLine = (submission: Submission, { row, cause, project, interview } = submission): Line => ({
  ...identity(submission),
  ...deceased(submission),
  classification: project.coding.icd_classification,
  icd_code: cause?.code,
  icd_title: titleOf(project.coding.icd_classification, cause?.code ?? ''),
  va_code: cause?.va?.code,
  va_cause: cause?.va?.label,
  coded_on: row.coded_on,
  coded_by: row.coded_by,
  review: reviewOutcome(interview),
});

function exportsOf(practice: Practice): Record<ExportKind, (found: Submission[]) => Line[]> {
  // Narrows before it computes, so that no result is worked out for a case whose SmartVA state is
  // not 'available'. Both result downloads share it and therefore hold the same cases.
  const scored = (found: Submission[]) =>
    narrowed(found, { smartva: 'available' }).map((submission) => ({
      line: identity(submission),
      result: smartVaResultFor(keptAnswers(practice, submission.interview)),
    }));
  return {
    data: (found) => found.map((submission) => submissionLine(submission)),
    coded_cod_snapshot: (found) => narrowed(found, { workflow: 'coded' }).map((submission) => causeLine(submission)),
    // Interviews with an outcome other than 'completed' are left out, so this file can be shorter
    // than the list under the same filters.
    smartva_input: (found) =>
      found
        .filter(({ interview }) => interview.outcome === 'completed')
        .map(({ interview }) => ({
          sid: interview.va_sid,
          ...cleanSmartVaInput(keptAnswers(practice, interview), interview.va_sid),
        })),
    smartva_results: (found) =>
      scored(found).map(({ line, result: { module, age, gender, cause34, icd10 } }) => ({
        ...line,
        ...{ module, age, sex: gender, cause: cause34, icd10 },
      })),
    // Turns the ranked causes into columns: the cause of rank 1 fills cause1 and likelihood1. A
    // case with fewer causes than another gets empty cells for the rest.
    smartva_likelihoods: (found) =>
      scored(found).map(({ line, result }) => ({
        ...line,
        ...Object.fromEntries(
          result.causes.flatMap(({ rank, cause, likelihood }) => [
            [`cause${rank}`, cause],
            [`likelihood${rank}`, likelihood],
          ]),
        ),
      })),
  };
}

/** The columns are those that any line has; an export without lines still names the case id. */
export function asTable(lines: Line[]): [string[], Cell[][]] {
  // A Set keeps the order of first appearance. Lines with the keys a, b and a, c give the columns
  // a, b, c, and the first line has an empty cell under c.
  const header = new Set(lines.length > 0 ? [] : ['va_sid']);
  for (const line of lines) for (const name in line) header.add(name);
  const names = [...header];
  return [names, lines.map((line) => names.map((name) => line[name]))];
}

export const addDataExports: Routes = (app, practice) => {
  for (const [kind, linesOf] of Object.entries(exportsOf(practice))) {
    app.get(`/api/v1/data-management/${EXPORT_KINDS[kind as ExportKind]}`, (c) => {
      // Takes the same SEARCH filters as the list, so a download holds what the page shows,
      // without its paging.
      const { found } = submissionsOf(c, practice, MANAGES_DATA, SEARCH);
      // For example, coded_cod_snapshot is saved as tamsel-coded-cod-snapshot.csv.
      const name = kind === 'data' ? 'submissions' : kind.replaceAll('_', '-');
      return csvReply(c, `tamsel-${name}.csv`, ...asTable(linesOf(found)));
    });
  }
};
