// What is wrong with a registration number, in words.
import { t } from '../../language/i18n';
import type { IdentifierType } from '../../model/identifiers';
import type { IdentifierIssue } from '../../store/cases/identifiers';

/**
 * Keys are the values of `char_type`, values are translation keys.
 */
const CHARACTER_TEXTS: Record<string, string> = {
  digits: 'idErrDigits',
  letters: 'idErrLetters',
  letters_digits: 'idErrLettersDigits',
  letters_digits_hyphen_slash: 'idErrLettersDigitsHyphenSlash',
};

export function identifierIssueText(type: IdentifierType, issue: IdentifierIssue): string {
  const { label, min_length: min, max_length: max, example } = type;
  const charType = type.char_type ?? 'letters_digits';
  // `hasOwn` keeps inherited names such as `constructor` from matching. A character type without a
  // text of its own falls through to the pattern message below.
  if (issue === 'char_type' && Object.hasOwn(CHARACTER_TEXTS, charType)) {
    return t(CHARACTER_TEXTS[charType] as string, { label });
  }
  switch (issue) {
    case 'required':
      return t('idErrRequired', { label });
    case 'length':
      // Limits of 12 and 12 give the exact wording, 8 and 12 the range; a missing minimum is
      // worded as 0.
      return t(min === max ? 'idErrLengthExact' : 'idErrLength', { label, min: min ?? 0, max: max ?? '' });
    default:
      return example ? t('idErrPatternExample', { label, example }) : t('idErrPattern', { label });
  }
}
