/*
 * Checks what the interviewer is shown about sections: their status, number, nesting and title,
 * and when the strip of dots is condensed. The status tests share one small questionnaire, which
 * they only read, and compare all its sections at once through `statuses`. The nesting test builds
 * its own, as it changes the parents in place.
 */
import { compileInstrumentDefinition } from '../../engine/definition';
import { ENGLISH_UI_MESSAGES } from '../../engine/messages';
import type { AnswerMap, SectionRecord, ValidationIssue } from '../../engine/types';
import { questionnaire } from '../../testing/questionnaire';
import { isCondensed } from './sectionNavigation';
import { moreSectionsToCome, sectionItems, sectionStatuses, sectionTitle } from './sections';

/**
 * The illness section depends on an answer in the one before it, and within it `days` is required
 * only after a fever. The last section holds nothing but a note, so it stays empty throughout.
 */
const instrument = questionnaire(
  {
    people: { name: { required: true }, age: { control: 'integer', constraint: '. < 120' } },
    illness: { fever: {}, days: { control: 'integer', required: true, relevant: "${fever} = 'yes'" } },
    about: { thanks: { control: 'note' } },
  },
  { illness: "${name} != ''" },
);
/**
 * The words come in the order of the sections, so "complete started empty" speaks of people,
 * illness and about.
 */
const statuses = (data: AnswerMap, issues: ValidationIssue[] = []) =>
  [
    ...sectionStatuses({
      instrument,
      sections: instrument.sections,
      data,
      issues,
      locale: 'en',
      messages: ENGLISH_UI_MESSAGES,
    }).values(),
  ].join(' ');

// An age of 5 leaves the required name open, and 130 breaks the constraint: both give "started".
// With fever "no", `days` isn't asked, so its leftover 3 can't hold the section back.
test.each<[AnswerMap, string]>([
  [{}, 'empty empty empty'],
  [{ age: 5 }, 'started empty empty'],
  [{ name: 'Asha' }, 'complete empty empty'],
  [{ name: 'Asha', age: 130 }, 'started empty empty'],
  [{ name: 'Asha', fever: 'yes' }, 'complete started empty'],
  [{ name: 'Asha', fever: 'no', days: 3 }, 'complete complete empty'],
  // What is not asked any more does not count.
  [{ fever: 'yes', days: 3 }, 'empty empty empty'],
])('%j makes the sections %s', (data, expected) => {
  expect(statuses(data)).toBe(expected);
});

test('a problem marks its section, answered or not', () => {
  const issue = (question: string): ValidationIssue => ({ question, code: 'type', message: '' });
  // Illness has no answers, yet its issue outranks "empty". No section holds a question called
  // "nobody", so that issue marks none.
  expect(statuses({ name: 'Asha' }, [issue('days'), issue('nobody')])).toBe('complete issues empty');
});

test('sections are numbered, nested under listed ones, and begin their unlisted group', () => {
  const nested = questionnaire({
    group: {},
    woman: { a: {} },
    pregnancy: { b: {} },
    birth: { c: {} },
    other: { d: {} },
  });
  const parents: Record<string, string> = { woman: 'group', pregnancy: 'woman', birth: 'pregnancy', other: 'group' };
  for (const section of nested.sections) section.parent = parents[section.name] ?? null;
  compileInstrumentDefinition(nested);
  const visible = nested.sections.filter(({ name }) => name !== 'group');
  // Birth finds pregnancy and woman listed above it, hence depth 2. Woman has used up the label of
  // the unlisted group, so the later section "other" gets none. Sections missing from the status
  // map count as empty.
  const items = sectionItems(nested, visible, 'birth', new Map([['woman', 'complete']]), 'en');
  expect(
    items.map(({ label, depth, groupLabel, status, active }) => [label, depth, groupLabel, status, active]),
  ).toEqual([
    ['1. woman', 0, 'group', 'complete', false],
    ['2. pregnancy', 1, undefined, 'empty', false],
    ['3. birth', 2, undefined, 'empty', true],
    ['4. other', 0, undefined, 'empty', false],
  ]);
  // A group that has a page of its own at the end does not stand above its first section as well.
  const withGroup = [...visible, ...nested.sections.filter(({ name }) => name === 'group')];
  expect(sectionItems(nested, withGroup, 'birth', new Map(), 'en')[0]).not.toHaveProperty('groupLabel');
  // Four sections have questions: 3 * 1 is less than 4, but 3 * 2 is not.
  expect([moreSectionsToCome(nested, 1), moreSectionsToCome(nested, 2)]).toEqual([true, false]);
});

test('a section is called by its title, without the name that some carry in front', () => {
  const titled = (en: string) => sectionTitle({ name: 'birth', label: { en } } as unknown as SectionRecord, 'en');
  // Only the section's own name is cut off, and a title that consists of nothing else stays whole
  // rather than becoming empty.
  expect(['(birth) How was it?', '(other) How was it?', '(birth)'].map(titled)).toEqual([
    'How was it?',
    '(other) How was it?',
    '(birth)',
  ]);
});

// The rows sit on both sides of each limit: 8 and 9 dots at width 0, and widths 624 and 623 for 9
// dots.
test.each<[width: number, dots: number, condensed: boolean]>([
  [0, 8, false],
  [0, 9, true],
  [624, 9, false],
  [623, 9, true],
  [40, 1, false],
])('a strip of %i with %i dots: condensed %s', (width, dots, condensed) => {
  expect(isCondensed(width, dots)).toBe(condensed);
});
