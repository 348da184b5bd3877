// What each symptom adds to each cause. The real method learns these from deaths of known cause; we made them up.
import type { AgeModule } from './symptoms';

/**
 * The engine adds the weights of the reported symptoms and gives the cause a rank from 5 points
 * up. An adult with diagnosed diabetes who is over 49 gets 8 + 1 = 9 for Diabetes, which is
 * "Likely".
 */
export interface Cause {
  name: string;
  /**
   * Reaches the prediction for the top-ranked cause alone; the other ranks show their names.
   */
  icd10: string;
  /**
   * The keys are symptom labels and must match symptoms.ts exactly. A key that matches no label
   * raises no error and adds nothing, and a symptom without a key counts as 0. Negative weights
   * speak against the cause.
   */
  weights: Record<string, number>;
  /** Drops out unless the deceased was a woman, or the place has many deaths from malaria. */
  needs?: 'female' | 'malaria';
  /** Gains where many die of HIV. */
  risesWithHiv?: true;
}

/**
 * Must give the same text as diagnosis in symptoms.ts.
 */
const dx = (condition: string) => `Previous diagnosis of ${condition}`;
/**
 * The stem must also stand in the words list of the age module, or it can't score. "dehydr" is
 * listed for children alone, so it adds nothing to an adult's Diarrhea/Dysentery.
 */
const word = (stem: string) => `Open Response Word: ${stem}`;
/**
 * The optional part is spread last; the calls here use it to set needs or risesWithHiv.
 */
const cause = (name: string, icd10: string, weights: Cause['weights'], more?: Partial<Cause>): Cause => ({
  name,
  icd10,
  weights,
  ...more,
});

const LUMPS = 'Lumps in the neck, armpit or groin';
/**
 * A row apart from "Fever", so both can count: Other Infectious Diseases gets 3 + 2 = 5 from the
 * two, just enough for "Possible".
 */
const LONG_FEVER = 'Fever for three weeks or more';
/**
 * Reported for adults alone. It speaks for TB with 4, but takes 3 from Pneumonia, which cancels
 * the 3 that "Cough" gives there.
 */
const LONG_COUGH = 'Cough for three weeks or more';
/**
 * Stands in the children's table. Together with "Mother had HIV" it brings AIDS to 6 + 3 = 9,
 * which is "Likely".
 */
const DISCOLORED_HAIR = 'Hair changed in color to a reddish or yellowish color';
/**
 * The half point matters: 3.5 with one breathing sign of 3 brings Neonatal Pneumonia to exactly
 * 6.5, the least score for "Somewhat Likely".
 */
const LETHARGY = 'Became lethargic after a period of normal activity';
/**
 * Works in two directions: 16 points for Homicide and 10 off each accident. A burn inflicted by
 * someone else gives Fires 15 - 10 = 5 and Homicide 16, so Homicide ranks first and Fires can
 * still follow as "Possible".
 */
const ASSAULT = 'Injured on purpose by someone else';
/**
 * Stands in the adult table, as does the cause Suicide. For a child the deduction in accident has
 * no effect.
 */
const SELF_HARM = 'Self-inflicted injury';

/**
 * Adds what accidents have in common: a bonus for the word in the narrative and a deduction for
 * each sign of intent. A fall gets 15, or 17 with the word; with both signs of intent it drops to
 * 15 - 20 = -5 and gets no rank. Other Injuries starts from 12, so a single sign of intent leaves
 * 2 and already rules it out. The common weights are spread last and win over the same key in the
 * argument.
 */
const accident = (name: string, icd10: string, weights: Cause['weights']) =>
  cause(name, icd10, { ...weights, [word('accid')]: 2, [ASSAULT]: -10, [SELF_HARM]: -10 });

