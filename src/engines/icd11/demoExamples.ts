// Six worked certificates for the DORIS demo, each with the results that an engine must give for it. Their texts are
// English in every language of the app.
import type { DorisCertificate, DorisCondition } from '../../coding/icd11/certificate';
import { MMS_ROOT } from './guidanceReader';
import { WHO_RELEASE } from './whoEngineApi';

/**
 * Pairs an input with the answers expected for it. The two belong together: a change to a code, an
 * interval or the order of conditions in the certificate can change what the engine answers.
 */
interface DorisExample {
  /**
   * Differs for each example, so it can serve as a key.
   */
  id: string;
  label: string;
  purpose: string;
  /**
   * Its codes and URIs must agree in the way that verifyCertificateCodes demands. For
   * "1B12.2&XA0G74" that is the first entity's URI, " & " and the second one's, spaces included,
   * although the code itself has none.
   */
  certificate: DorisCertificate;
  /**
   * The code is the underlying cause that DORIS picks. The warnings form one text and not a list,
   * so a comparison depends on their order and line breaks; issueIds is a text too.
   */
  observed: { doris: { reject: boolean; code: string; warning: string }; codedit: { issueIds: string } };
}

/** A cluster has an entity for each of its codes. */
const condition = (Text: string, Code: string, Interval: string, ...entities: string[]): DorisCondition => ({
  Text,
  Code,
  LinearizationURI: entities.map((entity) => `${MMS_ROOT}/${entity}`).join(' & '),
  Interval,
});

/**
 * Serves both parts: Part1 is a list of such lines, while Part2 is a single one. Conditions given
 * together share a line, as the two of the tuberculosis example do; a causal chain needs a line
 * for each.
 */
const line = (...Conditions: DorisCondition[]) => ({ Conditions });

/**
 * Each warning ends with a line break, the last one included, so the two of the maternal example
 * give two breaks and not one. None of the examples is rejected, which is why that value is fixed.
 * Only the child's certificate passes issue ids, for the finding caused by its missing sex.
 */
const observed = (code: string, warnings: string[] = [], issueIds = ''): DorisExample['observed'] => ({
  doris: { reject: false, code, warning: warnings.map((warning) => `${warning}\n`).join('') },
  codedit: { issueIds },
});

/** The adult's certificate, which the engine self-check also runs. */
export const CHECK_CERTIFICATE: DorisCertificate = {
  ICDVersion: 'ICD11',
  AdministrativeData: { Sex: 1, EstimatedAge: 'P62Y' },
  Part1: [
    line(condition('Acute myocardial infarction', 'BA41.Z', 'PT12H', '1334938734/unspecified')),
    line(condition('Coronary atherosclerosis', 'BA52.Z', 'P10Y', '1280712786/unspecified')),
  ],
  Part2: line(condition('Type 2 diabetes mellitus', '5A11', 'P8Y', '119724091')),
};

/**
 * The expected code need not be the first on the certificate. The adult's is on the first line,
 * the child's 1A40.Z on the second, and 1B10.Z is the second condition of the only line in the
 * tuberculosis example. Missing data is deliberate too: the stillbirth has no age and uses the
 * interval "PT", which the duration pattern accepts as an unknown length. The infant details lie
 * within the limits of their section's rules, such as 1700 for a birth weight of 1 to 9999.
 */
