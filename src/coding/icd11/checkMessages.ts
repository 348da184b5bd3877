/** What the findings of CoDEdit and the warnings of DORIS mean. */

/** By message code; {0} and {1} are the finding's parameters. */
export const codeditMessages: Readonly<Record<string, string>> = {
  'BER-CE-1':
    'An injury has been reported ({0}) without a corresponding external cause code. It is recommended to review the MCCD and ensure that the appropriate external cause code is included in accordance with ICD mortality reporting standards.',
  'BER-CE-2':
    'The sex of the deceased is missing. It is recommended to review the MCCD and complete this mandatory field to ensure data completeness and quality.',
  'BER-CE-3':
    'The age of the deceased is missing. Please include the value and units where applicable. It is recommended to review the MCCD and complete this mandatory field to ensure data completeness and quality.',
  'BER-CE-4':
    'No cause(s) of death are recorded in Part I or Part II of the MCCD. It is recommended to review the certificate and enter at least one cause of death in Part I to ensure data completeness.',
  'BER-CE-5': 'Age cannot be calculated as the date of birth provided is later than the date of death.',
  'BER-CE-6': 'Sex value is not valid: Only values 1: Male, 2: Female, 9: Unknown are recognized values.',
  'BER-CE-7':
    'The interval entered ({0}) is not in a valid format. It is recommended to check the format of the duration and correct it on the MCCD.',
  'BER-CE-8': '{0} could not be found in the linearization MMS.',
  'BER-CE-9':
    'The selected code - {0} - and URI - {1} - correspond to different ICD entities for the same condition. Please verify that the code and the associated URI refer to the same ICD category.',
  'BER-CE-10': '{0} is not a terminal code in the MMS linearization.',
  'BER-CE-11': 'SurgeryWasPerformed value is not valid: The values 0: No, 1: Yes, 9: Unknown are recognized values.',
  'BER-CE-12': 'AutopsyWasRequested value is not valid: The values 0: No, 1: Yes, 9: Unknown are recognized values.',
  'BER-CE-13': 'AutopsyFindings value is not valid: The values 0: No, 1: Yes, 9: Unknown are recognized values.',
  'BER-CE-14':
    'MannerOfDeath value is not valid. The values 0: Disease, 1: Accident, 2: Intentional self harm, 3: Assault, 4: Legal intervention, 5: War, 6: Could not be determined, 7: Pending investigation, 9: Unknown are recognized values.',
  'BER-CE-15':
    'PlaceOfOccuranceExternalCause value is not valid. The values 0: At home, 1: Residential institution, 2: School, other institution, public administration area, 3: Sports and athletics area, 4: Street and highway, 5: Trade and service area, 6: Industrial and construction area, 7: Farm, 8: Other place, 9: Unknown are recognized values.',
  'BER-CE-16':
    'FetalOrInfantDeathMultiplePregnancy value is not valid: The values 0: No, 1: Yes, 9: Unknown are recognized values.',
  'BER-CE-17':
    'FetalOrInfantDeathStillborn value is not valid: The values 0: No, 1: Yes, 9: Unknown are recognized values.',
  'BER-CE-18':
    'MaternalDeathWasPregnant value is not valid: The values 0: No, 1: Yes, 9: Unknown are recognized values.',
  'BER-CE-19':
    'MaternalDeathTimeFromPregnancy value is not valid: The values 0: At time of death, 1: Within 42 days before the death, 2: Between 43 days up to 1 year before death, 3: One year or more before death, 9: Unknown are recognized values.',
  'BER-CE-20':
    'MaternalDeathPregnancyContribute value is not a valid value: The values 0: No, 1: Yes, 9: Unknown are recognized values.',
  'BER-CE-21':
    'The reported duration of the condition - {0} - exceeds the age of the deceased. Please verify the interval and age information for plausibility.',
  'BER-CE-22':
    'The reported duration of the condition – {0} – exceeds the duration of the last condition in Part I. Please verify the intervals for plausibility.',
};