// biome-ignore format: one cause a line
const AT_ANY_AGE: Cause[] = [
  cause('Malaria', 'B54', { 'Positive malaria test': 8, 'Fever that came and went': 3, [word('malaria')]: 3, Fever: 2, Convulsions: 1 }, { needs: 'malaria' }),
  cause('Diarrhea/Dysentery', 'A09', { Diarrhea: 6, 'Blood in the stool': 3, 'Sunken eyes': 3, [word('dehydr')]: 2, Fever: 1 }),
  cause('Pneumonia', 'J22', { [word('pneumonia')]: 4, 'Chest indrawing': 4, Cough: 3, 'Fast breathing': 3, 'Difficulty breathing': 2, Fever: 2, [LONG_COUGH]: -3 }),
  accident('Road Traffic', 'V89', { 'Road traffic injury': 15 }),
  accident('Falls', 'W19', { Fall: 15 }),
  accident('Drowning', 'W74', { Drowning: 15 }),
  accident('Fires', 'X09', { Burn: 15 }),
  accident('Poisonings', 'X49', { Poisoning: 15 }),
  accident('Bite of Venomous Animal', 'X27', { 'Venomous bite or sting': 15, [word('snake')]: 3 }),
  cause('Homicide', 'Y09', { [ASSAULT]: 16 }),
];

/**
 * Holds the weights that adults and children share; those of the module come last and would
 * replace a shared one with the same label. A diagnosis gives 11, or 12.5 where the HIV option
 * adds its 1.5, which is "Likely". Weight loss then lifts it to 14.5, "Very Likely". The bonus
 * alone stays far below the 5 points needed for a rank.
 */
const aids = (weights: Cause['weights']) =>
  cause(
    'AIDS',
    'B24',
    {
      [dx('AIDS')]: 11,
      'White coating in the mouth': 3,
      'Weight loss': 2,
      [LONG_FEVER]: 2,
      [LUMPS]: 1,
      Fever: 1,
      ...weights,
    },
    { risesWithHiv: true },
  );

