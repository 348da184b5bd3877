/** The list of sections as the interviewer sees it: names, nesting, and how far each has got. */
import { getInstrumentRuntimeIndex } from '../../engine/definition';
import type { UiMessages } from '../../engine/messages';
import { relevanceTest, validateAnswer } from '../../engine/rules';
import { isAnswerable, issueSection } from '../../engine/session';
import { localizeText } from '../../engine/translations';
import type {
  AnswerMap,
  InstrumentDefinition,
  QuestionRecord,
  SectionRecord,
  ValidationIssue,
} from '../../engine/types';
import { isEmpty } from '../../engine/values';
import { plainText } from '../richText';

export type SectionStatus = 'empty' | 'started' | 'complete' | 'issues';

export interface SectionItem {
  name: string;
  /** With its number: "3. Information on the deceased". */
  label: string;
  status: SectionStatus;
  active: boolean;
  /** How many of the sections around it are listed above it. */
  depth: number;
  /** The unlisted group that begins with this section. */
  groupLabel?: string | undefined;
}

interface Progress {
  instrument: InstrumentDefinition;
  sections: readonly SectionRecord[];
  /** With its calculated answers. */
  data: AnswerMap;
  /** The session's and the controls' own. */
  issues: readonly ValidationIssue[];
  locale: string;
  messages: UiMessages;
}

export const sectionStatuses = ({
  instrument,
  sections,
  data,
  issues,
  locale,
  messages,
}: Progress): Map<string, SectionStatus> => {
  const { questionsBySection, choiceValuesByQuestionName } = getInstrumentRuntimeIndex(instrument);
  const isRelevant = relevanceTest(instrument, data);
  const flawed = new Set(issues.map(({ question }) => question));
  const withIssues = new Set(issues.map((issue) => issueSection(instrument, sections, issue)));
  const isRight = (question: QuestionRecord) =>
    !flawed.has(question.name) &&
    (isEmpty(data[question.name]) ||
      validateAnswer(
        question,
        data[question.name],
        data,
        locale,
        messages,
        choiceValuesByQuestionName.get(question.name),
      ).length === 0);

  const statusOf = (section: SectionRecord): SectionStatus => {
    if (withIssues.has(section)) return 'issues';
    const questions = (questionsBySection.get(section.name) ?? []).filter(isAnswerable);
    // Most sections of a young interview are untouched; their conditions need no look.
    if (questions.every(({ name }) => isEmpty(data[name]))) return 'empty';
    const asked = questions.filter(isRelevant);
    if (asked.every(({ name }) => isEmpty(data[name]))) return 'empty';
    const open = asked.some(({ name, required }) => required && isEmpty(data[name]));
    return !open && asked.every(isRight) ? 'complete' : 'started';
  };
  return new Map(sections.map((section) => [section.name, statusOf(section)]));
};

/** Some sections carry their own name in front, as questions carry their code. */
export const sectionTitle = ({ name, label }: SectionRecord, locale: string): string => {
  const title = plainText(localizeText(label, locale, name));
  const code = `(${name})`;
  return (title.startsWith(code) && title.slice(code.length).trim()) || title;
};

export const sectionItems = (
  instrument: InstrumentDefinition,
  sections: readonly SectionRecord[],
  current: string,
  statuses: ReadonlyMap<string, SectionStatus>,
  locale: string,
): SectionItem[] => {
  const { sectionsByName } = getInstrumentRuntimeIndex(instrument);
  const labelOf = (section: SectionRecord) => sectionTitle(section, locale);
  const visible = new Set(sections.map(({ name }) => name));
  const listed = new Set<string>();
  const usedGroups = new Set<string>();
  return sections.map((section, index) => {
    let depth = 0;
    let groupLabel = '';
    let group = section.parent ? sectionsByName.get(section.parent) : undefined;
    while (group) {
      if (listed.has(group.name)) depth += 1;
      // A group with a page of its own, further down, would seem to stand in the list twice.
      else if (!visible.has(group.name) && !usedGroups.has(group.name)) {
        usedGroups.add(group.name);
        groupLabel = labelOf(group);
      }
      group = group.parent ? sectionsByName.get(group.parent) : undefined;
    }
    listed.add(section.name);
    const title = labelOf(section);
    return {
      name: section.name,
      label: `${index + 1}. ${title}`,
      status: statuses.get(section.name) ?? 'empty',
      active: section.name === current,
      depth,
      ...(groupLabel !== '' && groupLabel !== title && { groupLabel }),
    };
  });
};

/** Whether so few sections show yet that the interviewer should know of the others. */
export const moreSectionsToCome = (instrument: InstrumentDefinition, visible: number): boolean => {
  const { questionsBySection } = getInstrumentRuntimeIndex(instrument);
  const withQuestions = [...questionsBySection.values()].filter((questions) => questions.some(isAnswerable));
  return 3 * visible < withQuestions.length;
};
