// What the made-up families tell. Whatever a story leaves out is answered with "no".
import type { AnswerMap } from '@corvelle/quellform/surface';

/**
 * One kind of death, told so that the narrative, the answers and the chain agree.
 * seedWholeInterview puts a name into the narrative and sends the answers through the
 * questionnaire; seedLife takes the causes from the chain and otherView. A change to one part
 * usually needs the others changed too: a fever added to the narrative also needs its questions in
 * `yes`, or they are answered with "no".
 */
export interface Story {
  /**
   * Also decides which list the first name comes from, so the pronouns in the narrative have to
   * match it.
   */
  sex: 'female' | 'male';
  /** An adult's age grows by up to four years from case to case. */
  years: number;
  /** How common such a death is in a year's work, against the other stories. */
  share: number;
  /** NAME stands for the first name. */
  narrative: string;
  /** The ids of the questions that are answered with "yes", joined by blanks. */
  yes: string;
  /**
   * The answers that are more than a plain "yes": amounts, units, choices and lists. Many belong
   * to a question in `yes`, so the two have to be changed together. The smoker's years, for
   * example, stand here, while Id10413 itself is in the `yes` of the same story.
   */
  answers: AnswerMap;
  /** The certificate's Part I from the top: ICD-11 code and time from onset to death. */
  chain: [string, string][];
  /** What a second doctor might have named instead. */
  otherView: string;
}

/**
 * How long the illness lasted. Unit and count go into separate answers, and the id for the count
 * depends on the unit: Id10120_1 for days, Id10121 for months, and Id10122 for years, which the
 * one story that needs it writes out itself. The number has to fit the rest of the story: the
 * stroke has days(5), "Five days before her death" in the narrative and P5D at the top of its
 * chain.
 */
const days = (count: number) => ({ id10120_unit: 'days', Id10120_1: count });
/**
 * The same for months. Changing a story from days to months means changing the helper and not only
 * the number, because the count would otherwise land under the wrong id.
 */
const months = (count: number) => ({ id10120_unit: 'months', Id10121: count });
/**
 * Thirty years of smoking. It is of use only in a story that also has Id10413 and Id10413_b in its
 * `yes`, as the first one does.
 */
const smoker = { Id10413_a: 'years', Id10413_d: 30 };
/**
 * Age and length of illness of a baby that was ill from birth, which is why `lived` fills both.
 * Stories spread it first and then replace what differs. The baby with the infected navel lived 11
 * days but was ill for 4, so it sets Id10120_0 to 4 afterwards; the one born after a long labour
 * replaces the clear waters. Put after those answers, the spread would undo them.
 */
const newborn = (lived: number) => ({
  age_group: 'neonate',
  age_neonate_days: lived,
  Id10120_0: lived,
  Id10385: 'clear',
});

/**
 * The order counts: recent cases pick by position, so a story put in the middle changes what the
 * later positions tell. Shares are weights and need not reach a fixed sum. Chain intervals are ISO
 * 8601 durations, where a T comes before hours: PT2H is two hours, P6M six months. The last entry
 * of a chain is the underlying cause, and a chain of one is both immediate and underlying. NAME
 * stays in Latin capitals even in the Hindi narrative, since exactly that word is replaced. The
 * ids in `yes` are split at single blanks.
 */