const examples: DorisExample[] = [
  {
    id: 'adult',
    label: 'Example 1 — Adult',
    purpose: 'Part I chain with a separate contributing condition in Part II.',
    certificate: CHECK_CERTIFICATE,
    observed: observed('BA41.Z'),
  },
  {
    id: 'neonatal',
    label: 'Example 2 — Neonatal death',
    purpose: 'Perinatal chain and known infant details; DORIS recommends manual review.',
    certificate: {
      ICDVersion: 'ICD11',
      AdministrativeData: { Sex: 2, EstimatedAge: 'P2D' },
      Part1: [
        line(condition('Respiratory distress syndrome of newborn', 'KB23.0Z', 'P2D', '343716587/unspecified')),
        line(condition('Preterm newborn', 'KA21.4Z', 'P2D', '1726201225/unspecified')),
      ],
      FetalOrInfantDeath: { Stillborn: 0, MultiplePregnancy: 0, BirthWeight: 1700, PregnancyWeeks: 32, AgeMother: 27 },
    },
    observed: observed('KB23.0Z', [
      'The age is between day 0 and day 6 after birth. Manual check is recommended for perinatal conditions.',
    ]),
  },
  {
    id: 'child',
    label: 'Example 3 — Child',
    purpose: 'A short causal chain with sex intentionally omitted to demonstrate an advisory CoDEdit finding.',
    certificate: {
      ICDVersion: 'ICD11',
      AdministrativeData: { EstimatedAge: 'P3Y' },
      Part1: [
        line(condition('Dehydration', '5C70.0', 'P1D', '578744597')),
        line(condition('Acute gastroenteritis', '1A40.Z', 'P3D', '1688127370/unspecified')),
      ],
    },
    observed: observed('1A40.Z', [], 'BER-CE-2'),
  },
  {
    id: 'maternal',
    label: 'Example 4 — Maternal',
    purpose: 'Postpartum causal chain with maternal context; DORIS warns that maternal rules may apply.',
    certificate: {
      ICDVersion: 'ICD11',
      AdministrativeData: { Sex: 2, EstimatedAge: 'P27Y' },
      Part1: [
        line(condition('Postpartum haemorrhage', 'JA43.Z', 'PT4H', '820245648/unspecified')),
        line(condition('Uterine atony', 'JB02.2', 'PT4H', '1073291850')),
      ],
      MaternalDeath: { WasPregnant: 0, TimeFromPregnancy: 1, PregnancyContribute: 1 },
    },
    observed: observed('JA43.Z', [
      'Pregnancy, childbirth, or puerperium is mentioned on the certificate.',
      'M4 may have been applied.',
    ]),
  },
  {
    id: 'stillbirth',
    label: 'Example 5 — Stillbirth',
    purpose: 'Intrapartum stillbirth with no known underlying cause; DORIS requires a manual fetal-death check.',
    certificate: {
      ICDVersion: 'ICD11',
      AdministrativeData: { Sex: 9 },
      Part1: [line(condition('Intrapartum stillbirth', 'KD3B.1', 'PT', '2034327580'))],
      FetalOrInfantDeath: { Stillborn: 1, MultiplePregnancy: 0, BirthWeight: 2800, PregnancyWeeks: 38, AgeMother: 29 },
    },
    observed: observed('KD3B.1', [
      'M1: Manual check is needed see Special instructions on fetal death in the reference guide (2.21.8.4).',
      'M1: KD3B.1 is not to be used if the underlying cause is known or other specific conditions apply.',
    ]),
  },
  {
    id: 'tuberculosis_mixed',
    label: 'Example 6 — Tuberculosis mixed expressions',
    purpose:
      'One Part I line with two conditions: a stem plus extension and a separate simple stem. This demonstrates structure, not a validated clinical causal chain.',
    certificate: {
      ICDVersion: 'ICD11',
      AdministrativeData: { Sex: 1, EstimatedAge: 'P44Y' },
      Part1: [
        line(
          condition('Tuberculous otitis media', '1B12.2&XA0G74', 'P14D', '883140666', '1902897114'),
          condition(
            'Respiratory tuberculosis, without mention of bacteriological or histological confirmation',
            '1B10.Z',
            'P14D',
            '882244568/unspecified',
          ),
        ),
      ],
    },
    observed: observed('1B10.Z'),
  },
];

/**
 * The release follows WHO_RELEASE by itself, but the observed results are written out by hand.
 * When that constant changes, they have to be compared with the engine's answers again, or the
 * fixture would claim them for a release they were not observed with.
 */
export const DORIS_DEMO_FIXTURE = { fixture_version: 1, icd_release: WHO_RELEASE, examples };
