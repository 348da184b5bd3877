/*
 * Builds the pages of a case from the stored answers with the same view code that the phone uses.
 * The answers are parsed once per version, stripped of irrelevant ones and joined with the names
 * of site, state and district. The display pack gets a social autopsy category, and the view made
 * from both gives the header and the categories. References to attachments become server paths
 * when a category is opened.
 */
import { displayPackIndex } from '../../src/coding/case-view/builtInDisplayPack';
import { type DisplayPackIndex, LOCAL_ATTACHMENT_PREFIX } from '../../src/coding/case-view/displayPack';
import { localCaseHeader, localCaseView } from '../../src/coding/case-view/localCaseView';
import { serverKeptAnswers, serverStripInstrument } from '../../src/coding/case-view/relevance';
import type { CategoryDetail } from '../../src/coding/contracts/category';
import type { Json } from '../checks';
import { referencedIds } from '../intake/attachments';
import { covers, type Practice, Refused, sha256 } from '../practice';
import type { Interview } from '../state';
import { placeOf, projectOfCase } from './rights';

// The interview as a coder reads it: the pages of a case on the phone, plus what only a server has.

export const NARRATION = 'vanarrationanddocuments';
export const SOCIAL_AUTOPSY = 'social_autopsy';

/**
 * Keyed weakly, so an entry can go when its interview does. The text is kept beside the parsed
 * answers to notice when they have been revised.
 */
const parsed = new WeakMap<Interview, { json: string; answers: Json }>();

/** Parsed once per version: a queue reads a thousand of them for every page. */
export function answersOfCase(interview: Interview): Readonly<Json> {
  const json = interview.answers_json;
  let known = parsed.get(interview);
  if (known?.json !== json) known = { json, answers: JSON.parse(json) };
  parsed.set(interview, known);
  // Callers share this one object until the answers change, which is why it is handed out as
  // read-only.
  return known.answers;
}

/** "RIVER-0042_1": the case's number and the version of its answers. */
export const maskedId = ({ unique_id, versions }: Interview): string => `${unique_id}_${versions.length}`;

export function deceasedName(interview: Interview): string | null {
  const { Id10017, Id10018 } = answersOfCase(interview);
  return [Id10017, Id10018].filter(Boolean).join(' ') || null;
}

/** Without the answers to questions that had become irrelevant. */
export const keptAnswers = ({ state }: Practice, interview: Interview): Json =>
  serverKeptAnswers(
    { instrumentVersion: placeOf(state, interview).form.instrumentVersion, data: answersOfCase(interview) },
    Date.parse(interview.completed_at),
  );

/** The display pack, with the social autopsy's questions. */
function extended(pack: DisplayPackIndex, asksSocialAutopsy: boolean): DisplayPackIndex {
  // Matches names such as sa03 or sa_tu1, where a digit follows the prefix, and not every name
  // that begins with "sa".
  const social = serverStripInstrument('').questions.filter(({ name }) => /^sa(_tu)?\d/.test(name));
  const fields = social.map(({ name, label }): [string, string] => [
    name,
    (label.en ?? name).replace(/\s*\(in \$\{\w+\}\)/, ''),
  ]);
  // always_include follows the project's setting.
  const category = {
    code: SOCIAL_AUTOPSY,
    label: 'Social Autopsy',
    nav_label: 'Social Autopsy',
    icon_name: 'fa-users',
    render_mode: 'table_sections',
    always_include: asksSocialAutopsy,
    is_default_start: false,
  };
  // The lists, maps and sets that gain entries are copied, so the pack passed in stays as it was.
  // The new category goes before the last one: a, b, c becomes a, b, social_autopsy, c.
  return {
    ...pack,
    categories: [...pack.categories.slice(0, -1), category, ...pack.categories.slice(-1)],
    visibility: [...pack.visibility, [SOCIAL_AUTOPSY, social.map(({ name }) => name)]],
    datalevel: new Map(pack.datalevel).set(SOCIAL_AUTOPSY, [['seeking_care', fields]]),
    choices: new Map([
      ...pack.choices,
      ...social.flatMap(({ name, choices }) =>
        choices ? [[name, new Map(choices.map(({ value, label }) => [value, label.en ?? value]))] as const] : [],
      ),
    ]),
    multiselect: new Set([...pack.multiselect, 'sa03', 'sa11']),
  };
}

export async function casePages(practice: Practice, interview: Interview) {
  const { state } = practice;
  const project = projectOfCase(state, interview);
  const { site_id, org_unit_id } = placeOf(state, interview);
  const unit = project.units.find((candidate) => candidate.org_unit_id === org_unit_id);
  // Finds the unit of the given level that covers the case's own unit. Undefined when the case's
  // unit or such a level is not found.
  const above = (level: string) =>
    project.units.find((other) => unit && other.level_code === level && covers(other, unit))?.unit_name;
  // The interview's answers are spread last, so an answer with one of these names wins over the
  // derived value.
  const answers: Json = {
    Site: project.sites.find((site) => site.site_id === site_id)?.site_name,
    survey_state: above('state'),
    survey_district: above('district'),
    ...keptAnswers(practice, interview),
  };
  const index = extended(await displayPackIndex(sha256), project.coding.social_autopsy);
  const view = localCaseView(index, answers);

  // What follows the prefix is the name of a question. The first id in that question's answer
  // leads to the stored file; with no such file the reader gets a sentence instead of a dead link.
  // Other values pass through unchanged.
  function withServerPath<Value>(value: Value): Value | string {
    if (typeof value !== 'string' || !value.startsWith(LOCAL_ATTACHMENT_PREFIX)) return value;
    const [id = ''] = referencedIds(JSON.stringify(answers[value.slice(LOCAL_ATTACHMENT_PREFIX.length)] ?? null));
    const file = state.attachments.get(id);
    return file ? `/api/v1/attachments/${file.file_name}` : 'The file did not arrive.';
  }

  return {
    answers,
    header: localCaseHeader(view, answers),
    categories: view.categories,
    defaultCategory: view.defaultCategory,
    choiceLabel: view.choiceLabel,
    category(code: string): CategoryDetail {
      // A category that the view leaves out for this case is refused just like a code that doesn't
      // exist.
      if (!view.categories.some((category) => category.code === code)) throw new Refused(404, 'not_found');
      const page = view.category(code);
      for (const { items } of page.subcategories) for (const item of items) item.value = withServerPath(item.value);
      return page;
    },
  };
}
