// What of an interview's answers the server lacks, section by section.
import type { Answers } from '../../model/draft';

/** Question name to section name. */
export type SectionMap = ReadonlyMap<string, string>;
export type Sections = Map<string, Answers>;

/** Holds the answers whose keys are not questions. */
export const OTHER_SECTION = '_other';
const EMPTY = '{}';

export const serialise = (value: unknown): string => JSON.stringify(value ?? null);

export const sectionMapOf = (questions: readonly { name: string; sectionPath: readonly string[] }[]): SectionMap =>
  new Map(questions.map(({ name, sectionPath }) => [name, sectionPath.at(-1) ?? '_root']));

export function splitBySection(answers: Answers, sectionOf: SectionMap): Sections {
  const sections: Sections = new Map();
  for (const [name, value] of Object.entries(answers)) {
    const section = sectionOf.get(name) ?? OTHER_SECTION;
    const held = sections.get(section) ?? {};
    held[name] = value;
    sections.set(section, held);
  }
  return sections;
}

/** The server's copy as last acknowledged. */
export class SectionBaseline {
  private readonly sectionOf: SectionMap;
  private readonly baseline: Map<string, string>;
  /** Questions that the server held at load: they may come from a phone, so only an explicit null clears them. */
  private readonly loadedAnswerKeys: Set<string>;
  /** The form knows nothing of these keys, so they are laid under every write. */
  private retained: Answers;
  private retainedUnwritten: boolean;

  constructor(sectionOf: SectionMap, serverAnswers: Answers = {}) {
    const sections = splitBySection(serverAnswers, sectionOf);
    this.sectionOf = sectionOf;
    this.baseline = new Map([...sections].map(([name, answers]) => [name, serialise(answers)]));
    this.loadedAnswerKeys = new Set(Object.keys(serverAnswers).filter((name) => sectionOf.has(name)));
    this.retained = sections.get(OTHER_SECTION) ?? {};
    this.retainedUnwritten = sections.has(OTHER_SECTION);
  }

  get filledSections(): number {
    return [...this.baseline.values()].filter((text) => text !== EMPTY).length;
  }

  dropRetained(): void {
    for (const name of Object.keys(this.retained)) this.loadedAnswerKeys.add(name);
    this.retained = {};
  }

  /** Makes every known section count as changed, for an overwrite. */
  invalidate(): void {
    for (const name of this.baseline.keys()) this.baseline.set(name, '');
    this.retainedUnwritten = true;
  }

  /**
   * The sections to send, and what to call once the server has them. Until then they count as changed whatever they
   * hold: a write whose reply was lost may have been stored.
   */
  beginWrite(answers: Answers): { sections: Sections; acknowledge(): void } {
    const split = splitBySection({ ...this.retained, ...answers }, this.sectionOf);
    const texts = new Map<string, string>();
    for (const name of new Set([...split.keys(), ...this.baseline.keys()])) {
      const text = serialise(split.get(name) ?? {});
      if (text !== this.baseline.get(name)) texts.set(name, text);
    }
    if (this.retainedUnwritten && texts.size > 0) texts.set(OTHER_SECTION, serialise(split.get(OTHER_SECTION) ?? {}));

    for (const name of texts.keys()) this.baseline.set(name, '');

    const sections: Sections = new Map([...texts.keys()].map((name) => [name, { ...split.get(name) }]));
    const cleared: string[] = [];
    for (const key of this.loadedAnswerKeys) {
      const section = sections.get(this.sectionOf.get(key) ?? OTHER_SECTION);
      if (!section || (section[key] ?? null) !== null) continue;
      section[key] = null;
      cleared.push(key);
    }
    return {
      sections,
      acknowledge: () => {
        for (const [name, text] of texts) this.baseline.set(name, text);
        for (const key of cleared) this.loadedAnswerKeys.delete(key);
        if (texts.has(OTHER_SECTION)) this.retainedUnwritten = false;
      },
    };
  }
}