/**
 * Describes one known wording of a DORIS warning and the explanation shown in its place.
 * `matchWarning` tries the entries in order against a single line, so a pattern that would also
 * match a narrower one's lines has to come after it. A line that fits no entry is not lost: it is
 * shown in DORIS's own words, with abbreviations spelled out and the report's remark on the rule
 * added where there is one.
 */
export interface WarningPattern {
  id: string;
  /**
   * Tested with `exec` on one trimmed line. Leave out the g and y flags: the same RegExp object
   * serves every call, and `exec` would then resume from the last match and miss lines. Where a
   * group ends the line, it is lazy and followed by `\.?$`, so the closing full stop stays out of
   * the value: "... TUC - PA78." gives PA78, while a dot inside a code is kept. A pattern without
   * `$` accepts further text after the part it names. Each capture group needs its name at the
   * same position in `fields`, or the wrong text is inserted.
   */
  pattern: RegExp;
  /** Names the pattern's capture groups, in order. */
  fields: readonly ('code' | 'manner')[];
  /**
   * May contain {cause} and {manner}, the two placeholders that get filled; other text in braces
   * would be shown as it stands. {cause} takes the group named 'code' and adds the title when one
   * is found: PA78 becomes "PA78 (title)", otherwise just "PA78". {manner} takes the group named
   * 'manner' unchanged. A placeholder whose group is not listed in `fields` turns into an empty
   * string without any error, so add the group and its name together with the placeholder.
   */
  meaning: string;
  /**
   * Joined to `meaning` with a single space before the placeholders are filled, so {cause} and
   * {manner} work here too. Write it as full sentences that can follow directly: the reader sees
   * one running text, not two separate parts. When an entry matches, this text and `meaning`
   * replace the warning, and DORIS's own line is kept only in `original`.
   */
  action: string;
}

/** The first that matches wins. */
export const dorisWarningPatterns: readonly WarningPattern[] = [
  {
    id: 'injury_for_external_cause',
    pattern: /^No injury found to postcoordinate with the TUC - ([^\s]+?)\.?$/,
    fields: ['code'],
    meaning:
      'The certificate names how the injury happened, but not the injury itself. DORIS picked {cause}, an external cause.',
    action:
      'ICD-11 also needs the injury it caused (chapter 22, Injury, poisoning…). Add that injury on a line above the external cause, or confirm none was recorded.',
  },
  {
    id: 'underlying_cause_inconsistent_with_manner',
    pattern:
      /^The selected underlying cause of death - ([^\s]+) - is inconsistent with the reported manner of death - ([^.]+?)\.?$/,
    fields: ['code', 'manner'],
    meaning: 'The underlying cause {cause} does not fit the manner of death on the certificate, {manner}.',
    action:
      'Check the manner of death and the underlying cause. Change the one that is wrong, or confirm both are right.',
  },
  {
    id: 'rule_m1_not_to_be_used',
    pattern: /^M1: (KD3B\.1) is not to be used if the underlying cause is known/,
    fields: ['code'],
    meaning: '{cause} is only for a stillbirth with no known underlying cause, and other specific conditions apply.',
    action: 'Use a more specific underlying cause if one is known, or confirm that none is.',
  },
  {
    id: 'fetal_death_manual_check',
    pattern: /^M1: Manual check is needed see Special instructions on fetal death/,
    fields: [],
    meaning: 'This is a fetal death, which has its own rules.',
    action: 'Read the special instructions for fetal death in the reference guide (2.21.8.4) before you decide.',
  },
  {
    id: 'neonatal_first_week',
    pattern:
      /^The age is between day 0 and day 6 after birth\. Manual check is recommended for perinatal conditions\.?$/,
    fields: [],
    meaning: 'The death is in the first six days after birth, so a perinatal condition needs a manual check.',
    action: 'Check the age at death and the cause against the perinatal rules before you decide.',
  },
  {
    id: 'maternal_mentioned',
    pattern: /^Pregnancy, childbirth, or puerperium is mentioned on the certificate\.?$/,
    fields: [],
    meaning: 'The certificate mentions pregnancy, childbirth or the puerperium, so the maternal rules may apply.',
    action: 'Check the maternal section and the timing of the death against the cause you choose.',
  },
];