// biome-ignore format: one cause a line
export const CAUSES: Record<AgeModule, Cause[]> = {
  adult: [
    aids({ Diarrhea: 1 }),
    cause('TB', 'A16', { [dx('TB')]: 8, [LONG_COUGH]: 4, 'Coughed blood': 3, 'Weight loss': 2, [LONG_FEVER]: 2, Cough: 1 }),
    cause('Diabetes', 'E14', { [dx('Diabetes')]: 8, 'Sore on the foot': 4, 'Loss of consciousness': 1, 'Age greater than 49 years': 1 }),
    cause('Ischemic Heart Disease', 'I24', { 'Chest pain': 6, [dx('Heart Disease')]: 4, [word('heart')]: 3, 'Sudden death': 3, [dx('Hypertension')]: 1, 'Age greater than 49 years': 1 }),
    cause('Other Cardiovascular Diseases', 'I99', { 'Breathless when lying flat': 4, [dx('Heart Disease')]: 3, 'Swollen legs or feet': 3, 'Difficulty breathing': 1 }),
    cause('Stroke', 'I64', { 'Paralysis of one side': 8, [dx('Stroke')]: 6, [word('stroke')]: 3, [dx('Hypertension')]: 2, 'Loss of consciousness': 2, 'Age greater than 49 years': 1 }),
    cause('Chronic Respiratory', 'J44', { [dx('COPD')]: 8, [dx('Asthma')]: 5, Wheezing: 3, 'Difficulty breathing': 2, [LONG_COUGH]: 1, 'Smoked tobacco': 1 }),
    cause('Cirrhosis', 'K74', { [dx('Liver Disease')]: 6, 'Yellow eyes': 3, 'Vomited blood': 3, 'Swollen belly': 3, [word('jaundic')]: 2, [word('yellow')]: 1, 'Drank alcohol': 1 }),
    cause('Chronic Kidney Disease', 'N18', { [dx('Kidney Disease')]: 8, [word('dialysi')]: 5, 'Stopped passing urine': 4, 'Swollen legs or feet': 2 }),
    cause('Epilepsy', 'G40', { [dx('Epilepsy')]: 7, Convulsions: 4, 'Convulsions for 30 minutes': 2, Fever: -2 }),
    cause('Breast Cancer', 'C50', { 'Lump or sore in the breast': 9, [dx('Cancer')]: 4, 'Weight loss': 1 }, { needs: 'female' }),
    cause('Cervical Cancer', 'C53', { 'Vaginal bleeding after menopause': 8, [dx('Cancer')]: 4, 'Weight loss': 1 }, { needs: 'female' }),
    cause('Lung Cancer', 'C34', { [dx('Cancer')]: 4, 'Coughed blood': 3, [LONG_COUGH]: 2, 'Smoked tobacco': 1, 'Weight loss': 1 }),
    cause('Esophageal Cancer', 'C15', { 'Difficulty swallowing': 4.5, [dx('Cancer')]: 4, 'Weight loss': 1 }),
    cause('Stomach Cancer', 'C16', { [dx('Cancer')]: 4, 'Lump in the belly': 3, 'Vomited blood': 2, [word('abdomen')]: 1, 'Weight loss': 1 }),
    cause('Other Cancers', 'C76', { [dx('Cancer')]: 6, [word('cancer')]: 2, [LUMPS]: 2, 'Weight loss': 1 }),
    cause('Maternal', 'O95', { 'Died in pregnancy, in labor or within six weeks after': 12, 'Heavy bleeding around delivery': 5 }, { needs: 'female' }),
    cause('Other Infectious Diseases', 'B99', { 'Stiff neck': 4, [LONG_FEVER]: 3, Fever: 2, 'Severe belly pain': 1 }),
    ...AT_ANY_AGE,
    accident('Other Injuries', 'X58', { 'Other injury': 12 }),
    cause('Suicide', 'X84', { [SELF_HARM]: 16, [word('suicid')]: 5 }),
  ],
  child: [
    aids({ 'Mother had HIV': 6, [DISCOLORED_HAIR]: 3 }),
    cause('Measles', 'B05', { 'Measles rash': 10, Fever: 1, Cough: 1 }),
    cause('Meningitis', 'G03', { 'Stiff neck': 6, 'Bulging fontanelle': 5, Convulsions: 2, Fever: 1 }),
    cause('Encephalitis', 'G04', { Convulsions: 3, 'Loss of consciousness': 3, 'Convulsions for 30 minutes': 2, Fever: 1 }),
    cause('Hemorrhagic fever', 'A99', { 'Bleeding from the nose, mouth or anus': 6, [word('dengu')]: 4, Fever: 1 }),
    cause('Sepsis', 'A41', { 'Skin turned black': 4, Fever: 2, 'Loss of consciousness': 1, 'Fast breathing': 1 }),
    cause('Childhood Cancer', 'C76', { [dx('Cancer')]: 10, [word('cancer')]: 3, 'Lump in the belly': 2, [LUMPS]: 2 }),
    cause('Childhood Cardiovascular Diseases', 'I99', { [dx('Heart Disease')]: 9, 'Swollen legs or feet': 2, 'Difficulty breathing': 1 }),
    cause('Digestive Diseases', 'K92', { 'Severe belly pain': 4, 'Yellow eyes': 3, [word('abdomen')]: 2, [word('yellow')]: 1 }),
    ...AT_ANY_AGE,
  ],
  neonate: [
    cause('Stillbirth', 'P95', { 'Born dead': 25, 'Stopped moving in the womb': 3 }),
    cause('Birth asphyxia', 'P21', { 'Breathing: Not right after birth': 4, [word('asphyxia')]: 4, 'Did not cry right after birth': 3, 'Convulsions on the first day': 3, 'Breathing: Needed help at birth': 2, "Complications: Cord around child's neck": 2, 'Complications: Not born head first': 2, 'Age quartile: Under 1 day old': 1, 'Born dead': -25 }),
    cause('Preterm Delivery', 'P07', { 'Born before the ninth month': 6, [word('preterm')]: 4, 'Small at birth': 3, [word('incub')]: 2, 'Twin or other multiple birth': 1, 'Cold to the touch': 1, 'Born dead': -25 }),
    cause('Congenital malformation', 'Q89', { 'Abnormalities: Part of the body not formed as usual': 9, 'Abnormalities: Head or back': 6 }),
    cause('Neonatal Pneumonia', 'P23', { [LETHARGY]: 3.5, 'Difficulty breathing': 3, 'Fast breathing': 3, 'Chest indrawing': 3, [word('pneumonia')]: 3, 'Age greater than 3 days': 1 }),
    cause('Neonatal Meningitis/Sepsis', 'P36', { 'Red navel or pus from it': 5, 'Bulging fontanelle': 5, [word('sepsi')]: 4, 'Convulsions after the first day': 3, 'Stopped suckling': 3, 'Complications: Fever or foul waters in labor': 2, 'Cold to the touch': 2, [LETHARGY]: 2, 'Yellow skin': 1, 'Age greater than 3 days': 1 }),
  ],
};
