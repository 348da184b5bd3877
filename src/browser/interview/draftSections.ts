// What of an interview's answers the server lacks, section by section.
import { isRecord } from '../../lib/guards';
import type { Answers } from '../../model/draft';
import { sha256HexSync } from '../../platform/crypto';

/** Question name to section name. */
export type SectionMap = ReadonlyMap<string, string>;
export type Sections = Map<string, Answers>;

/** Holds the answers whose keys are not questions. */
export const OTHER_SECTION = '_other';
const EMPTY = '{}';

/** The same text for the same answers: a phone's have their keys in another order. */
export const serialise = (value: unknown): string =>
  JSON.stringify(value ?? null, (_, part: unknown) =>
    isRecord(part) ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1))) : part,
  );

/** Tells whether two copies hold the same answers, without keeping either. */
export const answersDigest = (answers: Answers): string =>
  sha256HexSync(serialise(Object.fromEntries(Object.entries(answers).filter(([, value]) => value !== null))));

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
   * The sections to send, the answers that the server has afterwards, and what to call once it has them. Until then the
   * sections count as changed whatever they hold: a write whose reply was lost may have been stored.
   */
  beginWrite(answers: Answers): { sections: Sections; whole: Answers; acknowledge(): void } {
    const whole = { ...this.retained, ...answers };
    const split = splitBySection(whole, this.sectionOf);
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
      whole,
      acknowledge: () => {
        for (const [name, text] of texts) this.baseline.set(name, text);
        for (const key of cleared) this.loadedAnswerKeys.delete(key);
        if (texts.has(OTHER_SECTION)) this.retainedUnwritten = false;
      },
    };
  }
}
