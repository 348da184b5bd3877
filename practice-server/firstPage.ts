// The first page of the practice server: what Tamsel is, and one way in for each role.
import { PRACTICE } from './accounts';
import { escapeHtml } from './html';

interface WayIn {
  role: string;
  person: { email: string };
  /** The project to choose on the phone, where the account has several. */
  project?: { name: string };
  work: string;
  phone: boolean;
  /** Where the browser front end opens. */
  page: string;
}

const { flat, tree } = PRACTICE.projects;

// biome-ignore format: a table
const WAYS_IN: WayIn[] = [
  { role: 'Interviewer', person: PRACTICE.interviewer, work: 'Registers a death, asks for consent and holds the interview.', phone: true, page: '/' },
  { role: 'Supervisor', person: PRACTICE.supervisor, project: tree, work: 'Decides on flags and duplicates, and corrects interviews.', phone: true, page: '/supervision' },
  { role: 'Coder', person: PRACTICE.coder, project: flat, work: 'Reads an interview, writes the certificate and names the cause.', phone: true, page: '/coding' },
  { role: 'Reviewer', person: PRACTICE.reviewer, project: flat, work: 'Confirms or changes the cause.', phone: true, page: '/reviewing' },
  { role: 'Data manager', person: PRACTICE.dataManager, work: 'Follows the statistics and exports the data.', phone: false, page: '/statistics' },
  { role: 'Administrator', person: PRACTICE.administrator, work: 'Gives people their rights and their sign-in codes.', phone: false, page: '/users' },
  { role: 'Mentor', person: PRACTICE.mentor, work: "Reads coders' cases and writes them notes.", phone: false, page: '/mentor-view' },
];

function row({ role, person: { email }, project, work, phone, page }: WayIn): string {
  const link = (label: string, path: string, query: Record<string, string>) =>
    `<a href="${path}?${escapeHtml(String(new URLSearchParams(query)))}" aria-label="${role}: ${label}">${label}</a>`;
  const links = [
    phone && link('Phone', '/phone/', { as: email, ...(project && { project: project.name }) }),
    link('Browser', '/vaauth/valogin', { as: email, next: `/app${page}` }),
  ];
  return `<tr><th scope="row">${role}<td>${work}<br><code>${email}</code><td class="ways">${links.filter(Boolean).join(' ')}`;
}

export const introduction =
  () => `<p>After a death at home nobody may know the cause. With Tamsel an interviewer visits the family and goes
through the WHO 2022 verbal autopsy questionnaire, and a doctor then finds the underlying cause.</p>
<p>This is its practice server. Everybody here is made up, and the password is always <code>${PRACTICE.password}</code>.
“Phone” opens the Android app in a preview, “Browser” the front end for the office.</p>
<h2>Try it as …</h2>
<table>${WAYS_IN.map(row).join('\n')}</table>`;
