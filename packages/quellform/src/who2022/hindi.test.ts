import type { LocalizedText } from '../engine/types';
import { WHO_VA_2022_TRANSLATIONS } from './hindi';
import { whoVa2022Instrument } from './index';

const { sections, questions } = whoVa2022Instrument;
const { load, version } = WHO_VA_2022_TRANSLATIONS.locales.hi;

/** What a Hindi text must keep of the English one: its code, the answers that it shows, and the interviewer's bracket. */
const fixedParts = (text: string) => [
  /^\(\w+\)/.exec(text)?.[0],
  ...(text.match(/\$\{\w+\}/g) ?? []).sort(),
  /^(\(\w+\) )?\[/.test(text),
];

test('an interview in Hindi shows no English question, hint, choice or message', async () => {
  const pack = await load();
  expect(pack.version).toBe(version);
  const english: string[] = [];
  const changed: string[] = [];
  const compare = (where: string, text: LocalizedText | undefined, translation: string | undefined) => {
    const [en, hi] = [text?.en, translation ?? text?.hi];
    if (!en) {
      if (hi) changed.push(`${where}: only in Hindi`);
    } else if (!hi || !/[\u0900-\u097f]/.test(hi)) english.push(where);
    else if (JSON.stringify(fixedParts(hi)) !== JSON.stringify(fixedParts(en))) changed.push(`${where}: ${hi}`);
  };
  // A section's heading shows its code as plain text, which only the published English has to keep.
  for (const { name, label } of sections) {
    compare(name, { en: label.en?.replace(/^\(\w+\) /, '') ?? null }, pack.questions[name]?.label);
  }
  for (const question of questions) {
    if (question.control === 'calculated' || question.control === 'system') continue;
    const { name, label, hint, constraintMessage, listName, choices = [] } = question;
    const translated = pack.questions[name];
    compare(name, label, translated?.label);
    compare(`${name} hint`, hint, translated?.hint);
    compare(`${name} message`, constraintMessage, translated?.constraint_message);
    for (const choice of choices) {
      const key = `${listName}/${choice.value}`;
      compare(key, choice.label, pack.choices[key]?.label);
    }
  }
  expect({ english, changed }).toEqual({ english: [], changed: [] });

  const names = new Set([...sections, ...questions].map(({ name }) => name));
  expect(Object.keys(pack.questions).filter((name) => !names.has(name))).toEqual([]);
});
