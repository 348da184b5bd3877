import { t } from './i18n';

/** What users call a stored sex value; the value itself when they have no word for it. */
export function sexLabel(sex: string | null | undefined): string {
  if (!sex) return '';
  const word = sex.toLowerCase();
  const key = `sex${word.charAt(0).toUpperCase()}${word.slice(1)}`;
  const label = t(key);
  return label === key ? sex : label;
}
