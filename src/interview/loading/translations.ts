// Lays a translation of the questionnaire over it. Shared with the browser front end.
import { type InstrumentDefinition, localeCandidates } from '@corvelle/quellform/surface';
import { isRecord } from '../../lib/guards';

const QUESTION_TEXTS = [
  ['label', 'label'],
  ['hint', 'hint'],
  ['guidance_hint', 'guidance'],
  ['constraint_message', 'constraintMessage'],
] as const;

/** A record's own member that is a record itself. */
function entryOf(table: unknown, name: string): Record<string, unknown> | undefined {
  const entry = isRecord(table) && Object.hasOwn(table, name) ? table[name] : undefined;
  return isRecord(entry) ? entry : undefined;
}

function setLocalized(target: object, field: string, locale: string, text: unknown): void {
  if (typeof text !== 'string' || text === '') return;
  const holder = target as Record<string, unknown>;
  const texts = isRecord(holder[field]) ? holder[field] : {};
  texts[locale] = text;
  holder[field] = texts;
}

/**
 * A copy of the questionnaire with the pack's texts in one language; those of the others stay. The pack comes from a
 * server: anything in it that is no text is passed over.
 */
export function applyTranslations(
  instrument: InstrumentDefinition,
  pack: { questions?: unknown; choices?: unknown } | null | undefined,
  language: string,
): InstrumentDefinition {
  const copy = JSON.parse(JSON.stringify(instrument)) as InstrumentDefinition;
  if (!pack) return copy;
  // The form looks its texts up by codes of one spelling: "pt-br".
  const [locale = language] = localeCandidates(language);
  const { questions, choices } = pack;
  for (const section of copy.sections) {
    setLocalized(section, 'label', locale, entryOf(questions, section.name)?.label);
  }
  for (const question of copy.questions) {
    const texts = entryOf(questions, question.name);
    for (const [from, to] of QUESTION_TEXTS) setLocalized(question, to, locale, texts?.[from]);
    // The questionnaire says this text twice, and a form refuses one that contradicts itself.
    if (question.validation?.constraintMessage) {
      setLocalized(question.validation, 'constraintMessage', locale, texts?.constraint_message);
    }
    if (!question.listName) continue;
    for (const choice of question.choices ?? []) {
      setLocalized(choice, 'label', locale, entryOf(choices, `${question.listName}/${choice.value}`)?.label);
    }
  }
  return copy;
}
