/** The deceased's ABHA identifiers, and the language and photograph of the narrative. */
import type { QuestionRecord } from '../../engine/types';
import { base, type ChoiceList, expression, type NextOrder, selectOne } from '../questions';

const NARRATION_LANGUAGES: ChoiceList = {
  name: 'language',
  choices: [
    ['english', 'English'],
    ['hindi', 'Hindi'],
    ['marathi', 'Marathi'],
    ['kannada', 'Kannada'],
    ['malayalam', 'Malayalam'],
    ['bangla', 'Bangla'],
  ],
};

/**
 * Both answers may be left out, since neither is marked required here. The number is taken as 14
 * digits in a row or grouped 2-4-4-4 with hyphens, so 12-34567890-1234 fails. The address needs 4
 * to 32 letters, digits, dots or underscores before the @: name@abdm just passes and abc@abdm is
 * too short.
 */
export const abhaQuestions = (sectionPath: string[], next: NextOrder): QuestionRecord[] => [
  base('abha_number', next(), sectionPath, 'ABHA number of the deceased (14 digits), if known', {
    hint: { en: 'Ayushman Bharat Health Account number, e.g. 12-3456-7890-1234' },
    constraint: expression("regex(., '^([0-9]{14}|[0-9]{2}-[0-9]{4}-[0-9]{4}-[0-9]{4})$')"),
    constraintMessage: { en: 'Enter the 14-digit ABHA number' },
  }),
  base('abha_address', next(), sectionPath, 'ABHA address of the deceased, if known', {
    hint: { en: 'e.g. name@abdm' },
    constraint: expression("regex(., '^[A-Za-z0-9._]{4,32}@(abdm|sbx)$')"),
    constraintMessage: { en: 'Enter an ABHA address such as name@abdm' },
  }),
];

/**
 * Only the language is required. The photograph has no condition and can be skipped when nothing
 * was written on paper.
 */
export const narrationQuestions = (sectionPath: string[], next: NextOrder): QuestionRecord[] => [
  selectOne('narr_language', next(), sectionPath, 'Narration language', NARRATION_LANGUAGES, { required: true }),
  base(
    'imagenarr',
    next(),
    sectionPath,
    '(Capture image for narration) Photograph of the written narrative, if the narrative was recorded on paper',
    { sourceType: 'image', dataType: 'attachment', control: 'image' },
  ),
];
