// The international form of the medical certificate of cause of death, as a page for A4 paper.
import type { CertificateCondition, CertificateLine, CertificateRecord } from '../../coding/contracts/certificate';
import { SHORT_MONTHS } from '../../coding/icd11/datePrecision';
import { padded, parseTime } from '../../lib/dates';

const DASH = '—';
const MIN_LINES = 4;
const EMPTY_LINE: CertificateLine = { conditions: [], interval: '' };

/** "05-Mar-2024" for an ISO date; any other text is printed as it is. */
export function formatDate(value: string | null | undefined): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})/.exec(value ?? '') ?? [];
  const name = SHORT_MONTHS[Number(month) - 1];
  return name ? `${day}-${name}-${year}` : value || DASH;
}

/** "05-Mar-2024 14:07:09", in the device's time zone. */
export function formatWhen(value: string | null | undefined): string {
  const date = new Date(parseTime(value));
  if (Number.isNaN(date.getTime())) return DASH;
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map((part) => padded(part)).join(':');
  return `${padded(date.getDate())}-${SHORT_MONTHS[date.getMonth()]}-${date.getFullYear()} ${time}`;
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

type Value = string | number | null;

const escaped = (value: Value) => String(value ?? '').replace(/[&<>"']/g, (sign) => ENTITIES[sign] ?? sign);

const field = (name: string, value: Value, attributes = '') =>
  `<th>${name}</th><td${attributes}>${escaped(value) || DASH}</td>`;

const conditionBlocks = (conditions: CertificateCondition[]) =>
  conditions
    .map(({ text, code }) => `<div>${escaped(text)}${code && ` <small>[${escaped(code)}]</small>`}</div>`)
    .join('') || '<div class="empty"></div>';

function lineRow({ conditions, interval }: CertificateLine, at: number): string {
  const letter = at < 26 ? String.fromCharCode('a'.charCodeAt(0) + at) : at + 1;
  const dueTo = at > 0 ? ' <small>due to (or as a consequence of)</small>' : '';
  return `<tr><td><b>(${letter})</b>${dueTo}${conditionBlocks(conditions)}</td><td>${escaped(interval)}</td></tr>`;
}

const STYLE = `
@page { size: A4; margin: 14mm; }
body { font: 11pt Arial, Helvetica, sans-serif; color: #000; background: #fff; }
h1 { font-size: 15pt; text-align: center; margin: 0 0 4pt; }
h2 { font-size: 11pt; margin: 14pt 0 4pt; }
small, .subtitle, footer { font-size: 9pt; }
.subtitle { text-align: center; margin: 0 0 12pt; }
table { width: 100%; border-collapse: collapse; }
tr { break-inside: avoid; }
th, td { border: 1px solid #000; padding: 4pt 6pt; text-align: left; vertical-align: top; }
th { background: #eee; -webkit-print-color-adjust: exact; print-color-adjust: exact; }
.nowrap { white-space: nowrap; }
.cause { width: 62%; }
.empty { height: 1.6em; }
footer { margin-top: 16pt; padding-top: 6pt; border-top: 1px solid #000; }
`;

export function certificateHtml(record: CertificateRecord): string {
  const lines = Array.from(
    { length: Math.max(MIN_LINES, record.part1.length) },
    (_, at) => record.part1[at] ?? EMPTY_LINE,
  );
  return `<!DOCTYPE html>
<html lang="en">
<head><meta charset="UTF-8"><title>COD form ${escaped(record.case_id)}</title><style>${STYLE}</style></head>
<body>
<h1>International Form of Medical Certificate of Cause of Death</h1>
<p class="subtitle">Coding result of a verbal autopsy</p>
<table>
<tr>${field('Case id', record.case_id, ' class="nowrap"')}${field('Age', record.age)}${field('Sex', record.sex)}</tr>
<tr>${field('Date of death', formatDate(record.date_of_death))}${field('Place of death', record.place_of_death, ' colspan="3"')}</tr>
<tr>${field('Deceased', record.deceased_name, ' colspan="2"')}${field('Respondent', record.respondent, ' colspan="2"')}</tr>
<tr>${field('Address', record.address, ' colspan="3"')}${field('Identifier', record.real_id, ' class="nowrap"')}</tr>
</table>
<h2>Frame A. Medical data: part 1 and part 2</h2>
<table>
<tr><th class="cause">1. Report disease or condition directly leading to death on line (a)</th><th>Approximate interval from onset to death</th></tr>
${lines.map(lineRow).join('\n')}
<tr><th colspan="2">2. Other significant conditions contributing to the death</th></tr>
<tr><td colspan="2">${conditionBlocks(record.part2)}</td></tr>
<tr><th>Underlying cause of death</th><td>${escaped(record.underlying_cause)}</td></tr>
</table>
<h2>Coding</h2>
<table><tr>${field('Date coded', formatWhen(record.coded_at))}${field('Coded by', record.coded_by)}</tr></table>
<footer>Cause of death assigned through verbal autopsy. Not a legal death certificate.<br>Project: ${escaped(record.project_name)} · Generated ${formatWhen(record.generated_at)}</footer>
</body>
</html>
`;
}