export const STORIES: Story[] = [
  {
    sex: 'male',
    years: 58,
    share: 17,
    narrative:
      'NAME had taken tablets for blood pressure for some years, but not every day, and he smoked bidis. That morning ' +
      'he came back from the field sweating and pressed his hand to the middle of his chest. The pain went into his ' +
      'left arm and he could hardly breathe. He had no fever and no cough. His son hired a jeep, but after about two ' +
      'hours he stopped answering, before they reached the hospital.',
    yes: 'Id10132 Id10123 Id10159 Id10174 Id10175 Id10413 Id10413_b',
    answers: {
      ...days(0),
      ...smoker,
      Id10058: 'on_route_to_hospital_or_facility',
      Id10477: ['Heart_attack'],
      Id10161_1: 0,
      Id10176: 0,
      Id10178_unit: 'hours',
      Id10179: 2,
    },
    chain: [['BA41.Z', 'PT2H']],
    otherView: 'BD1Z',
  },
  {
    sex: 'female',
    years: 72,
    share: 8,
    narrative:
      'NAME had high blood pressure and sugar. Five days before her death she fell while washing and could not move ' +
      'her right arm and leg. Her mouth was pulled to one side and nobody understood her. She could not swallow. At ' +
      'the district hospital they fed her through a tube and said that it was a stroke. She did not wake after the ' +
      'third day. There were no fits and no fever.',
    yes: 'Id10132 Id10134 Id10141 Id10214 Id10217 Id10258 Id10259 Id10261 Id10262_c Id10296 Id10299 Id10310 Id10418 Id10420 Id10422 Id10435',
    answers: {
      ...days(5),
      Id10058: 'hospital',
      Id10216_units: 'days',
      Id10260: ['right_side'],
      Id10262_a: 5,
      Id10436: 'A stroke',
    },
    chain: [
      ['8B20', 'P5D'],
      ['BA00.Z', 'P10Y'],
    ],
    otherView: '8B00.Z',
  },
  {
    sex: 'male',
    years: 44,
    share: 9,
    narrative:
      'NAME coughed for about six months and had fever in the evenings, with sweat at night. The health centre found ' +
      'tuberculosis and gave him tablets, which he stopped after a few weeks when he went away for work. He came home ' +
      'very thin. In the last week he coughed up blood several times and was too breathless to walk. He had no ' +
      'diarrhoea.',
    yes: 'Id10125 Id10147 Id10149 Id10153 Id10155 Id10156 Id10157 Id10159 Id10170 Id10243 Id10244 Id10485 Id10411 Id10418',
    answers: {
      ...months(6),
      Id10148_units: 'months',
      Id10148_c: 4,
      Id10151: 'nightly',
      Id10154_units: 'months',
      Id10154_b: 6,
      Id10161_1: 7,
    },
    chain: [['1B10.Z', 'P6M']],
    otherView: 'CA40.Z',
  },
  {
    sex: 'female',
    years: 24,
    share: 1,
    narrative:
      'NAME gave birth to her second child at home, at full term. The baby cried at once and is well. The afterbirth ' +
      'did not come out whole and she kept bleeding, through all the cloths in the house. She turned pale and cold ' +
      'and fainted. She had no fits and no fever. It took three hours to find a vehicle, and she died on the way.',
    yes: 'Id10123 Id10214 Id10217 Id10268 Id10296 Id10301 Id10313 Id10314 Id10329_a Id10342',
    answers: {
      ...days(0),
      Id10058: 'on_route_to_hospital_or_facility',
      Id10309: 9,
      Id10319: 1,
      Id10332: 10,
      Id10337: 'home',
      sa_tu14: 'hours',
      sa14: '3',
    },
    chain: [['JA43.1', 'PT5H']],
    otherView: 'JA43.Z',
  },
  {
    sex: 'male',
    years: 23,
    share: 6,
    narrative:
      'NAME was healthy. He was riding his motorcycle home after dark, without a helmet, when a lorry hit him on the ' +
      'main road. People found him unconscious and bleeding from the ear. He died in hospital the next morning ' +
      'without having woken.',
    yes: 'Id10077 Id10079 Id10098',
    answers: { Id10077_a: 'less', Id10058: 'hospital' },
    chain: [
      ['NA07.Z', 'PT12H'],
      ['PA0Z', 'PT12H'],
    ],
    otherView: 'PA0Z',
  },
  {
    sex: 'female',
    years: 2,
    share: 4,
    narrative:
      'NAME had grown well until she caught a cold. After two days she had a high fever and a bad cough. She breathed ' +
      'very fast, her ribs pulled in, and she would not drink. She had no rash and no diarrhoea. A healer gave her a ' +
      'syrup. She died at home in the night of the sixth day.',
    yes: 'Id10408 Id10147 Id10149 Id10153 Id10156 Id10159 Id10166 Id10172',
    answers: {
      ...days(6),
      Id10148_b: 4,
      Id10150: 'severe',
      Id10154_a: 6,
      Id10161_1: 3,
      Id10167_b: 3,
      Id10173_nc: ['grunting'],
      Id10478: ['fever', 'pneumonia'],
    },
    chain: [['CA40.Z', 'P6D']],
    otherView: '1G40',
  },
  {
    sex: 'male',
    years: 1,
    share: 3,
    narrative:
      'NAME को तीन दिन तक पानी जैसे दस्त हुए, दिन में दस बार तक, और उल्टी भी होती रही। दस्त में खून नहीं था और खाँसी भी ' +
      'नहीं थी। उसकी आँखें धँस गई थीं और वह सुस्त पड़ गया था। माँ ने नमक-चीनी का घोल दिया, पर वह पी नहीं पाया। ' +
      'अस्पताल ले जाने से पहले ही घर पर उसकी मृत्यु हो गई।',
    yes: 'Id10408 Id10181 Id10185 Id10188 Id10189 Id10189_1 Id10269 Id10418 Id10419',
    answers: {
      ...days(3),
      narr_language: 'hindi',
      Id10182_a: 3,
      Id10183: 10,
      Id10184_b: 3,
      Id10478: ['diarrhea', 'dehydration'],
    },
    chain: [
      ['5C70.0', 'P1D'],
      ['1A40.Z', 'P3D'],
    ],
    otherView: '1A22',
  },
  {
    sex: 'female',
    years: 0,
    share: 2,
    narrative:
      'The labour took a whole day and night, and the waters were green. NAME was blue and limp when she was born and ' +
      'did not cry. The nurse used a bag to make her breathe. She never sucked, had fits on the first day, and died ' +
      'on the second. She was of normal size.',
    yes: 'Id10109 Id10110 Id10112 Id10113 Id10159 Id10275 Id10281 Id10282 Id10369 Id10387 Id10391 Id10393 Id10406 Id10418',
    answers: {
      ...newborn(2),
      Id10058: 'other_health_facility',
      Id10351: 0,
      Id10382: 24,
      Id10385: 'green_or_brown',
      Id10479: ['asphyxia'],
    },
    chain: [['KB21.Z', 'P2D']],
    otherView: 'KB23.0Z',
  },
  {
    sex: 'male',
    years: 0,
    share: 2,
    narrative:
      'NAME was born at home, cried at once and fed well for a week. Then his navel turned red and pus came out of it. ' +
      'He had fever, stopped sucking and slept all the time. His body was not stiff and he had no fits. On the last ' +
      'day he was cold to the touch.',
    yes: 'Id10104 Id10105 Id10109 Id10110 Id10111 Id10408 Id10147 Id10271 Id10272 Id10273 Id10284 Id10286 Id10287 Id10387 Id10391 Id10393',
    answers: { ...newborn(11), Id10148_a: 3, Id10106: 0, Id10351: 7, Id10120_0: 4, Id10274_a: 8, Id10382: 8 },
    chain: [['KA60', 'P4D']],
    otherView: 'KB24',
  },
  {
    sex: 'female',
    years: 54,
    share: 5,
    narrative:
      'NAME found a lump in her left breast two years ago and told nobody until it opened. The doctors in the city ' +
      'said that it was cancer and too late for an operation. She had lumps in the armpit and lost a great deal of ' +
      'weight. She had no fever. For the last month she lay in bed at home, in much pain.',
    yes: 'Id10137 Id10243 Id10244 Id10253 Id10256 Id10268 Id10485 Id10294 Id10296 Id10299 Id10310 Id10418 Id10435',
    answers: { id10120_unit: 'years', Id10122: 2, Id10436: 'Cancer of the breast' },
    chain: [['2C6Z', 'P2Y']],
    otherView: '2C6Z',
  },
  {
    sex: 'male',
    years: 51,
    share: 5,
    narrative:
      'NAME drank country liquor daily for some twenty years. Eight months ago his eyes turned yellow, and his belly ' +
      'and feet slowly swelled. Water was drawn from the belly twice. In the last days he talked nonsense, and then ' +
      'he vomited a bowl of blood. He had no cough and no chest pain.',
    yes: 'Id10144 Id10188 Id10189 Id10191 Id10200 Id10249 Id10251 Id10265 Id10485 Id10411 Id10418 Id10420',
    answers: {
      ...months(8),
      Id10058: 'hospital',
      Id10477: ['Jaundice', 'Liver_failure'],
      Id10201_unit: 'months',
      Id10202: 6,
      Id10203: 'slowly',
      Id10250_units: 'months',
      Id10250_b: 5,
      Id10266_units: 'months',
      Id10266_b: 8,
    },
    chain: [['DB94.3', 'P8M']],
    otherView: 'DB93.1',
  },
  {
    sex: 'female',
    years: 63,
    share: 9,
    narrative:
      'NAME had sugar for fifteen years. Last winter her feet and face began to swell, and the hospital said that her ' +
      'kidneys had failed. The family could not pay for dialysis. She grew pale, vomited often and was short of ' +
      'breath when lying down. In the last two days she passed no urine. She had no fever.',
    yes: 'Id10134 Id10143 Id10159 Id10171 Id10188 Id10189 Id10223 Id10224 Id10247 Id10249 Id10251 Id10268 Id10485 Id10296 Id10299 Id10310 Id10418 Id10435',
    answers: {
      ...months(9),
      Id10477: ['Chronic_kidney_disease', 'Dialysis'],
      Id10161_1: 20,
      Id10190_a: 20,
      Id10248_units: 'months',
      Id10248_b: 6,
      Id10250_units: 'months',
      Id10250_b: 9,
      Id10436: 'Kidney failure from diabetes',
    },
    chain: [
      ['GB61.5', 'P9M'],
      ['5A11', 'P15Y'],
    ],
    otherView: 'GB61.5',
  },
];
