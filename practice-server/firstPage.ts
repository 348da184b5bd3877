// The first page of the practice server: what Tamsel is, and one way in for each role.
import { PRACTICE } from './accounts';
import { escapeHtml } from './html';

/**
 * One row of the table. roleRow turns it into the links, so a new role needs only an entry in
 * WAYS_IN.
 */
interface WayIn {
  role: string;
  person: { email: string };
  /** The project to choose on the phone, where the account has several. */
  project?: { name: string };
  work: string;
  /** What the preview's page suggests; without it the role has no work on a phone. */
  phone?: string;
  /** Where the browser front end opens. */
  page: string;
}

/**
 * The names preselect a project on the phone, while the data manager's page needs the id of the
 * flat one in its address.
 */
const { flat, tree } = PRACTICE.projects;

// biome-ignore format: a table
const WAYS_IN: WayIn[] = [
  { role: 'Interviewer', person: PRACTICE.interviewer, work: 'Registers a death, asks for consent and interviews.', page: '/',
    phone: 'Register a death, or search the interviews for RIVER-0003: it was begun in the browser, and becomes a draft here when you open it.' },
  { role: 'Supervisor', person: PRACTICE.supervisor, project: tree, work: 'Decides on flags and duplicates, corrects interviews.', page: '/supervision',
    phone: 'Decide on a flag, or open the details of a submitted case and edit its interview.' },
  { role: 'Coder', person: PRACTICE.coder, project: flat, work: 'Reads an interview and certifies the cause.', page: '/coding',
    phone: 'Pick one of the online cases. The tab at its left edge lists its pages; the certificate is on the last, “COD Assessment”.' },
  { role: 'Reviewer', person: PRACTICE.reviewer, project: flat, work: 'Confirms or changes the cause.', page: '/reviewing',
    phone: 'Take a case for review. The tab at its left edge lists its pages; the cause is on the last, “COD Assessment”.' },
  { role: 'Data manager', person: PRACTICE.dataManager, work: 'Follows the statistics and exports the data.', page: `/statistics?project=${flat.projectId}` },
  { role: 'Administrator', person: PRACTICE.administrator, work: 'Gives people their rights and their sign-in codes.', page: '/users' },
  { role: 'Mentor', person: PRACTICE.mentor, work: "Reads coders' cases and writes them notes.", page: '/mentor-view' },
];

/**
 * URLSearchParams encodes the values, and escapeHtml then turns the & between two pairs into
 * &#38;, which the browser reads back as &. Role and label go in unescaped and must be plain text.
 * Because “Phone” and “Browser” recur in every row, the aria-label puts the role in front, as in
 * “Coder: Phone”.
 */
const link = (role: string, label: string, path: string, query: Record<string, string>) =>
  `<a href="${path}?${escapeHtml(String(new URLSearchParams(query)))}" aria-label="${role}: ${label}">${label}</a>`;

/**
 * The cells and the row stay unclosed, since HTML ends them at the next cell, row or end of the
 * table. The arguments are inserted as markup, which lets the account carry its code element.
 */
const row = (role: string, work: string, account: string, links: string) =>
  `<tr><th scope="row">${role}<td>${work}<td>${account}<td class="ways">${links}`;

function roleRow({ role, person: { email }, project, work, phone, page }: WayIn): string {
  // Without a phone text the first entry is undefined and the filter below drops it, so a data
  // manager gets the browser link alone. A missing project likewise spreads to nothing. The page
  // may hold a query of its own: its ? and = are encoded and so stay inside next.
  const links = [
    phone && link(role, 'Phone', '/phone/', { as: email, ...(project && { project: project.name }), try: phone }),
    link(role, 'Browser', '/vaauth/valogin', { as: email, next: `/app${page}` }),
  ];
  return row(role, work, `<code>${email}</code>`, links.filter(Boolean).join(' '));
}

const ALONE = 'Without a server';
/**
 * Has no account to sign in with, so it calls row directly instead of passing through roleRow.
 */
const aloneRow = row(
  ALONE,
  'Interviews and codes on one phone: the Orvo variant.',
  'no account',
  link(ALONE, 'Phone', '/phone/', {
    alone: '1',
    try: 'Complete an interview, code it, and make a backup in the settings.',
  }),
);

/**
 * Returns a fragment without heading or document around it. The rows for the roles come in the
 * order of WAYS_IN, and the one without a server is last.
 */
export const introduction =
  () => `<p>After a death at home nobody may know the cause. With Tamsel an interviewer visits the family and goes
through the WHO 2022 verbal autopsy questionnaire, and a doctor then finds the underlying cause.</p>
<p>This is its practice server. Everybody here is made up, and the password is always <code>${PRACTICE.password}</code>.
“Phone” opens the Android app in a preview, “Browser” the front end for the office.</p>
<h2>Try it as …</h2>
<table class="roles">${[...WAYS_IN.map(roleRow), aloneRow].join('\n')}</table>`;
